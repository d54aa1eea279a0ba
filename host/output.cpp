/*
 * Builds the output tree and, once it is complete, puts it in order. append and container_in add
 * nodes as they come, so the same one may stand there several times. settle then works from the
 * top down: it prunes what goes with a delete, sorts the children, unites those that are the same,
 * and only then descends, so that children gathered from several duplicates are settled together.
 * Contradictions end in an Error about the element they came from.
 */
#include "output.h"

#include <algorithm>
#include <map>

#include "message.h"

namespace host {
namespace {

constexpr std::size_t longest_repeated_name = 1024;

// What goes with a deleted node can't be anything that the request wants to be there.
void check_deleted(const OutputNode& node) {
  // The node may stand elsewhere than its source did, so the request is asked and not the output
  // tree: the source or one of its ancestors must be deleted.
  const Element* deleted = node.source;
  while (deleted != nullptr && !deletes(deleted->operation)) deleted = deleted->parent;
  if (deleted == nullptr && node.source != nullptr) {
    throw Error(*node.source, "belongs to something that the request deletes elsewhere");
  }
  for (const OutputNode& child : node.children) check_deleted(child);
}

void keep_only_keys(OutputNode& deleted) {
  deleted.children.remove_if([](const OutputNode& child) {
    if (!is_key(child.definition)) check_deleted(child);
    return !is_key(child.definition);
  });
}

// The keys of a list entry as one text.
std::string keys_as_text(OutputNode& entry) {
  std::string text;
  for (const Definition& key : keys_of(*entry.definition)) {
    const OutputNode* leaf = find(entry, key.name);
    // The entry isn't settled yet and may hold a key twice. The first counts here; unite compares
    // the rest when the entry's turn comes.
    if (leaf != nullptr && deletes(leaf->operation)) {
      throw Error(*leaf->source, "can't be deleted by itself: it is a key in the other model");
    }
    if (leaf == nullptr || is_blank(leaf->value)) {
      throw Error(*entry.source, "has no place in the other model: its " + std::string(entry.definition->name) +
                                     " would have no " + std::string(key.name));
    }
    // The zero byte keeps the keys apart: "ab", "c" and "a", "bc" would otherwise give the same
    // text.
    text.append(leaf->value).push_back('\0');
  }
  return text;
}

void unite(OutputNode& first, OutputNode& second) {
  // Of the operations, only deleting or not has to agree. Between others, such as merge and
  // create, the first that is stated stays.
  const bool same = first.value == second.value && deletes(first.operation) == deletes(second.operation);
  if (!same && !is_container(first.definition)) {
    throw Error(*second.source, "contradicts another element: both set " + std::string(first.definition->name));
  }
  if (first.operation == unstated) first.operation = second.operation;
  first.children.splice(first.children.end(), second.children);
}

// The siblings are in the model's order: nodes of one definition stand together.
void unite_equals(std::list<OutputNode>& siblings) {
  OutputNode* first = nullptr;                 // of those with the present definition
  std::map<std::string, OutputNode*> entries;  // and of those with the same keys
  for (auto node = siblings.begin(); node != siblings.end();) {
    if (first == nullptr || first->definition != node->definition) {
      first = &*node;
      entries.clear();
    }
    // try_emplace returns the earlier entry if the keys are known already. Containers and leaves
    // have no keys, so the first of their definition is their equal.
    OutputNode* equal =
        is_list(node->definition) ? entries.try_emplace(keys_as_text(*node), &*node).first->second : first;
    if (equal == &*node) {
      ++node;
    } else {
      unite(*equal, *node);
      node = siblings.erase(node);
    }
  }
}

}  // namespace

OutputNode* find(OutputNode& parent, std::string_view name) {
  for (OutputNode& child : parent.children) {
    if (child.definition->name == name) return &child;
  }
  return nullptr;
}

OutputNode& append(OutputNode& parent, const Definition& definition, const Element* source) {
  OutputNode& node = parent.children.emplace_back();
  node.definition = &definition;
  node.source = source;
  return node;
}

OutputNode& append(OutputNode& parent, std::string_view name, std::string_view value) {
  OutputNode& node = append(parent, *child_of(*parent.definition, name), parent.source);
  node.value = value;
  return node;
}

// Containers are kept in front, so the search never passes the entries and leaves, which may be many.
OutputNode& container_in(OutputNode& parent, const Definition& definition, const Element* source) {
  auto place = parent.children.begin();
  for (; place != parent.children.end() && is_container(place->definition); ++place) {
    if (place->definition == &definition) return *place;
  }
  OutputNode& container = append(parent, definition, source);
  parent.children.splice(place, parent.children, std::prev(parent.children.end()));
  return container;
}

void settle(OutputNode& node) {
  if (node.children.empty()) return;
  if (deletes(node.operation)) keep_only_keys(node);
  // The sort is stable, so of equal nodes the one that stood first is the one that stays.
  node.children.sort(
      [](const OutputNode& a, const OutputNode& b) { return a.definition->index < b.definition->index; });
  unite_equals(node.children);
  for (OutputNode& child : node.children) settle(child);
}

void check_repetition(const Element& name, std::size_t times) {
  // A name of 1024 bytes may still be repeated, and a longer one may stand once.
  if (times <= 1 || name.value.size() <= longest_repeated_name) return;
  throw Error(name, "is longer than " + std::to_string(longest_repeated_name) + " bytes and would have to be repeated");
}

}  // namespace host
