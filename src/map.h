// The mapping callbacks: what a node becomes in the other model. The first functions are the bodies of every
// generated callback; the others are the steps that callbacks written by hand share with them.
#pragma once

#include <string_view>

#include "log.h"
#include "request.h"

namespace ospf {

std::uint32_t map_leaf(const Node& leaf, tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out);
std::uint32_t map_container(const Node& container, tqm_map_ctx* ctx, tqm_node* data, std::uint32_t child_count,
                            tqm_output_tree* out);
std::uint32_t map_list(const Node& list, tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out);

// The body of every generated augment hook: what to do with a node of another namespace.
std::uint32_t meet_foreign_node(const Node& parent, tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out);

// The body of every when-handler. It asks for no more than a node.
std::uint32_t handle_when(const Node& node, tqm_map_ctx* ctx, const tqm_node* data);
std::uint32_t handle_when(const Speaker& self, const tqm_node* data);

// One call of a callback.
struct Call {
  const Node& node;
  tqm_map_ctx* ctx;
  tqm_node* data;
  tqm_output_tree* out;
  Speaker self;
};

inline bool lacks_arguments(const Call& call) { return call.data == nullptr || call.out == nullptr; }

// The type of the routing instance that the node belongs to; empty if it has none.
std::string_view instance_type(tqm_map_ctx* ctx);
inline constexpr std::string_view vrf_instance = "vrf-routing-instance";
inline constexpr std::string_view default_instance = "default-routing-instance";

// The one of the node's two targets that the routing instance chooses, or none.
const Target* target_for_instance(const Call& call);

std::uint32_t add(const Call& call, const Target& target, const char* value, tqm_node* source);
std::uint32_t add_entry(const Call& call, const Target& target, tqm_node* source);

// What a change does to the leaf in the other model.
enum class Effect { set, remove, refuse };

struct Change {
  Effect effect;
  const char* value;  // what the leaf is set to, if it holds anything
};

// Sends a leaf to its target as the request asks: read, deleted or changed.
std::uint32_t send_leaf(const Call& call, const Target* target, const char* read_value, const Change& change);

}  // namespace ospf
