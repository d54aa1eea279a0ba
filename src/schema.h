// The schema as the generator writes it down from the models: one row a node, children one after another.
#pragma once

#include <tqm.h>

#include <cstdint>

// What the host finds by name. Everything else stays inside the library.
#define EXPORTED extern "C" __attribute__((visibility("default")))

namespace ospf {

namespace status {
inline constexpr std::uint32_t ok = 0;
inline constexpr std::uint32_t no_input = 1;
inline constexpr std::uint32_t unsupported_leaf = 54;
inline constexpr std::uint32_t no_subtree = 0xaaf29e00;
inline constexpr std::uint32_t invalid_arguments = 0xaaf2a000;
inline constexpr std::uint32_t unsupported_tag = 0xaaf2ec00;
inline constexpr std::uint32_t key_missing = 0xaaf2ee00;
inline constexpr std::uint32_t key_deleted = 0xaaf2f000;
inline constexpr std::uint32_t augment_refused = 0xaaf2f600;
}  // namespace status

using Callback = std::uint32_t(tqm_map_ctx*, tqm_node*, tqm_output_tree*);
using ContainerCallback = std::uint32_t(tqm_map_ctx*, tqm_node*, std::uint32_t child_count, tqm_output_tree*);

// A module whose trees are walked.
struct Module {
  const char* ns;
  const char* direction;  // "iq" from IETF to native, "qi" the other way
  const char* token;      // its name in function names
  bool native;
};

// A place in the other model.
struct Target {
  const char* path;
  const char* ns;
  std::uint8_t flags;
  bool shared;  // other instances use it as well: it stays when a whole instance is deleted
};

enum class Kind : std::uint8_t {
  leaf,
  container,
  list,
  entry,    // not a node, but what the host calls with the nodes below an augmented one
  by_hand,  // a node whose walker is written by hand
};

struct Node {
  const char* tag = nullptr;
  const char* words = nullptr;  // what the node is called in function names
  union {
    Callback* callback = nullptr;  // of a leaf, a list or a walker by hand
    ContainerCallback* container_callback;
  };
  Callback* augment_hook = nullptr;
  const Target* targets = nullptr;
  union {
    const char* list_path = nullptr;  // of a list, and of a native key that of its list
    const char* key_expected;         // of an IETF key, the log line that misses it
  };
  std::uint32_t trace_points = 0;  // where those of the node's functions begin
  std::uint16_t first_child = 0;
  std::uint8_t child_count = 0;
  std::uint8_t target_count = 0;
  std::uint8_t key_count = 0;  // of a list, whose keys come first in the IETF models, and of each of its keys
  std::uint8_t module = 0;
  Kind kind = Kind::leaf;
  char letter = 'a';  // tells nodes with the same words apart
  bool choice_member : 1 = false;
  bool key : 1 = false;
  bool inverted : 1 = false;    // the counterpart means the opposite
  bool accepted : 1 = false;    // a leaf without counterpart that a request may hold
  bool gives_true : 1 = false;  // an empty leaf whose counterpart is a boolean
  bool guarded : 1 = false;     // the callback asks its when-handler first
};
static_assert(sizeof(Node) == 64, "a row is a cache line");

extern const Module modules[];
extern const Node nodes[];
extern std::uint32_t* const trace_points;

}  // namespace ospf
