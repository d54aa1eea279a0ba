// The module's paths come without keys. Where they belong follows from where the walk stands.
#pragma once

#include "output.h"

namespace host {

// A node that the walk is in.
struct Step {
  tqm_node* node;
  bool is_entry;
  std::span<tqm_node> children;
  std::size_t seen = 0;  // how many of them the module has looked at
};

// An entry of a list in the output tree that paths go through.
struct OpenEntry {
  OutputNode* entry;
  std::size_t depth;  // of the walk when it was opened: it is open until the walk leaves that node
};

struct Position {
  std::vector<Step> steps;
  std::vector<OpenEntry> open;
  const tqm_node* looked_at = nullptr;  // last; it is the one at fault if the module fails
};

void enter(Position& position, tqm_node* node, bool is_entry);
void leave(Position& position);

// The module enters no leaf. But it asks about the tag of each child in their order, and of keys beforehand too.
inline void look_at(Position& position, const char* tag) {
  if (position.steps.empty()) return;
  Step& step = position.steps.back();
  const auto is_child = [&](std::size_t index) {
    return index < step.children.size() && step.children[index].tag == tag;
  };
  if (!is_child(step.seen)) {
    if (!is_child(0)) return;
    step.seen = 0;
  }
  position.looked_at = &step.children[step.seen++];
}

// What the module wants to be in the output tree.
struct Add {
  Path path;
  const char* value;
  const tqm_node* source;  // the node whose operation applies
  bool as_entry;           // the target is the list entry that the walked node becomes
};

// Adds the target, and what is missing on the way to it.
void place(Position& position, OutputNode& root, const Add& add);

}  // namespace host
