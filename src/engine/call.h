// One call of a node's function, and the steps that the walk, the generated callbacks and the mappings share.
#pragma once

#include <cstdlib>

#include "log.h"
#include "request.h"

namespace ospf {

struct Call : Speaker {
  tqm_node* data;  // the node itself, or one above it that has no children and stands for all below it
  tqm_output_tree* out;
  std::uint32_t child_count = 0;  // as a container's callback is told
};

// What a callback does between its first log line and its last: a form of the engine, or a mapping.
using Body = std::uint32_t(const Call&);

// Reports a call without node or output tree. The function then returns tlat_invalid_arguments at once.
inline bool lacks_arguments(const Call& call, Site site = {}) {
  if (call.data != nullptr && call.out != nullptr) [[likely]] {
    return false;
  }
  say(call, message::invalid_arguments, nullptr, site);
  tqm_oc_error_path(call.ctx);
  return true;
}

// How most functions begin: false if they can't go on.
inline bool begin(const Call& call, Site site = {}) {
  say(call, message::start, nullptr, site);
  return !lacks_arguments(call, site);
}

inline std::uint32_t end(const Speaker& self, std::uint32_t status, Site site = {}) {
  say(self, message::end, nullptr, site);
  return status;
}

inline std::uint32_t end_early(const Speaker& self, std::uint32_t status, Site site = {}) {
  say(self, message::early_end, nullptr, site);
  return status;
}

// The routing instance that a request speaks of. Of a pair of targets, each of the first two has its own.
enum Instance { vrf_instance, default_instance, no_instance };

inline Instance ask_for_instance(tqm_map_ctx* ctx) {
  const char* type = nullptr;
  tqm_map_get_node_info(ctx, "/routing/routing-instance", "type", &type);
  if (is(type, "vrf-routing-instance")) return vrf_instance;
  return is(type, "default-routing-instance") ? default_instance : no_instance;
}

// The same question as vrf_cond_check_callback asks it, log lines included.
inline Instance check_instance(tqm_map_ctx* ctx) {
  const Speaker self{ctx, nullptr, Role::instance_check};
  say(self, message::start);
  const Instance instance = ask_for_instance(ctx);
  say(self, message::end);
  return instance;
}

// The build sees to it that a node has the targets that its callback needs. Should a mapping take more than it said,
// it must not configure what another node names.
inline const Target& at(std::span<const Target> targets, std::size_t index) {
  if (index >= targets.size()) std::abort();
  return targets[index];
}

inline const Target& target_of(const Call& call, std::size_t index = 0) { return at(targets_of(*call.node), index); }

// The one of the node's two targets that the routing instance chooses, or none.
inline const Target* target_for(const Call& call, Instance instance) {
  return instance == no_instance ? nullptr : &target_of(call, instance);
}

// With a source, the host does to the target what the request does to that node.
inline std::uint32_t add(const Call& call, const Target& target, const char* value, tqm_node* source = nullptr) {
  return tqm_map_datatree_add_path_flagged(call.ctx, call.out, target.path, target.ns, value, source, 0, 0,
                                           target.flags);
}

inline std::uint32_t add_entry(const Call& call, const Target& target, tqm_node* source) {
  return tqm_map_datatree_add_path_flagged(call.ctx, call.out, target.path, target.ns, nullptr, source, 0, 1,
                                           target.flags);
}

// What a request of the IETF side wants of the call's node.
enum class Intent { read, erase, edit };

inline Intent intent_of(const Call& call) {
  if (reads(call.ctx)) return Intent::read;
  return is_deleted(call.data) ? Intent::erase : Intent::edit;
}

// What an edit does to the native leaf.
enum class Effect { set, remove, refuse };

struct Edit {
  Effect effect;
  const char* value;  // what the leaf is set to, if it holds anything
};

// Takes the target away, though the request doesn't delete the node.
inline std::uint32_t remove(const Call& call, const Target& target) {
  const std::uint32_t operation = call.data->operation;
  const std::uint8_t flags = call.data->flags;
  set_operation(call.data, tqm_operation_remove);
  const std::uint32_t status = add(call, target, nullptr, call.data);
  call.data->operation = operation;
  call.data->flags = flags;
  return status;
}

inline bool holds_whole_instance(const tqm_node* data) {
  return is(data->tag, "instance") || is(data->tag, "ospf") || is_above_ospf(data);
}

// Sends an IETF leaf to its target, if it has one, as the request asks: read, deleted or edited.
inline std::uint32_t send_leaf(const Call& call, const Target* target, const char* read_value, const Edit& edit) {
  const Intent intent = intent_of(call);
  if (target == nullptr) return tlat_ok;
  if (intent == Intent::read) return add(call, *target, read_value);
  if (intent == Intent::erase) {
    return target->shared && holds_whole_instance(call.data) ? tlat_ok : add(call, *target, nullptr, call.data);
  }
  if (edit.effect == Effect::set) return add(call, *target, edit.value, call.data);
  return edit.effect == Effect::remove ? remove(call, *target) : tlat_unsupported_leaf;
}

// The same for a leaf whose place the routing instance chooses. Reading asks for its value as it stands.
inline std::uint32_t send_for_instance(const Call& call, const Edit& edit) {
  const Target* target = target_for(call, check_instance(call.ctx));
  return send_leaf(call, target, call.data->value, edit);
}

// Gives every target the value. The last add speaks for all.
inline std::uint32_t send_to_all(const Call& call, const char* value) {
  std::uint32_t status = tlat_ok;
  for (const Target& target : targets_of(*call.node)) status = add(call, target, value);
  return status;
}

// Says which of a node's targets are meant.
using Selection = bool(const Target&);
inline bool every_target(const Target&) { return true; }

inline std::uint32_t send_entries(const Call& call, Selection& selected) {
  tqm_node* source = if_deleted(call.data);
  std::uint32_t status = tlat_ok;
  for (const Target& target : targets_of(*call.node)) {
    if (selected(target)) status = add_entry(call, target, source);
  }
  return status;
}

// With children a native container needs no mention of its own.
inline std::uint32_t send_if_childless(const Call& call, Selection& selected) {
  Message message = call.child_count == 0 ? message::no_subtrees : message::no_mapping_done;
  for (const Target& target : targets_of(*call.node)) {
    say(call, message);
    message.point += 2;
    if (call.child_count != 0 || !selected(target)) continue;
    if (const std::uint32_t status = add(call, target, nullptr); status != tlat_ok) return status;
  }
  return tlat_ok;
}

}  // namespace ospf
