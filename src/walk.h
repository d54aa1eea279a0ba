// The walk over a request tree. The host follows every step of it: their order is a contract.
#pragma once

#include "schema.h"

namespace ospf {

// What the host calls with a node below an augmented one.
std::uint32_t enter(const Node& entry, tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out);

// Walks a container or a list entry, or hands a leaf to its callback.
std::uint32_t walk(const Node& node, tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out);

}  // namespace ospf
