// Which routing instance a request speaks of: a VRF and the default one have their places in the native model.
#include <tlat_ietf_ospf.h>

#include <string_view>

#include "map.h"

namespace ospf {
namespace {

// The index of the place that the routing instance takes, or -1.
int check_instance(tqm_map_ctx* ctx) {
  static std::uint32_t points[] = {~0u, ~0u};
  const Speaker self{ctx, nullptr, Role::map, "vrf_cond_check_callback", points};
  say(self, message::start);
  const std::string_view type = instance_type(ctx);
  const int index = type == vrf_instance ? 0 : type == default_instance ? 1 : -1;
  say(self, message::end);
  return index;
}

}  // namespace

std::string_view instance_type(tqm_map_ctx* ctx) {
  const char* type = nullptr;
  tqm_map_get_node_info(ctx, "/routing/routing-instance", "type", &type);
  return type == nullptr ? std::string_view() : type;
}

const Target* target_for_instance(const Call& call) {
  const int index = check_instance(call.ctx);
  return index < 0 ? nullptr : call.node.targets + index;
}

}  // namespace ospf

EXPORTED std::uint32_t vrf_cond_check_callback(tqm_map_ctx* ctx, std::uint32_t, tlat_rule* rules) {
  const int index = ospf::check_instance(ctx);
  if (index >= 0) rules[index].enabled = 1;
  return ospf::status::ok;
}
