// What a request asks for.
#pragma once

#include <tqm.h>

#include <cstring>

namespace ospf {

// The request that reads operational state too.
inline bool reads_state(const tqm_map_ctx* ctx) { return ctx->request->info->type == 10; }

// A request that reads. Any other changes something.
inline bool reads(const tqm_map_ctx* ctx) { return ctx->request->info->type == 0 || reads_state(ctx); }

// The types of a change under which a list key must hold a value.
inline bool needs_key_values(const tqm_map_ctx* ctx) {
  const std::uint32_t type = ctx->request->info->type;
  return type == 1 || type == 8 || type == 15;
}

inline bool is_deleted(tqm_node* data) { return tqm_map_is_request_delete(data) != 0; }

// The node, if the request deletes it: the host then does the same to what is added from it.
inline tqm_node* if_deleted(tqm_node* data) { return is_deleted(data) ? data : nullptr; }

inline void set_operation(tqm_node* data, std::uint32_t operation) {
  data->operation = operation;
  data->flags |= tqm_operation_set;
}

// Whether the host's text, which may be missing, is the given one. The host isn't asked.
inline bool is(const char* text, const char* given) { return text != nullptr && std::strcmp(text, given) == 0; }

// Whether the node is one of those of the routing model that hold "ospf".
inline bool is_above_ospf(const tqm_node* data) {
  return is(data->tag, "routing") || is(data->tag, "routing-instance") || is(data->tag, "routing-protocols") ||
         is(data->tag, "routing-protocol");
}

}  // namespace ospf
