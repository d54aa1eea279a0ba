// The functions that the module exports for the nodes of its schema: a few instructions each. A generated callback or
// hook is defined under its name with two leading underscores; its plain name is a weak alias, so that a function
// written by hand under the plain name takes its place when the library is linked.
#pragma once

#include "map.h"
#include "walk.h"

// clang-format off
#define ALIASED(name, parameters, body)               \
  EXPORTED std::uint32_t __##name parameters { body } \
  EXPORTED std::uint32_t name parameters __attribute__((weak, alias("__" #name)));
// clang-format on

#define CALLBACK_PARAMETERS (tqm_map_ctx * ctx, tqm_node * data, tqm_output_tree * out)

#define LEAF(name, row) ALIASED(name, CALLBACK_PARAMETERS, return ospf::map_leaf(ospf::nodes[row], ctx, data, out);)
#define LIST(name, row) ALIASED(name, CALLBACK_PARAMETERS, return ospf::map_list(ospf::nodes[row], ctx, data, out);)
#define CONTAINER(name, row)                                                                            \
  ALIASED(name, (tqm_map_ctx * ctx, tqm_node * data, std::uint32_t child_count, tqm_output_tree * out), \
          return ospf::map_container(ospf::nodes[row], ctx, data, child_count, out);)
#define HOOK(name, row) \
  ALIASED(name, CALLBACK_PARAMETERS, return ospf::meet_foreign_node(ospf::nodes[row], ctx, data, out);)

#define WHEN(name, row)                                           \
  EXPORTED std::uint32_t name(tqm_map_ctx* ctx, tqm_node* data) { \
    return ospf::handle_when(ospf::nodes[row], ctx, data);        \
  }
#define ENTRY(name, row) \
  EXPORTED std::uint32_t name CALLBACK_PARAMETERS { return ospf::enter(ospf::nodes[row], ctx, data, out); }
#define WALKER(name, row) \
  EXPORTED std::uint32_t name CALLBACK_PARAMETERS { return ospf::walk(ospf::nodes[row], ctx, data, out); }
