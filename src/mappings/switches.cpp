// Booleans of the IETF model that the device says by a leaf's being there.
#include "steps.h"

namespace ospf::mapping {

// The native leaf is empty.
std::uint32_t switch_on(const Call& call) { return send_for_instance(call, switched(call, nullptr)); }

// The same where it has one place, whatever the routing instance.
std::uint32_t switch_on_in_place(const Call& call) {
  return send_leaf(call, &target_of(call), nullptr, switched(call, nullptr));
}

// The native leaf holds "true".
std::uint32_t switch_to_true(const Call& call) { return send_for_instance(call, switched(call, "true")); }

// The way back, whatever the native leaf holds.
std::uint32_t always_true(const Call& call) { return send(call, "true"); }

}  // namespace ospf::mapping
