#include "words.h"

#include <algorithm>
#include <cstring>

namespace ospf::mapping {
namespace {

// Words pass through the host's copy function, into a buffer of one of two sizes.
constexpr std::size_t short_size = 10;
constexpr std::size_t long_size = 12;

// Finds the node's value among the words of one model. It is compared as a copy, and the copy has room for one
// character more than the longest word, so that no longer value is ever cut to a word.
const Word* find_word(const Call& call, const Words& words, const char* Word::*model) {
  if (call.data->value == nullptr) return nullptr;
  const auto is_long = [&](const Word& word) { return std::strlen(word.*model) + 2 > short_size; };
  const std::size_t size = std::any_of(words.all.begin(), words.all.end(), is_long) ? long_size : short_size;
  char value[long_size];
  tqm_strcpy_s(name_of(call), value, size, call.data->value);
  for (const Word& word : words.all) {
    if (is(value, word.*model)) return &word;
  }
  return nullptr;
}

constexpr Word adjacency_change_words[] = {{"true", "brief"}, {"detail", "detail"}, {"disable", "suppress"}};
constexpr Words adjacency_changes{adjacency_change_words};

}  // namespace

std::uint32_t word_to_native(const Call& call, const Words& words) {
  const Target* target = target_for(call, check_instance(call.ctx));
  const Word* word = find_word(call, words, &Word::ietf);
  if (word == nullptr && words.last_takes_rest) word = &words.all.back();
  if (word == nullptr) return send_leaf(call, target, call.data->value, {Effect::refuse, nullptr});
  char value[long_size];
  tqm_strcpy_s(name_of(call), value, sizeof value, word->native);
  return send_leaf(call, target, call.data->value, {Effect::set, value});
}

const Word* find_native_word(const Call& call, const Words& words) { return find_word(call, words, &Word::native); }

std::uint32_t word_to_ietf(const Call& call, const Words& words, const Target* target) {
  const Word* word = find_native_word(call, words);
  if (word == nullptr) return tlat_ok;
  char value[short_size];
  tqm_strcpy_s(name_of(call), value, sizeof value, word->ietf);
  return target == nullptr ? tlat_ok : add(call, *target, value);
}

std::uint32_t metric_type_to_native(const Call& call) { return word_to_native(call, metric_types); }
std::uint32_t metric_type_to_ietf(const Call& call) { return word_to_ietf(call, metric_types, &target_of(call)); }

std::uint32_t adjacency_changes_to_native(const Call& call) { return word_to_native(call, adjacency_changes); }
std::uint32_t adjacency_changes_to_ietf(const Call& call) {
  return word_to_ietf(call, adjacency_changes, &target_of(call));
}

}  // namespace ospf::mapping
