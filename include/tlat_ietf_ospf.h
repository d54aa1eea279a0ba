// What the module offers by name to the host that loads it. Beside these functions it exports every mapping
// callback and augment hook; a host needs none of them.
#pragma once

#include <tqm.h>

extern "C" {

// What the functions return. Any other status is the host's own, from a call that failed there.
enum : std::uint32_t {
  tlat_ok = 0,
  tlat_no_when_input = 1,                     // a when-handler got no node
  tlat_unsupported_leaf = 54,                 // a leaf, or its value, has no counterpart
  tlat_subtree_unavailable = 0xaaf29e00,      // a node has no tag, or a count of children but none
  tlat_invalid_arguments = 0xaaf2a000,        // no node or no output tree
  tlat_unsupported_tag = 0xaaf2ec00,          // a change names a node that its place doesn't know
  tlat_list_key_missing = 0xaaf2ee00,         // a key is out of place or has no value
  tlat_key_delete_refused = 0xaaf2f000,       // a key is deleted, rather than its entry
  tlat_augmenting_node_refused = 0xaaf2f600,  // a node of an unknown namespace is added
};

// IETF configuration becomes native configuration: called with the node below the augmented one that the name ends in.
// The first function takes "ospf". A deleted node above that, handed in without children, counts as a deleted "ospf",
// whichever protocol it was. The other two serve "topologies" alone, and translate nothing. Sham links always go to a
// VRF's place, so a host must refuse them in the default routing instance.
std::uint32_t tlat_iq_ietf_ospf_ietfospf_augment_lvla_routing_protocol(tqm_map_ctx*, tqm_node*, tqm_output_tree*);
std::uint32_t tlat_iq_ietf_ospf_ietfospf_augment_lvla_instance(tqm_map_ctx*, tqm_node*, tqm_output_tree*);
std::uint32_t tlat_iq_ietf_ospf_ietfospf_augment_lvla_interface(tqm_map_ctx*, tqm_node*, tqm_output_tree*);

// The same for IETF operational state, which is tested but not translated: the first leaf is unsupported. Below
// "ospf" that answer comes only under request type 10; under type 0 it is 0, and a change has an unsupported tag.
std::uint32_t tlat_iq_ietf_ospf_ietfospf_augment_lvlb_routing_protocol(tqm_map_ctx*, tqm_node*, tqm_output_tree*);
std::uint32_t tlat_iq_ietf_ospf_ietfospf_augment_lvlb_instance(tqm_map_ctx*, tqm_node*, tqm_output_tree*);
std::uint32_t tlat_iq_ietf_ospf_ietfospf_augment_lvlb_interface(tqm_map_ctx*, tqm_node*, tqm_output_tree*);
std::uint32_t tlat_iq_ietf_ospf_ietfospf_augment_lvla_route(tqm_map_ctx*, tqm_node*, tqm_output_tree*);

// Native configuration becomes IETF configuration: called with the top of the native model. The second function takes
// the notification settings, which have no counterpart.
// Of native nodes the module deletes only the list entries whose counterpart is an entry too. Any other it sets,
// whatever its operation, so a host must refuse those deletions. A prefix that it joins is cut at 99 bytes, and of a
// BGP number whose halves aren't plain numbers below 65536 it sends the lower one alone.
std::uint32_t tlat_qi_ietf_ospf_tavikvunqdipv4ospfcfg_lvla_ospf(tqm_map_ctx*, tqm_node*, tqm_output_tree*);
std::uint32_t tlat_qi_ietf_ospf_tavikvunqdipv4ospfcfg_augment_lvla_notification(tqm_map_ctx*, tqm_node*,
                                                                                tqm_output_tree*);

// A place in the native model, as the check below wants it. Rule 0 is the one for a VRF, rule 1 the one for the
// default routing instance.
struct tlat_rule {
  char path[250];
  char ns[102];
  const char* (*value)(const tqm_node*);
  std::uint32_t enabled;
  std::uint32_t flags;
  char note[256];
};
static_assert(offsetof(tlat_rule, value) == 352 && sizeof(tlat_rule) == 624);

// Enables the rule for the routing instance that is being walked, or none. Always returns 0.
std::uint32_t vrf_cond_check_callback(tqm_map_ctx*, std::uint32_t count, tlat_rule* rules);
}
