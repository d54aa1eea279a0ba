// What the mapping statements of a node, see ospf-map.yang, make of its row: its targets and its callbacks.
#pragma once

#include "rows.h"
#include "yang.h"

namespace generator {

// What the relative paths of a node start from.
struct Base {
  std::vector<std::string> paths;
  bool none = false;  // it stands below map:none, where they name nothing
};

// Returns the base of the node's children, or throws what is wrong with its statements.
Base apply_statements(const lysc_node* node, const Base& base, Row& row);

}  // namespace generator
