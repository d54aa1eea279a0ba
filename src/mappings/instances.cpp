// OSPF instances. A VRF is an entry of a native list, the default instance a container, with no name to add. These
// callbacks stand in no frame: they write their log lines themselves.
#include "steps.h"

namespace ospf::mapping {

std::uint32_t open_instance(const Call& call) {
  say(call, message::start);
  const Instance instance = ask_for_instance(call.ctx);
  if (lacks_arguments(call)) return tlat_invalid_arguments;
  std::uint32_t status = tlat_ok;
  if (instance == vrf_instance) {
    status = add_entry(call, target_of(call), if_deleted(call.data));
  } else if (instance == default_instance && is_deleted(call.data)) {
    status = add(call, at(further_targets_of(*call.node), 0), nullptr, call.data);
  }
  return end(call, status);
}

std::uint32_t name_vrf(const Call& call) {
  say(call, message::start);
  const Instance instance = ask_for_instance(call.ctx);
  if (lacks_arguments(call)) return tlat_invalid_arguments;
  tqm_node* source = reads(call.ctx) ? nullptr : call.data;
  return end(call, instance == vrf_instance ? add(call, target_of(call), call.data->value, source) : tlat_ok);
}

std::uint32_t start_instance(const Call& call) {
  if (!begin(call)) return tlat_invalid_arguments;
  return end(call, send_leaf(call, target_for(call, ask_for_instance(call.ctx)), nullptr, switched(call, nullptr)));
}

}  // namespace ospf::mapping
