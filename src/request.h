// What a request asks for.
#pragma once

#include "schema.h"

namespace ospf {

// A request that reads. Any other changes something.
inline bool reads(const tqm_map_ctx* ctx) {
  const std::uint32_t type = ctx->request->info->type;
  return type == 0 || type == 10;
}

// The types of a change under which a list key must hold a value.
inline bool needs_key_values(const tqm_map_ctx* ctx) {
  const std::uint32_t type = ctx->request->info->type;
  return type == 1 || type == 8 || type == 15;
}

// The node, if the request deletes it: the host then does the same to what is added from it.
inline tqm_node* if_deleted(tqm_node* data) { return tqm_map_is_request_delete(data) != 0 ? data : nullptr; }

inline void set_operation(tqm_node* data, std::uint32_t operation) {
  data->operation = operation;
  data->flags |= tqm_operation_set;
}

// Tells the client which node is at fault.
inline void report(tqm_map_ctx* ctx, const tqm_node* data) {
  if (data->tag != nullptr) ctx->request->error_tag = tqm_strdup(data->tag, "TQM MAP");
  tqm_oc_error_path(ctx);
}

}  // namespace ospf
