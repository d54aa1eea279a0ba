// Requests: the elements of a document as the nodes that the module walks.
#pragma once

#include "document.h"

namespace host {

// An edit of either model's configuration. What the module can't judge, or would let pass, is refused here.
tqm_node make_edit(Element& top);

// A question about operational state. Its elements go in as they are written.
tqm_node make_question(Element& top);

// The element that a node was made from, if it was. The node has a field for the host's own use.
inline Element* element_of(const tqm_node* node) {
  return node == nullptr ? nullptr : reinterpret_cast<Element*>(node->reserved2[0]);
}

inline std::span<tqm_node> children_of(const tqm_node& node) {
  const bool present = (node.flags & tqm_children_present) != 0 && node.children != nullptr;
  return {node.children, present ? node.child_count : 0};
}

tqm_node* find(const tqm_node& parent, std::string_view tag);

}  // namespace host
