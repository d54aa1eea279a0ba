// Callbacks written by hand. One is defined under its plain name and so takes the place of the generated callback,
// whose row in the schema it keeps: the targets stand in the model, only what becomes of the value stands here.
#pragma once

#include <rows.h>

#include "map.h"

namespace ospf {

inline std::string_view value_of(const Call& call) { return call.data->value == nullptr ? "" : call.data->value; }

// What most callbacks do around their mapping.
inline std::uint32_t map_by(const Call& call, std::uint32_t (&mapping)(const Call&)) {
  say(call.self, message::start);
  if (lacks_arguments(call)) return refuse_arguments(call.self);
  const std::uint32_t status = mapping(call);
  say(call.self, message::end);
  return status;
}

}  // namespace ospf

// Opens the definition of the callback `name`, whose body gets the `call`.
#define CALLBACK_BY_HAND(name) DEFINE_CALLBACK_BY_HAND(name)
#define DEFINE_CALLBACK_BY_HAND(name)                                                   \
  static std::uint32_t name##_body(const ospf::Call& call);                             \
  EXPORTED std::uint32_t name(tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out) { \
    static std::uint32_t points[] = {~0u, ~0u, ~0u};                                    \
    const ospf::Speaker self{ctx, nullptr, ospf::Role::map, __func__, points};          \
    return name##_body({ospf::nodes[ospf::row::name], ctx, data, out, self});           \
  }                                                                                     \
  static std::uint32_t name##_body(const ospf::Call& call)
