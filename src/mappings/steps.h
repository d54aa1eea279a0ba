// What the mappings share. A mapping is the body of a callback, written by hand: a function of the namespace
// ospf::mapping that needs.h lists and a model names. The targets stand in the model, only what becomes of the value
// stands here.
#pragma once

#include <charconv>
#include <initializer_list>
#include <optional>
#include <string_view>

#include "engine/call.h"

namespace ospf::mapping {

inline std::string_view value_of(const Call& call) { return call.data->value == nullptr ? "" : call.data->value; }

// The host's text functions want to know who calls them.
inline const char* name_of(const Call& call) { return label_of(*call.node).name; }

// The number that the whole text is, if it is one.
inline std::optional<std::uint32_t> number_of(std::string_view text) {
  std::uint32_t number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return number;
}

// To the native model.

// A native leaf that switches something on by being there, whatever it holds: "false" takes it away.
inline Edit switched(const Call& call, const char* on) {
  return {value_of(call) == "false" ? Effect::remove : Effect::set, on};
}

// The target that the node's map:also with that index names in the routing instance.
inline const Target& also(const Call& call, Instance instance, std::size_t index) {
  return at(further_targets_of(*call.node), 2 * index + instance);
}

struct Addition {
  const Target& target;
  const char* value;
  tqm_node* source;
};

// Stops at the first failure.
inline std::uint32_t add_each(const Call& call, std::initializer_list<Addition> adds) {
  for (const auto& [target, value, source] : adds) {
    if (const std::uint32_t status = add(call, target, value, source); status != tlat_ok) return status;
  }
  return tlat_ok;
}

// Sends a leaf that becomes two: its own target, and the one of its map:also.
inline std::uint32_t send_pair(const Call& call, Instance instance, const char* first, const char* second) {
  const Intent intent = intent_of(call);
  if (instance == no_instance) return tlat_ok;
  if (intent == Intent::erase) first = second = nullptr;
  tqm_node* source = intent == Intent::read ? nullptr : call.data;
  return add_each(call, {{*target_for(call, instance), first, source}, {also(call, instance, 0), second, source}});
}

// To the IETF model.

// Adds the node's first target.
inline std::uint32_t send(const Call& call, const char* value) { return add(call, target_of(call), value); }

// Another leaf of the entry whose key is being mapped; empty if there is none.
inline const char* sibling_value(const Call& call, const char* leaf) {
  const char* text = nullptr;
  tqm_map_get_node_info(call.ctx, call.node->list_path, leaf, &text);
  return text == nullptr ? "" : text;
}

}  // namespace ospf::mapping
