// The YANG models, as far as the host asks them: which nodes there are, and which values they take.
#pragma once

#include <libyang/libyang.h>

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace host {

// A container, list or leaf of a model. Choices and cases aren't nodes of the data, so they have none.
struct Definition {
  std::string_view name;
  std::string_view ns;
  const lysc_node* compiled = nullptr;
  bool native = false;        // of the device's model, not the IETF's
  std::size_t index = 0;      // among its siblings
  std::size_t key_count = 0;  // the keys are the first children
  std::vector<Definition> children;
};

// Its children are the tops of the models, which are read when this is first called.
const Definition& root_definition();

// The child with that name, whichever module defines it, or none.
const Definition* child_of(const Definition& parent, std::string_view name);

// The nodes on a path without prefixes and keys, from the top. None if the models don't know the path.
using Path = std::span<const Definition* const>;
Path resolve(std::string_view path);

// The paths that the host has rules for.
inline constexpr std::string_view ietf_instance_path =
    "/routing/routing-instance/routing-protocols/routing-protocol/ospf/instance";
inline constexpr std::string_view default_vrf_path = "/ospf/processes/process/default-vrf";

inline bool is_of_kind(const Definition* node, unsigned kinds) {
  return node != nullptr && (node->compiled->nodetype & kinds) != 0;
}
inline bool is_container(const Definition* node) { return is_of_kind(node, LYS_CONTAINER); }
inline bool is_list(const Definition* node) { return is_of_kind(node, LYS_LIST); }
inline bool is_leaf(const Definition* node) { return is_of_kind(node, LYS_LEAF | LYS_LEAFLIST); }
inline bool is_key(const Definition* node) { return is_leaf(node) && (node->compiled->flags & LYS_KEY) != 0; }
inline std::span<const Definition> keys_of(const Definition& list) { return {list.children.data(), list.key_count}; }

// The nodes of the routing model, which stand above ospf, are the host's business and not the module's.
bool is_above_ospf(const Definition* node);

bool has_type(const Definition* node, LY_DATA_TYPE type);
std::string_view type_name(const Definition& leaf);

// Identities go by their name, whatever the prefix.
inline std::string_view without_prefix(std::string_view identity) { return identity.substr(identity.find(':') + 1); }
const lysc_ident* identity_of(const Definition& leaf, std::string_view value);

// Whether the leaf's type allows the value. If so, a number gets its canonical spelling: "+07" becomes "7".
bool admit(const Definition& leaf, std::string& value);

// The module and the models lie beside the executable.
std::string beside_executable(std::string_view name);

}  // namespace host
