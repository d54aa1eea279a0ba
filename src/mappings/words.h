// Values that have one word in the IETF model and another in the native one. A table serves both ways.
#pragma once

#include "steps.h"

namespace ospf::mapping {

struct Word {
  const char* ietf;
  const char* native;
};

struct Words {
  std::span<const Word> all;
  bool last_takes_rest = false;  // on the way to the device, every other value becomes the last word
};

inline constexpr Word metric_type_words[] = {{"1", "type1"}, {"2", "type2"}};
inline constexpr Words metric_types{metric_type_words, true};

// An edit to a value without a native word is refused.
std::uint32_t word_to_native(const Call& call, const Words& words);

// The word that the native leaf holds, or none.
const Word* find_native_word(const Call& call, const Words& words);

// A value without an IETF word, like a missing target, adds nothing.
std::uint32_t word_to_ietf(const Call& call, const Words& words, const Target* target);

}  // namespace ospf::mapping
