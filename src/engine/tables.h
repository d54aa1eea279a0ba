// The tables that the generator writes from the models: one row a node, children one after another.
#pragma once

#include <tlat_ietf_ospf.h>

#include <cstdint>
#include <span>

// What the host finds by name. Everything else stays inside the library.
#define EXPORTED extern "C" __attribute__((visibility("default")))

namespace ospf {

using Callback = std::uint32_t(tqm_map_ctx*, tqm_node*, tqm_output_tree*);
using ContainerCallback = std::uint32_t(tqm_map_ctx*, tqm_node*, std::uint32_t child_count, tqm_output_tree*);

enum class Tree : std::uint8_t {
  configuration,  // of the IETF model
  augmentation,   // the maker's, of that configuration
  state,          // of the IETF model
  native,
};

enum class Kind : std::uint8_t {
  leaf,
  container,
  list,
  augment,  // not a node, but what is called with the nodes below an augmented one
  stub,     // a node that an augment accepts whole, without walking it
};

// A place in the other model.
struct Target {
  const char* path;
  const char* ns;
  std::uint8_t flags;
  bool shared;  // other instances use it as well: it stays when a whole instance is deleted
};

struct alignas(64) Node {
  const char* tag = nullptr;
  const char* ns = nullptr;
  union {
    Callback* callback = nullptr;  // of a leaf, a list or a stub
    ContainerCallback* container_callback;
  };
  Callback* augment_hook = nullptr;
  const Node* children = nullptr;   // in the order in which their tags are tested
  const Target* targets = nullptr;  // those of map:to, then those of map:also
  union {
    const char* list_path = nullptr;  // of a list, and of a native key that of its list
    const char* key_expected;         // of a checked key, the log line that misses it
  };
  std::uint8_t child_count = 0;
  std::uint8_t target_count = 0;
  std::uint8_t also_count = 0;
  std::uint8_t key_count = 0;  // of a list whose keys are checked, and of each of them; they are its first children
  Tree tree = Tree::configuration;
  Kind kind = Kind::leaf;
  bool choice_member = false;
  bool guarded = false;  // the callback asks its when-handler first
};
static_assert(sizeof(Node) == 64, "a row is a cache line");

// What only the log wants to know of a node, kept out of the walk's way.
struct Label {
  const char* name;  // the plain name of its callback, of an augment or a stub that of the function itself
  std::uint8_t kind_begin, kind_end;  // where the word for its kind stands in the name: the walker's name lacks it
  std::uint32_t first_point;          // of the trace points of the node's functions
};

extern const Node nodes[];
extern const Label labels[];
extern std::uint32_t* const trace_points;

inline const Label& label_of(const Node& node) { return labels[&node - nodes]; }
inline std::span<const Node> children_of(const Node& node) { return {node.children, node.child_count}; }
inline std::span<const Target> targets_of(const Node& node) { return {node.targets, node.target_count}; }
inline std::span<const Target> further_targets_of(const Node& node) {
  return {node.targets + node.target_count, node.also_count};
}

}  // namespace ospf
