// The doors from the IETF model into the maker's augmentation of it, and what else stands beside the generated walkers.
#include "map.h"

using namespace ospf;

namespace {

constexpr char augmentation[] = "urn:ietf:params:xml:ns:yang:tavik-ospf";

// Hands a node of the augmentation to its entry, and lets a node of any other namespace pass. Reading goes on whatever
// the entry answers.
std::uint32_t hand_over(const Speaker& self, Callback& entry, tqm_node* data, tqm_output_tree* out) {
  say(self, message::start);
  if (data == nullptr || out == nullptr) return refuse_arguments(self);
  std::uint32_t status = status::ok;
  if (tqm_map_do_these_match(augmentation, data->ns) != 0) {
    status = entry(self.ctx, data, out);
    if (reads(self.ctx)) status = status::ok;
  }
  say(self, message::end);
  return status;
}

}  // namespace

#define HAND_OVER(node, target)                                                                                    \
  EXPORTED Callback tlat_iq_ietf_ospf_tavikospf_augment_lvla_##target;                                             \
  EXPORTED std::uint32_t tlat_iq_ietf_ospf_ietfospf_lvla_##node##_parse_augments(tqm_map_ctx* ctx, tqm_node* data, \
                                                                                 tqm_output_tree* out) {           \
    static std::uint32_t points[] = {~0u, ~0u, ~0u};                                                               \
    const Speaker self{ctx, nullptr, Role::hook, __func__, points};                                                \
    return hand_over(self, tlat_iq_ietf_ospf_tavikospf_augment_lvla_##target, data, out);                          \
  }

HAND_OVER(ospf_instance, instance)
HAND_OVER(ospf_instance_admindistance, admin_distance)
HAND_OVER(ospf_instance_spfcontrol, spf_control)
HAND_OVER(ospf_instance_databasecontrol, database_control)
HAND_OVER(ospf_instance_stubrouter, stub_router)
HAND_OVER(ospf_interfaces_interface, interface)

// Topologies that the host hands over on their own are accepted whole: the native model has none.
#define ACCEPT(name)                                                           \
  EXPORTED std::uint32_t name(tqm_map_ctx* ctx, tqm_node*, tqm_output_tree*) { \
    static std::uint32_t points[] = {~0u, ~0u};                                \
    const Speaker self{ctx, nullptr, Role::walk, __func__, points};            \
    say(self, message::start);                                                 \
    say(self, message::end);                                                   \
    return status::ok;                                                         \
  }

ACCEPT(tlat_iq_ietf_ospf_ietfospf_lvla_topologies)
ACCEPT(tlat_iq_ietf_ospf_ietfospf_lvlb_topologies)
