// A prefix has a length in the IETF model and a netmask in the native one.
#pragma once

#include <bit>
#include <charconv>
#include <cstdint>
#include <cstdio>
#include <optional>
#include <string_view>

namespace ospf {

// The number that the whole text is, if it is one.
inline std::optional<std::uint32_t> number_of(std::string_view text) {
  std::uint32_t number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return number;
}

// Both conversions write into the buffer, and leave any other text as it is.

inline const char* length_to_netmask(const char* length, char (&buffer)[16]) {
  const std::optional<std::uint32_t> bits = number_of(length);
  if (!bits || *bits > 32) return length;
  const std::uint32_t mask = *bits == 0 ? 0 : ~std::uint32_t{0} << (32 - *bits);
  std::snprintf(buffer, sizeof buffer, "%u.%u.%u.%u", mask >> 24, mask >> 16 & 255, mask >> 8 & 255, mask & 255);
  return buffer;
}

inline const char* netmask_to_length(const char* netmask, char (&buffer)[16]) {
  std::string_view rest = netmask;
  std::uint32_t mask = 0;
  for (int i = 0; i < 4; ++i) {
    const std::string_view byte_text = rest.substr(0, i < 3 ? rest.find('.') : rest.size());
    const std::optional<std::uint32_t> byte = number_of(byte_text);
    if (!byte || *byte > 255 || (i < 3 && byte_text.size() == rest.size())) return netmask;
    mask = mask << 8 | *byte;
    rest.remove_prefix(i < 3 ? byte_text.size() + 1 : byte_text.size());
  }
  const std::uint32_t host_part = ~mask;
  if ((host_part & (host_part + 1)) != 0) return netmask;  // there are gaps in it
  std::snprintf(buffer, sizeof buffer, "%d", std::countl_one(mask));
  return buffer;
}

}  // namespace ospf
