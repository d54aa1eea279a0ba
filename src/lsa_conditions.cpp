// The when-handlers of the LSA bodies in the operational state, one for each kind of body in each of the three LSA
// databases. The letters number the bodies of one name: both OSPF versions have a router and a network LSA.
#include "map.h"

using namespace ospf;

#define WHEN_HANDLER(letter, body)                                                                     \
  EXPORTED std::uint32_t tlat_iq_ietf_ospf_ietfospf_cont_lvl##letter##_ospf_body_##body##_handle_when( \
      tqm_map_ctx* ctx, tqm_node* data) {                                                              \
    static std::uint32_t points[] = {~0u, ~0u, ~0u};                                                   \
    return handle_when(Speaker{ctx, nullptr, Role::when, __func__, points}, data);                     \
  }

#define DATABASE(letter, letter_v2, letter_v3) \
  WHEN_HANDLER(letter_v2, router)              \
  WHEN_HANDLER(letter_v2, network)             \
  WHEN_HANDLER(letter, summary)                \
  WHEN_HANDLER(letter, external)               \
  WHEN_HANDLER(letter, opaque)                 \
  WHEN_HANDLER(letter_v3, router)              \
  WHEN_HANDLER(letter_v3, network)             \
  WHEN_HANDLER(letter, interareaprefix)        \
  WHEN_HANDLER(letter, interarearouter)        \
  WHEN_HANDLER(letter, asexternal)             \
  WHEN_HANDLER(letter, nssa)                   \
  WHEN_HANDLER(letter, link)                   \
  WHEN_HANDLER(letter, intraareaprefix)

DATABASE(a, a, b)  // of a link
DATABASE(b, c, d)  // of an area
DATABASE(c, e, f)  // of the whole AS
