/*
 * Carries each node of a request over to its place in the other model. The generated callbacks
 * enter through map_leaf, map_container and map_list, which log, check their arguments and then go
 * by direction: a native node may go to several targets, while an IETF node with two targets goes
 * to the one its routing instance chooses. Everything that goes out passes through add or
 * add_entry, and the source node handed along ties the output to the request. No target for an
 * instance is no error: nothing is sent and the status is ok.
 */
#include "map.h"

#include <span>
#include <string_view>

#include "redistribution.h"

namespace ospf {
namespace {

using namespace std::string_view_literals;

// The other model's leaf means the opposite.
const char* opposite(const char* value) {
  // Only the exact texts "true" and "false" are turned round; null, empty and other values pass
  // unchanged.
  if (value == nullptr) return value;
  if (value == "true"sv) return "false";
  if (value == "false"sv) return "true";
  return value;
}

// Other instances use the target too, and all that is deleted is one whole instance.
bool outlives(const Target& target, const tqm_node* data) {
  // The tag is checked for null first because a string_view can't be compared with a null pointer.
  return target.shared && data->tag != nullptr && (data->tag == "ospf"sv || data->tag == "instance"sv);
}

// From IETF to native: with two targets the routing instance chooses, one is the place whatever the instance.

bool depends_on_instance(const Node& node) { return !modules[node.module].native && node.target_count == 2; }

std::uint32_t send_plain_leaf(const Call& call) {
  const Node& leaf = call.node;
  // Without a target nothing can be sent, so the accepted flag alone decides between silence and
  // refusal.
  if (leaf.target_count == 0) return leaf.accepted ? status::ok : status::unsupported_leaf;
  if (!leaf.key) return send_leaf(call, leaf.targets, nullptr, {Effect::set, call.data->value});
  // A key goes out with its value whatever the request, once for each key of its list.
  std::uint32_t status = status::ok;
  // With a key_count of 2 the same path and value are added twice; with 0 nothing is sent and the
  // status is ok.
  for (int i = 0; i < leaf.key_count; ++i) {
    status = add(call, *leaf.targets, call.data->value, reads(call.ctx) ? nullptr : call.data);
  }
  return status;
}

// Where others live too, the container isn't deleted with one of them.
std::uint32_t send_container_for_instance(const Call& call) {
  const Target* target = target_for_instance(call);
  tqm_node* source = reads(call.ctx) ? nullptr : if_deleted(call.data);
  if (target == nullptr) return status::ok;
  // A shared place is still mentioned in the output, but without the source, so the deletion
  // doesn't travel with it.
  return add(call, *target, nullptr, target->shared ? nullptr : source);
}

// With children the container is added without a source, even if it is itself being deleted.
// Without children it goes out only when if_deleted yields a node, and a read adds nothing.
std::uint32_t send_plain_container(const Call& call, std::uint32_t child_count) {
  if (child_count != 0) {
    say(call.self, message::mapping_done);
    return add(call, *call.node.targets, nullptr, nullptr);
  }
  say(call.self, message::no_subtrees);
  tqm_node* source = reads(call.ctx) ? nullptr : if_deleted(call.data);
  return source == nullptr ? status::ok : add(call, *call.node.targets, nullptr, source);
}

// From native to IETF: every target is added.

std::uint32_t send_native_leaf(const Call& call) {
  const Node& leaf = call.node;
  const char* value = leaf.inverted ? opposite(call.data->value) : call.data->value;
  // This comes after the inversion on purpose: an empty value on a leaf with both flags ends as
  // "true", not "false".
  if (leaf.gives_true && (value == nullptr || *value == '\0')) value = "true";
  std::uint32_t status = status::ok;
  for (const Target& target : std::span(leaf.targets, leaf.target_count)) status = add(call, target, value, nullptr);
  return status;
}

// What the conditions of the native model come to: each stands in a redistribute entry and asks for its protocol.
bool meets_condition(const Node& node, const Target& target) {
  // The protocol is asked for only when a guarded node belongs to a native module. In all other
  // cases the target passes.
  return !node.guarded || !modules[node.module].native || serves_protocol(target);
}

// With children a native container needs no mention of its own.
std::uint32_t send_native_container(const Call& call, std::uint32_t child_count) {
  Message message = child_count == 0 ? message::no_subtrees : message::no_mapping_done;
  for (const Target& target : std::span(call.node.targets, call.node.target_count)) {
    say(call.self, message);
    // Each target logs with its own trace point: 3, 5, 7 without children, 4, 6, 8 with them. The
    // callback owns 11 points, 0 to 10, which is room for four targets; a fifth would use those of
    // the hook. The message is a local copy, so the shared constant stays as it is.
    message.point += 2;
    if (child_count != 0 || !meets_condition(call.node, target)) continue;
    // The first failure ends the loop, and later targets are neither logged nor added.
    if (const std::uint32_t status = add(call, target, nullptr, nullptr); status != status::ok) return status;
  }
  return status::ok;
}

}  // namespace

std::uint32_t add(const Call& call, const Target& target, const char* value, tqm_node* source) {
  return tqm_map_datatree_add_path_flagged(call.ctx, call.out, target.path, target.ns, value, source, 0, 0,
                                           target.flags);
}

// An entry goes out without a value, and it sets to 1 the argument before the flags that add
// leaves at 0.
std::uint32_t add_entry(const Call& call, const Target& target, tqm_node* source) {
  return tqm_map_datatree_add_path_flagged(call.ctx, call.out, target.path, target.ns, nullptr, source, 0, 1,
                                           target.flags);
}

// The order of the checks matters. A read ignores the change, and a deletion comes before the
// effect, so deleting a leaf whose value would be refused still goes through. A missing target
// also comes first: a refusal is reported only where there is a target.
std::uint32_t send_leaf(const Call& call, const Target* target, const char* read_value, const Change& change) {
  tqm_node* data = call.data;
  if (reads(call.ctx)) return target == nullptr ? status::ok : add(call, *target, read_value, nullptr);
  const bool deleted = tqm_map_is_request_delete(data) != 0;
  if (target == nullptr || (deleted && outlives(*target, data))) return status::ok;
  if (deleted) return add(call, *target, nullptr, data);
  if (change.effect == Effect::set) return add(call, *target, change.value, data);
  if (change.effect == Effect::refuse) return status::unsupported_leaf;

  // The removal borrows the request's own node: it is marked as removed for this one add and then
  // restored, whatever the status. An early return in between would leave the mark on the request.
  // Just these two fields are put back, so set_operation must not change others. An area type of
  // "normal" comes this way: the request sets a value, yet the native leaf is taken away.
  const std::uint32_t operation = data->operation;
  const std::uint8_t flags = data->flags;
  set_operation(data, tqm_operation_remove);
  const std::uint32_t status = add(call, *target, nullptr, data);
  data->operation = operation;
  data->flags = flags;
  return status;
}

std::uint32_t map_leaf(const Node& leaf, tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out) {
  const Call call{leaf, ctx, data, out, {ctx, &leaf, Role::map}};
  std::uint32_t status;
  if (depends_on_instance(leaf)) {
    const char* value = leaf.inverted ? opposite(data->value) : data->value;
    // A read gets the value as it stands and only a change gets the inverted one: for an inverted
    // leaf holding "true", a read sends "true" and a change "false". The Start line of this branch
    // comes from the instance check, under that function's name.
    status = send_leaf(call, target_for_instance(call), data->value, {Effect::set, value});
  } else {
    say(call.self, message::start);
    if (lacks_arguments(call)) return refuse_arguments(call.self);
    status = modules[leaf.module].native ? send_native_leaf(call) : send_plain_leaf(call);
  }
  say(call.self, message::end);
  return status;
}

std::uint32_t map_container(const Node& container, tqm_map_ctx* ctx, tqm_node* data, std::uint32_t child_count,
                            tqm_output_tree* out) {
  const Call call{container, ctx, data, out, {ctx, &container, Role::map}};
  say(call.self, message::start);
  if (lacks_arguments(call)) return refuse_arguments(call.self);
  // The guard logs through the trace points of the when-handler, not those of this callback.
  std::uint32_t status = container.guarded ? handle_when(container, ctx, data) : status::ok;
  if (status != status::ok) {
    // What the when-handler says is the answer.
  } else if (modules[container.module].native) {
    status = send_native_container(call, child_count);
  } else if (depends_on_instance(container)) {
    status = send_container_for_instance(call);
  } else if (container.target_count == 1) {
    // A container without targets falls through here: nothing is sent and the status stays ok.
    status = send_plain_container(call, child_count);
  }
  say(call.self, message::end);
  return status;
}

std::uint32_t map_list(const Node& list, tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out) {
  const Call call{list, ctx, data, out, {ctx, &list, Role::map}};
  // The guard runs before the argument check, so a guarded list called without a node answers
  // no_input instead of invalid arguments. A list without targets skips the check altogether and
  // logs only its End line.
  std::uint32_t status = list.guarded ? handle_when(list, ctx, data) : status::ok;
  if (status == status::ok && list.target_count != 0) {
    say(call.self, message::start);
    if (lacks_arguments(call)) return refuse_arguments(call.self);
    const Target* chosen = depends_on_instance(list) ? target_for_instance(call) : nullptr;
    tqm_node* source = if_deleted(data);
    for (const Target& target : std::span(list.targets, list.target_count)) {
      // Comparing addresses works because the chosen target is an element of this same array. If
      // the instance chooses none, no element matches and nothing is added.
      const bool applies = depends_on_instance(list) ? &target == chosen : meets_condition(list, target);
      if (applies) status = add_entry(call, target, source);
    }
  }
  say(call.self, message::end);
  return status;
}

std::uint32_t meet_foreign_node(const Node& parent, tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out) {
  const Speaker self{ctx, &parent, Role::hook};
  say(self, message::start);
  if (data == nullptr || out == nullptr) return refuse_arguments(self);
  std::uint32_t status = status::ok;
  // Only an add below an IETF parent is refused, and it is reported first. Other requests, and any
  // below a native parent, pass with ok and leave no output.
  if (!modules[parent.module].native && tqm_map_is_request_add(data) != 0) {
    report(ctx, data);
    status = status::augment_refused;
  }
  say(self, message::end);
  return status;
}

std::uint32_t handle_when(const Node& node, tqm_map_ctx* ctx, const tqm_node* data) {
  return handle_when({ctx, &node, Role::when}, data);
}

// No condition is evaluated: any node at all is enough for ok, and its content isn't looked at.
// The lines use points 0, 1 and 2, so a speaker with its own points must bring three.
std::uint32_t handle_when(const Speaker& self, const tqm_node* data) {
  say(self, message::start);
  if (data == nullptr) say(self, message::no_when_input);
  say(self, message::end);
  return data == nullptr ? status::no_input : status::ok;
}

}  // namespace ospf
