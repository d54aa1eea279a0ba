#include "walk.h"

#include <algorithm>

#include "call.h"

namespace ospf {
namespace {

bool match(const char* a, const char* b) { return tqm_map_do_these_match(a, b) != 0; }

// Tells the client which node is at fault.
std::uint32_t report(tqm_map_ctx* ctx, const tqm_node* data, std::uint32_t status) {
  if (data->tag != nullptr) ctx->request->error_tag = tqm_strdup(data->tag, "TQM MAP");
  tqm_oc_error_path(ctx);
  return status;
}

// A list entry that adds its keys must add them first, and in their order.
std::uint32_t check_key_order(const Call& list) {
  for (std::uint32_t i = 0; i < list.node->key_count && i < list.child_count; ++i) {
    const Node& key = list.node->children[i];
    tqm_node* child = list.data->children + i;
    if (tqm_map_is_request_add(child) == 0 || (child->tag != nullptr && match(child->tag, key.tag))) continue;
    say(list, message::key_expected(key, i));
    return report(list.ctx, child, tlat_list_key_missing);
  }
  return tlat_ok;
}

std::uint32_t check_key(const Call& list, tqm_node* key) {
  if ((key->flags & tqm_has_value) == 0 && needs_key_values(list.ctx)) {
    say(list, message::key_empty);
    return report(list.ctx, key, tlat_list_key_missing);
  }
  if (is_deleted(key)) {
    say(list, message::key_deleted);
    tqm_oc_error_path(list.ctx);
    return tlat_key_delete_refused;
  }
  return tlat_ok;
}

// A leaf needs no walker, only a wrapper around its callback.
[[gnu::always_inline]] inline std::uint32_t walk_any(tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out,
                                                     const Node& node) {
  if (node.kind != Kind::leaf) {
    return node.kind == Kind::stub ? node.callback(ctx, data, out) : walk(ctx, data, out, node);
  }
  const Speaker wrapper{ctx, &node, Role::walker};
  say(wrapper, message::start);
  return end(wrapper, node.callback(ctx, data, out));
}

// The first of the schema's children that bears the tag, whatever the namespace. With `plain` false only a member of a
// choice is taken, though all are tested.
[[gnu::always_inline]] inline const Node* find_child(const Node& parent, const char* tag, bool plain) {
  for (const Node& child : children_of(parent)) {
    if (child.choice_member ? match(child.tag, tag) : match(tag, child.tag) && plain) return &child;
  }
  return nullptr;
}

// Only a node that none of the schema's children claims is asked for its namespace.
std::uint32_t meet_unknown_node(const Call& parent, tqm_node* data) {
  if (!match(parent.node->ns, data->ns)) return parent.node->augment_hook(parent.ctx, data, parent.out);
  if (parent.node->tree == Tree::native) {
    say(parent, message::ignored_tag);
    return tlat_ok;
  }
  say(parent, message::unsupported_tag);
  return reads(parent.ctx) ? tlat_ok : report(parent.ctx, data, tlat_unsupported_tag);
}

std::uint32_t walk_child(const Call& parent, tqm_node* data, bool plain) {
  if (data->tag == nullptr) {
    say(parent, message::no_tag);
    return tlat_subtree_unavailable;
  }
  const Node* child = find_child(*parent.node, data->tag, plain);
  if (child == nullptr) return meet_unknown_node(parent, data);
  if (child->kind == Kind::leaf && child->key_count != 0) {
    if (const std::uint32_t status = check_key(parent, data); status != tlat_ok) return status;
  }
  return walk_any(parent.ctx, data, parent.out, *child);
}

std::uint32_t walk_children(const Call& call) {
  // State keeps its plain children from every other type of request.
  const bool plain = call.node->tree != Tree::state || reads_state(call.ctx);
  for (tqm_node& child : std::span(call.data->children, call.child_count)) {
    if (const std::uint32_t status = walk_child(call, &child, plain); status != tlat_ok) return status;
  }
  return tlat_ok;
}

// A node without children stands for everything below it when it is read or deleted: every walker down there is called
// with this node, and then the hook. What is deleted only by the way is removed, which doesn't mind if it isn't there.
// What the calls return doesn't matter.
void descend(const Call& call, std::span<const Node> below) {
  if (intent_of(call) == Intent::edit) return;
  const bool deleted = is_deleted(call.data) && call.data->operation == tqm_operation_delete;
  if (deleted) set_operation(call.data, tqm_operation_remove);
  for (const Node& child : below) walk_any(call.ctx, call.data, call.out, child);
  if (deleted) set_operation(call.data, tqm_operation_delete);
  call.node->augment_hook(call.ctx, call.data, call.out);
}

// State is never deleted, and only one type of request looks into it.
void descend_into_state(const Call& call) {
  if (reads_state(call.ctx)) {
    for (const Node& child : children_of(*call.node)) walk_any(call.ctx, call.data, call.out, child);
  }
  call.node->augment_hook(call.ctx, call.data, call.out);
}

// A large request isn't in the cache. Its nodes can come in while the host is told of their parent. Unless
// this is inlined, the compiler takes it for a function that does nothing and drops the call.
[[gnu::always_inline]] inline void prefetch_children(const Call& call) {
  constexpr std::uint32_t most = 16;
  for (const tqm_node& child : std::span(call.data->children, std::min(call.child_count, most))) {
    __builtin_prefetch(&child.tag);
    __builtin_prefetch(&child.flags);
  }
}

// Announces a list entry and maps it.
std::uint32_t open_entry(const Call& call) {
  const Node& list = *call.node;
  if (call.child_count == 0 && list.tree != Tree::state) say(call, message::no_keys);
  tqm_map_add_to_node_hierarchy(call.ctx, call.data, tqm_list_entry);
  std::uint32_t status = tqm_map_update_current_list_node(call.ctx, list.list_path);
  if (status == tlat_ok) status = check_key_order(call);
  if (status == tlat_ok) status = list.callback(call.ctx, call.data, call.out);
  if (list.tree == Tree::native) {
    tqm_add_to_output_list_ctx(call.ctx, call.data, call.out);
  } else if (status == tlat_ok) {
    call.ctx->current_list_operation = (call.data->flags & tqm_operation_set) != 0 ? call.data->operation : 0;
  }
  return status;
}

std::uint32_t open_container(const Call& call) {
  tqm_map_add_to_node_hierarchy(call.ctx, call.data, tqm_container);
  return call.node->container_callback(call.ctx, call.data, call.child_count, call.out);
}

// An augment goes over its node once more when that is read or deleted. Reading goes to all its children. A deletion
// reaches only the one that the tag selected, unless the deleted node holds them all.
void pass_again(const Call& augment, const Node* selected) {
  const std::span<const Node> all = children_of(*augment.node);
  const std::span<const Node> own(selected, selected ? 1 : 0);
  switch (augment.node->tree) {
    case Tree::configuration: descend(augment, reads(augment.ctx) || is_above_ospf(augment.data) ? all : own); break;
    case Tree::augmentation: descend(augment, reads(augment.ctx) ? all : own); break;
    case Tree::state:
      if (intent_of(augment) == Intent::edit) break;
      if (is_deleted(augment.data) && augment.data->operation == tqm_operation_delete) {
        augment.data->flags |= tqm_operation_set;
      }
      descend_into_state(augment);
      break;
    case Tree::native: break;
  }
}

}  // namespace

std::uint32_t walk(tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out, const Node& node) {
  Call call{{ctx, &node, Role::walker}, data, out};
  if (!begin(call)) return tlat_invalid_arguments;
  if ((data->flags & tqm_children_present) != 0) call.child_count = data->child_count;
  if (call.child_count != 0 && data->children == nullptr) {
    say(call, message::no_subtree);
    return end_early(call, tlat_subtree_unavailable);
  }

  prefetch_children(call);
  std::uint32_t status = node.kind == Kind::list ? open_entry(call) : open_container(call);
  if (call.child_count != 0) {
    if (status == tlat_ok) status = walk_children(call);
  } else if (node.tree == Tree::state) {
    if (reads(ctx)) descend_into_state(call);
  } else if (node.tree != Tree::native) {
    descend(call, children_of(node));
  }

  tqm_map_remove_from_node_hierarchy(ctx, data);
  if (node.kind == Kind::list && node.tree == Tree::native) tqm_remove_from_output_list_ctx(ctx, data, out);
  return end(call, status);
}

std::uint32_t enter(tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out, const Node& augment) {
  const Call call{{ctx, &augment, Role::walker}, data, out};
  if (!begin(call)) return tlat_invalid_arguments;
  if (data->tag == nullptr) {
    say(call, message::no_tag);
    return end_early(call, tlat_subtree_unavailable);
  }
  say(call, message::processing, data->tag);
  const Node* selected = find_child(augment, data->tag, true);
  const std::uint32_t status = selected ? walk_any(ctx, data, out, *selected) : meet_unknown_node(call, data);
  if (status == tlat_ok) pass_again(call, selected);
  return end(call, status);
}

std::uint32_t accept(tqm_map_ctx* ctx, const Node& stub) {
  const Speaker self{ctx, &stub, Role::walker};
  say(self, message::start);
  return end(self, tlat_ok);
}

std::uint32_t meet_foreign_node(tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out, const Node& parent) {
  const Call call{{ctx, &parent, Role::hook}, data, out};
  if (!begin(call)) return tlat_invalid_arguments;
  const bool refused = parent.tree != Tree::native && tqm_map_is_request_add(data) != 0;
  return end(call, refused ? report(ctx, data, tlat_augmenting_node_refused) : tlat_ok);
}

std::uint32_t hand_over(tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out, const Node& parent,
                        const Node& augment) {
  const Call call{{ctx, &parent, Role::hand_over}, data, out};
  if (!begin(call)) return tlat_invalid_arguments;
  std::uint32_t status = tlat_ok;
  if (match(augment.ns, data->ns)) {
    status = enter(ctx, data, out, augment);
    if (reads(ctx)) status = tlat_ok;  // Reading goes on whatever the augment answers.
  } else if (parent.target_count == 0 && is(data->tag, parent.tag) && is(data->ns, parent.ns) && !reads(ctx)) {
    // The parent itself. Deleted, it takes its augmentation along; one with a counterpart does so by deleting that.
    descend({{ctx, &augment, Role::walker}, data, out}, children_of(augment));
  }
  return end(call, status);
}

}  // namespace ospf
