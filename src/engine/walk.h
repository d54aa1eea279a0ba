// The walk over a request tree. The host follows every step of it: their order is a contract.
//
// An exported function only adds its row to its own arguments, so the row comes last.
#pragma once

#include "tables.h"

namespace ospf {

// What is called with a node below an augmented one.
std::uint32_t enter(tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out, const Node& augment);

// Walks a container or a list entry.
std::uint32_t walk(tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out, const Node& node);

// Accepts a node with whatever is in it.
std::uint32_t accept(tqm_map_ctx* ctx, const Node& stub);

// The generated augment hook: what to do with a node of another namespace.
std::uint32_t meet_foreign_node(tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out, const Node& parent);

// The hook that takes its place where the augmentation extends the parent: the door to the augment.
std::uint32_t hand_over(tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out, const Node& parent,
                        const Node& augment);

}  // namespace ospf
