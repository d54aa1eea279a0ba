#include "places.h"

#include <algorithm>

#include "request.h"

namespace host {
namespace {

// The innermost open entry of the list, of those opened at that depth of the walk or below.
OutputNode* find_open(const Position& position, const Definition* list, std::size_t depth = 0) {
  for (auto open = position.open.rbegin(); open != position.open.rend() && open->depth >= depth; ++open) {
    if (open->entry->definition == list) return open->entry;
  }
  return nullptr;
}

OutputNode& open_entry(Position& position, OutputNode& parent, const Definition& list, const Element* source) {
  position.open.push_back({&append(parent, list, source), position.steps.size()});
  return *position.open.back().entry;
}

// The default VRF counts as a VRF without a name, but the module opens no instance for it.
void open_default_instance(Position& position, Element& default_vrf) {
  const Path path = resolve(ietf_instance_path).last(3);  // routing-protocol, ospf, instance
  OutputNode& ospf = container_in(*find_open(position, path[0]), *path[1], &default_vrf);
  append(open_entry(position, ospf, *path[2], &default_vrf), "af");
  mark_translated(&default_vrf);
}

// The node of the request that an add speaks for.
const tqm_node* subject_of(const Position& position, const Add& add) {
  if (add.source != nullptr || position.steps.empty()) return add.source;
  const Step& step = position.steps.back();
  return add.as_entry || step.seen == 0 ? step.node : &step.children[step.seen - 1];
}

bool is_removal(const Add& add) { return add.source != nullptr && deletes(add.source->operation); }

// A deleted node without children stands for all that could be below it, and the module hands its removal down to each
// of these. That must not bring entries about, and a key goes only with its entry.
bool is_removal_of_nothing(const Position& position, const Add& add) {
  if (!is_removal(add) || position.steps.empty()) return false;
  const Step& step = position.steps.back();
  if (add.source != step.node || !step.children.empty()) return false;
  const Path way = add.path.first(add.path.size() - (add.as_entry ? 1 : 0));
  const auto is_closed = [&](const Definition* node) { return is_list(node) && find_open(position, node) == nullptr; };
  return is_key(add.path.back()) || std::any_of(way.begin(), way.end(), is_closed);
}

// The node at the end of the path, through the open entries.
OutputNode& reach(Position& position, OutputNode& root, Path path, const Element* source) {
  if (path.empty()) return root;
  const Definition& last = *path.back();
  if (OutputNode* entry = is_list(&last) ? find_open(position, &last) : nullptr) return *entry;
  OutputNode& parent = reach(position, root, path.first(path.size() - 1), source);
  return is_list(&last) ? open_entry(position, parent, last, source) : container_in(parent, last, source);
}

OutputNode& reach_parent(Position& position, OutputNode& root, const Add& add, const Element* source) {
  return reach(position, root, add.path.first(add.path.size() - 1), source);
}

// Several native entries may share one place in the IETF model, where they are no entries. The first one has it.
bool claim(const Position& position, OutputNode& parent) {
  std::size_t depth = position.steps.size();
  while (depth != 0 && !position.steps[depth - 1].is_entry) --depth;
  const bool has_own_entry = !position.open.empty() && position.open.back().depth >= depth;
  if (depth == 0 || has_own_entry) return true;
  const tqm_node* entry = position.steps[depth - 1].node;
  if (parent.owner == nullptr) parent.owner = entry;
  return parent.owner == entry;
}

// On its way back the af of an instance holds the name of a VRF, which no type allows.
bool fits(const Definition& leaf, std::string& value) { return leaf.native || leaf.name == "af" || admit(leaf, value); }

// The three kinds of target. A leaf may find no place.

bool place_leaf(Position& position, OutputNode& root, const Add& add, Element* source) {
  const Definition& definition = *add.path.back();
  std::string value = add.value == nullptr ? "" : add.value;
  if (!is_removal(add) && !fits(definition, value)) {
    if (source != nullptr) source->misfit = true;
    return false;
  }
  OutputNode& parent = reach_parent(position, root, add, source);
  if (!definition.native && !claim(position, parent)) return false;
  OutputNode& leaf = append(parent, definition, source);
  leaf.value = std::move(value);
  if (is_removal(add)) {
    leaf.operation = tqm_operation_remove;  // the leaf may exist for one value only, so it needn't be there
  } else if (source != nullptr && is_leaf(source->definition)) {
    leaf.operation = source->operation;
  }
  return true;
}

void place_entry(Position& position, OutputNode& root, const Add& add, const Element* source) {
  const Definition& list = *add.path.back();
  OutputNode* entry = find_open(position, &list, position.steps.size());
  if (entry == nullptr) entry = &open_entry(position, reach_parent(position, root, add, source), list, source);
  if (entry->operation == unstated && !position.steps.empty()) entry->operation = position.steps.back().node->operation;
}

void place_container(Position& position, OutputNode& root, const Add& add, const Element* source) {
  OutputNode& container = reach(position, root, add.path, source);
  if (container.operation == unstated && is_removal(add)) container.operation = add.source->operation;
}

}  // namespace

void enter(Position& position, tqm_node* node, bool is_entry) {
  static const Definition* const default_vrf = resolve(default_vrf_path).back();
  position.steps.push_back({node, is_entry, children_of(*node)});
  Element* element = element_of(node);
  if (element != nullptr && element->definition == default_vrf) open_default_instance(position, *element);
}

void leave(Position& position) {
  position.steps.pop_back();
  while (!position.open.empty() && position.open.back().depth > position.steps.size()) position.open.pop_back();
}

void place(Position& position, OutputNode& root, const Add& add) {
  if (is_removal_of_nothing(position, add)) return;
  Element* source = element_of(subject_of(position, add));
  if (is_leaf(add.path.back())) {
    if (!place_leaf(position, root, add, source)) return;
  } else if (add.as_entry) {
    place_entry(position, root, add, source);
  } else {
    place_container(position, root, add, source);
  }
  if (source != nullptr && (add.as_entry || is_removal(add))) source->carried_out = true;
  mark_translated(source);
}

}  // namespace host
