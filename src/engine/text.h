// A text that is put together on the stack. What doesn't fit is cut.
#pragma once

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace ospf {

template <std::size_t size>
class Text {
 public:
  Text& operator<<(std::string_view part) {
    const std::size_t taken = std::min(part.size(), size - 1 - length_);
    std::memcpy(characters_ + length_, part.data(), taken);
    length_ += taken;
    return *this;
  }

  Text& operator<<(std::uint32_t number) { return append_number(number, 10); }
  Text& operator<<(const void* address) {
    return (*this << "0x").append_number(reinterpret_cast<std::uintptr_t>(address), 16);
  }
  Text& operator<<(const char* part) { return *this << std::string_view(part); }

  const char* c_str() {
    characters_[length_] = '\0';
    return characters_;
  }

 private:
  // A number is left out rather than cut.
  Text& append_number(std::uint64_t number, int base) {
    const auto [end, error] = std::to_chars(characters_ + length_, characters_ + size - 1, number, base);
    if (error == std::errc()) length_ = static_cast<std::size_t>(end - characters_);
    return *this;
  }

  char characters_[size];
  std::size_t length_ = 0;
};

}  // namespace ospf
