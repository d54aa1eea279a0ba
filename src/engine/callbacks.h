// What the generated callbacks are made of. Each is a body in a frame: the frame writes the log lines and tests the
// arguments, the body adds to the output. The generator chooses both, and takes a mapping for the body where the model
// names one. They are templates so that a callback is one piece of code, however many nodes share it.
#pragma once

#include "call.h"

namespace ospf {

// A when-handler asks for no more than a node.
inline std::uint32_t handle_when(tqm_map_ctx* ctx, const tqm_node* data, const Node& node) {
  const Speaker self{ctx, &node, Role::when_handler};
  say(self, message::start);
  if (data == nullptr) say(self, message::no_when_input);
  return end(self, data == nullptr ? tlat_no_when_input : tlat_ok);
}

namespace frame {

#define FRAME                     \
  template <Body body, Role role> \
  [[gnu::noinline, gnu::flatten]] std::uint32_t

FRAME leaf(tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out, const Node& node) {
  const Call call{{ctx, &node, role}, data, out};
  if (!begin(call)) return tlat_invalid_arguments;
  return end(call, body(call));
}

FRAME container(tqm_map_ctx* ctx, tqm_node* data, std::uint32_t child_count, tqm_output_tree* out, const Node& node) {
  const Call call{{ctx, &node, role}, data, out, child_count};
  if (!begin(call)) return tlat_invalid_arguments;
  const std::uint32_t status = node.guarded ? handle_when(ctx, data, node) : tlat_ok;
  return end(call, status == tlat_ok ? body(call) : status);
}

FRAME list(tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out, const Node& node) {
  const Call call{{ctx, &node, role}, data, out};
  const std::uint32_t status = node.guarded ? handle_when(ctx, data, node) : tlat_ok;
  if (status != tlat_ok) return end_early(call, status);
  if (!begin(call)) return tlat_invalid_arguments;
  return end(call, body(call));
}

// Leaves the arguments to the walker, and says only that it ends.
FRAME brief(tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out, const Node& node) {
  const Call call{{ctx, &node, role}, data, out};
  return end(call, body(call));
}

FRAME none(tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out, const Node& node) {
  return body({{ctx, &node, role}, data, out});
}

#undef FRAME

}  // namespace frame

namespace form {

// The other model's leaf means the opposite.
inline const char* opposite(const char* value) {
  return is(value, "true") ? "false" : is(value, "false") ? "true" : value;
}

// Nodes without counterpart.

inline std::uint32_t nothing(const Call&) { return tlat_ok; }
inline std::uint32_t unsupported(const Call&) { return tlat_unsupported_leaf; }

// IETF nodes with a place in each kind of routing instance.

inline std::uint32_t leaf_for_instance(const Call& call) {
  return send_for_instance(call, {Effect::set, call.data->value});
}

inline std::uint32_t opposite_for_instance(const Call& call) {
  return send_for_instance(call, {Effect::set, opposite(call.data->value)});
}

// Where others live too, the container isn't deleted with one of them.
inline std::uint32_t container_for_instance(const Call& call) {
  const Target* target = target_for(call, check_instance(call.ctx));
  const bool erased = intent_of(call) == Intent::erase;
  return target == nullptr ? tlat_ok : add(call, *target, nullptr, erased && !target->shared ? call.data : nullptr);
}

inline std::uint32_t entry_for_instance(const Call& call) {
  const Target* target = target_for(call, check_instance(call.ctx));
  tqm_node* source = if_deleted(call.data);
  return target == nullptr ? tlat_ok : add_entry(call, *target, source);
}

// IETF nodes with one place, whatever the routing instance.

inline std::uint32_t leaf_in_place(const Call& call) {
  return send_leaf(call, &target_of(call), nullptr, {Effect::set, call.data->value});
}

// A key goes out with its value whatever the request, once for each key of its list.
inline std::uint32_t key_in_place(const Call& call) {
  std::uint32_t status = tlat_ok;
  for (int i = 0; i < call.node->key_count; ++i) {
    status = add(call, target_of(call), call.data->value, reads(call.ctx) ? nullptr : call.data);
  }
  return status;
}

inline std::uint32_t container_in_place(const Call& call) {
  if (call.child_count != 0) {
    say(call, message::mapping_done);
    return add(call, target_of(call), nullptr);
  }
  say(call, message::no_subtrees);
  return intent_of(call) == Intent::erase ? add(call, target_of(call), nullptr, call.data) : tlat_ok;
}

// A native list too.
inline std::uint32_t entry_in_place(const Call& call) { return send_entries(call, every_target); }

// Native nodes.

inline std::uint32_t leaf_to_ietf(const Call& call) { return send_to_all(call, call.data->value); }
inline std::uint32_t opposite_to_ietf(const Call& call) { return send_to_all(call, opposite(call.data->value)); }

// An empty leaf whose counterpart is a boolean.
inline std::uint32_t presence_to_ietf(const Call& call) {
  const char* value = call.data->value;
  return send_to_all(call, value == nullptr || *value == '\0' ? "true" : value);
}

inline std::uint32_t container_to_ietf(const Call& call) { return send_if_childless(call, every_target); }

}  // namespace form
}  // namespace ospf
