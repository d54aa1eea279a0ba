// Area ranges and summary prefixes: one leaf with a length in the IETF model, an address and a netmask in the native
// one. What is no length, or no netmask without gaps, goes out as it is.
#include <bit>
#include <cstring>

#include "engine/text.h"
#include "steps.h"

namespace ospf::mapping {
namespace {

using Number = Text<sizeof "255.255.255.255">;

const char* length_to_netmask(const char* length, Number& netmask) {
  const std::optional<std::uint32_t> bits = number_of(length);
  if (!bits || *bits > 32) return length;
  const std::uint32_t mask = *bits == 0 ? 0 : ~std::uint32_t{0} << (32 - *bits);
  netmask << (mask >> 24) << "." << (mask >> 16 & 255) << "." << (mask >> 8 & 255) << "." << (mask & 255);
  return netmask.c_str();
}

const char* netmask_to_length(const char* netmask, Number& length) {
  const char* const end = netmask + std::strlen(netmask);
  const char* at = netmask;
  std::uint32_t mask = 0;
  for (const char separator : {'.', '.', '.', '\0'}) {
    std::uint8_t byte = 0;
    const auto [next, error] = std::from_chars(at, end, byte);
    if (error != std::errc() || *next != separator) return netmask;
    mask = mask << 8 | byte;
    at = next + 1;
  }
  const int bits = std::countl_one(mask);
  if (bits + std::countr_zero(mask) != 32) return netmask;
  return (length << static_cast<std::uint32_t>(bits)).c_str();
}

}  // namespace

std::uint32_t split_prefix(const Call& call) {
  const Instance instance = check_instance(call.ctx);
  char copy[256];  // The request keeps its text.
  const std::string_view prefix = value_of(call);
  if (prefix.size() >= sizeof copy) return send_pair(call, instance, call.data->value, nullptr);  // That is no prefix.
  std::memcpy(copy, prefix.data(), prefix.size() + 1);
  char* rest = nullptr;
  const char* address = strtok_r(copy, "/", &rest);
  const char* length = strtok_r(nullptr, "/", &rest);
  Number netmask;
  return send_pair(call, instance, address, length == nullptr ? nullptr : length_to_netmask(length, netmask));
}

std::uint32_t join_prefix(const Call& call) {
  const char* netmask = sibling_value(call, "netmask");
  if (*netmask == '\0' || value_of(call).empty()) return tlat_ok;
  char prefix[100];
  tqm_strcpy_s(name_of(call), prefix, sizeof prefix, call.data->value);
  __strcat_to_buf(sizeof prefix, prefix, "/");
  Number length;
  std::strncat(prefix, netmask_to_length(netmask, length), sizeof prefix - 1 - std::strlen(prefix));
  return send(call, prefix);
}

}  // namespace ospf::mapping
