/*
 * Leads a request node through the schema rows, calling the callback of the row that claims it and
 * keeping the host's record of the current position in step. Control goes round from walk to
 * walk_subtree, walk_children and dispatch, and back to walk for the row that was found; enter
 * joins this circle at dispatch. A status other than ok ends the loop over siblings and travels
 * up, through the calls that undo what was added to the host's hierarchy. In descend alone such
 * statuses are dropped. A Speaker goes along to tie messages to the context and the row.
 */
#include "walk.h"

#include <span>

#include "log.h"
#include "request.h"

namespace ospf {
namespace {

std::span<const Node> children_of(const Node& node) { return {nodes + node.first_child, node.child_count}; }

std::uint32_t refuse(const Speaker& self, const Message& message, const tqm_node* data, std::uint32_t status) {
  say(self, message);
  report(self.ctx, data);
  return status;
}

// An entry that adds its keys must add them first, and in their order.
std::uint32_t check_key_order(const Node& list, const Speaker& self, const tqm_node* data) {
  // Position in the request is compared with position in the schema. With keys a and b, adds of b
  // and then a fail at i = 0 with the log line of a. A child without a tag fails as well, while
  // one that isn't an add is passed over.
  for (std::uint32_t i = 0; i < list.key_count && i < data->child_count; ++i) {
    const Node& key = nodes[list.first_child + i];
    tqm_node* child = data->children + i;
    if (tqm_map_is_request_add(child) == 0) continue;
    if (child->tag != nullptr && tqm_map_do_these_match(child->tag, key.tag) != 0) continue;
    const auto point = static_cast<std::uint8_t>(message::key_expected + i);
    return refuse(self, {key.key_expected, point}, child, status::key_missing);
  }
  return status::ok;
}

// A value is asked for under three request types, but a deleted key is refused under any type.
std::uint32_t check_key(const Speaker& self, tqm_node* key) {
  if (needs_key_values(self.ctx) && (key->flags & tqm_has_value) == 0) {
    return refuse(self, message::key_empty, key, status::key_missing);
  }
  if (tqm_map_is_request_delete(key) != 0) {
    say(self, message::key_deleted);
    tqm_oc_error_path(self.ctx);
    return status::key_deleted;
  }
  return status::ok;
}

// Sends a node to the first of the schema's children that bears its tag. Only a node that none of them claims is
// asked for its namespace.
std::uint32_t dispatch(const Node& parent, const Speaker& self, tqm_node* data, tqm_output_tree* out) {
  const Module& module = modules[parent.module];
  for (const Node& child : children_of(parent)) {
    // The host sees which argument comes first, so the two orders can't be merged into one.
    if ((child.choice_member ? tqm_map_do_these_match(child.tag, data->tag)
                             : tqm_map_do_these_match(data->tag, child.tag)) == 0) {
      continue;
    }
    if (child.key && !module.native) {
      if (const std::uint32_t status = check_key(self, data); status != status::ok) return status;
    }
    return walk(child, self.ctx, data, out);
  }
  // A node of another namespace goes to the parent's augment hook, whose status then counts as the
  // node's own. What is left is an unknown node of this module, and only a change in the IETF
  // model fails over it.
  if (tqm_map_do_these_match(module.ns, data->ns) == 0) return parent.augment_hook(self.ctx, data, out);
  if (module.native) {
    say(self, message::ignored_tag);
    return status::ok;
  }
  if (!reads(self.ctx)) return refuse(self, message::unsupported_tag, data, status::unsupported_tag);
  say(self, message::unsupported_tag);
  return status::ok;
}

std::uint32_t walk_children(const Node& node, const Speaker& self, tqm_node* data, tqm_output_tree* out) {
  for (std::uint32_t i = 0; i < data->child_count; ++i) {
    tqm_node* child = data->children + i;
    if (child->tag == nullptr) {
      say(self, message::no_tag);
      return status::no_subtree;
    }
    if (const std::uint32_t status = dispatch(node, self, child, out); status != status::ok) return status;
  }
  return status::ok;
}

// A node without children stands for everything below it when it is read or deleted: every callback down there is
// called with this node. What is deleted only by the way is removed, which doesn't mind if it isn't there. What the
// calls return doesn't matter.
void descend(const Node& node, tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out) {
  // In a change, a childless node that isn't deleted stands for nothing but itself.
  if (!reads(ctx) && tqm_map_is_request_delete(data) == 0) return;
  const bool deleted = tqm_map_is_request_delete(data) != 0 && data->operation == tqm_operation_delete;
  if (deleted) set_operation(data, tqm_operation_remove);
  for (const Node& child : children_of(node)) walk(child, ctx, data, out);
  // The hook, and the caller who still holds the node, must see the operation as it came.
  if (deleted) set_operation(data, tqm_operation_delete);
  node.augment_hook(ctx, data, out);
}

std::uint32_t walk_subtree(const Node& node, const Speaker& self, tqm_node* data, tqm_output_tree* out) {
  tqm_map_ctx* ctx = self.ctx;
  const std::uint32_t child_count = (data->flags & tqm_children_present) != 0 ? data->child_count : 0;
  // Returning early is possible only up to here, while nothing has been added to the hierarchy.
  // From then on a failure has to run through to the removals at the end.
  if (child_count != 0 && data->children == nullptr) {
    say(self, message::no_subtree);
    return status::no_subtree;
  }

  const bool list = node.kind == Kind::list;
  const bool native = modules[node.module].native;
  if (list && child_count == 0) say(self, message::no_keys);

  tqm_map_add_to_node_hierarchy(ctx, data, list ? 2 : 1);
  std::uint32_t status = status::ok;
  if (list) {
    status = tqm_map_update_current_list_node(ctx, node.list_path);
    if (status == status::ok && !native && child_count != 0) status = check_key_order(node, self, data);
    if (status == status::ok) status = node.callback(ctx, data, out);
    // A native entry is added even after a failure, because its removal below doesn't ask for the
    // status either.
    if (native) {
      tqm_add_to_output_list_ctx(ctx, data, out);
    } else if (status == status::ok) {
      // This must be set before the children are walked; 0 means that the entry has no operation
      // of its own.
      ctx->current_list_operation = (data->flags & tqm_operation_set) != 0 ? data->operation : 0;
    }
  } else {
    status = node.container_callback(ctx, data, child_count, out);
  }

  if (child_count != 0) {
    if (status == status::ok) status = walk_children(node, self, data, out);
  } else if (!native) {
    descend(node, ctx, data, out);
  }

  tqm_map_remove_from_node_hierarchy(ctx, data);
  if (list && native) tqm_remove_from_output_list_ctx(ctx, data, out);
  return status;
}

}  // namespace

std::uint32_t walk(const Node& node, tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out) {
  // A walker by hand gets its arguments unchecked, and its start and end aren't logged here.
  if (node.kind == Kind::by_hand) return node.callback(ctx, data, out);
  const Speaker self{ctx, &node, Role::walk};
  say(self, message::start);
  if (data == nullptr || out == nullptr) return refuse_arguments(self);
  const std::uint32_t status =
      node.kind == Kind::leaf ? node.callback(ctx, data, out) : walk_subtree(node, self, data, out);
  say(self, message::end);
  return status;
}

std::uint32_t enter(const Node& entry, tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out) {
  const Speaker self{ctx, &entry, Role::walk};
  say(self, message::start);
  if (data == nullptr || out == nullptr) return refuse_arguments(self);
  std::uint32_t status = status::no_subtree;
  if (data->tag == nullptr) {
    say(self, message::no_tag);
  } else {
    say(self, message::processing, data->tag);
    status = dispatch(entry, self, data, out);
    // The node's own row has been served by now. This second pass offers a node that is read or
    // deleted to every child of the entry, and it can't change the status.
    if (status == status::ok && !modules[entry.module].native) descend(entry, ctx, data, out);
  }
  say(self, message::end);
  return status;
}

}  // namespace ospf
