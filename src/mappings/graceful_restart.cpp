// Graceful restart.
#include "steps.h"

namespace ospf::mapping {

// Any kind of restart that the device knows comes back as "true".
std::uint32_t restart_to_native(const Call& call) { return send_for_instance(call, switched(call, "all")); }

// Helping is what a router does unless told never to.

std::uint32_t helper_to_native(const Call& call) {
  return send_for_instance(call, {value_of(call) == "false" ? Effect::set : Effect::remove, "never"});
}

std::uint32_t helper_to_ietf(const Call& call) { return send(call, value_of(call) == "never" ? "false" : "true"); }

}  // namespace ospf::mapping
