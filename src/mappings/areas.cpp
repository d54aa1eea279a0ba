// Areas.
#include "steps.h"

namespace ospf::mapping {

// An area that is configured runs.
std::uint32_t run_area(const Call& call) {
  const Instance instance = check_instance(call.ctx);
  return send_pair(call, instance, call.data->value, reads(call.ctx) ? call.data->value : nullptr);
}

// The native model knows a stub area as a leaf of its own. It says nothing of the other types, and a request for one of
// them must not leave the area what it was.

std::uint32_t area_type_to_native(const Call& call) {
  std::string_view type = value_of(call);
  type.remove_prefix(type.rfind(':') + 1);
  const Effect effect = type == "stub" ? Effect::set : type == "normal" ? Effect::remove : Effect::refuse;
  return send_for_instance(call, {effect, "true"});
}

std::uint32_t area_type_to_ietf(const Call& call) { return send(call, "stub"); }

}  // namespace ospf::mapping
