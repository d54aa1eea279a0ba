// The questions that the generator asks of libyang.
#pragma once

#include <libyang/libyang.h>

#include <string>
#include <string_view>
#include <vector>

namespace generator::yang {

// A statement of ospf-map.yang.
struct Statement {
  std::string_view name;
  std::string argument;
};

// In the order in which they are written. Operational state has none, though a grouping may bring them.
std::vector<Statement> statements_of(const lysc_node* node);
bool says(const lysc_node* node, std::string_view statement);

inline bool is_state(const lysc_node* node) { return (node->flags & LYS_CONFIG_R) != 0; }
inline bool is_choice_member(const lysc_node* node) {
  return node->parent != nullptr && node->parent->nodetype == LYS_CASE;
}
bool has_type(const lysc_node* node, LY_DATA_TYPE type);

// The children of a node as they stand in a request, where those of a choice are its own.
std::vector<const lysc_node*> children_of(const lysc_node* parent);
std::vector<const lysc_node*> tops_of(const lys_module* module);

// libyang moves the keys of a list to its front. This puts them back where they were written.
void sort_as_written(const lysc_node* list, std::vector<const lysc_node*>& children);

// Those of the module, then those of its submodules.
std::vector<const lysp_node_augment*> augments_of(const lys_module* module);

// Finds the node at an absolute path, whichever modules its steps belong to. Prefixes don't count.
const lysc_node* find(const ly_ctx* context, std::string_view path);

// The path as the host knows it: nodes of other modules carry their prefix, and choices and cases stand in it.
std::string path_of(const lysc_node* node);

}  // namespace generator::yang
