// What a request does with a node. NETCONF has names for it; the module knows the numbers of delete and remove.
#pragma once

#include <tqm.h>

#include <string_view>

namespace host {

inline constexpr std::uint32_t unstated = 0;
inline constexpr std::uint32_t merge = 1;  // those above it are more than a plain edit
inline constexpr std::string_view operation_names[] = {"", "merge", "create", "delete", "remove", "replace"};
static_assert(operation_names[tqm_operation_delete] == "delete" && operation_names[tqm_operation_remove] == "remove");

inline constexpr std::string_view netconf_ns = "urn:ietf:params:xml:ns:netconf:base:1.0";

inline bool deletes(std::uint32_t operation) {
  return operation == tqm_operation_delete || operation == tqm_operation_remove;
}

}  // namespace host
