// The routing-instance check for whoever holds whole rule records. The engine wants only the answer.
#include "call.h"

EXPORTED std::uint32_t vrf_cond_check_callback(tqm_map_ctx* ctx, std::uint32_t, tlat_rule* rules) {
  const ospf::Instance instance = ospf::check_instance(ctx);
  if (instance != ospf::no_instance) rules[instance].enabled = 1;
  return tlat_ok;
}
