// From IETF to native. The module translates one ospf at a time, into a process that the host supplies.
#include <algorithm>

#include "host.h"
#include "message.h"
#include "translation.h"

namespace host {
namespace {

// The identity in a leaf of the parent, which must be one of those that have a counterpart.
std::string_view known_identity(const tqm_node& parent, std::string_view tag,
                                std::initializer_list<std::string_view> known) {
  const tqm_node* leaf = find(parent, tag);
  if (leaf == nullptr) throw Error(*element_of(&parent), "has no " + std::string(tag));
  if (std::find(known.begin(), known.end(), leaf->value) == known.end()) {
    throw Error(*element_of(leaf), "this value has no counterpart in the native model");
  }
  return leaf->value;
}

struct RoutingInstance {
  const Element& name;
  bool is_vrf;
  std::size_t mentions = 0;  // of its name, in the native model
};

const char* mention(RoutingInstance& routing_instance) {
  if (routing_instance.is_vrf) check_repetition(routing_instance.name, ++routing_instance.mentions);
  return routing_instance.name.value.c_str();
}

// The module takes the name of a VRF from where clients put the address family.
void hand_in_vrf_name(tqm_node& ospf, RoutingInstance& routing_instance) {
  for (tqm_node& instance : children_of(ospf)) {
    if (element_of(&instance)->name != "instance") continue;
    known_identity(instance, "af", {"ipv4"});
    find(instance, "af")->value = mention(routing_instance);
    mark_translated(element_of(&instance));
  }
}

// A VRF that the module left without a name is that of the routing instance.
void name_vrfs(OutputNode& process, RoutingInstance& routing_instance) {
  OutputNode* vrfs = find(process, "vrfs");
  if (vrfs == nullptr) return;
  for (OutputNode& vrf : vrfs->children) {
    if (!routing_instance.is_vrf) throw Error(*vrf.source, "has no counterpart outside VRFs");
    if (find(vrf, "vrf-name") == nullptr) append(vrf, "vrf-name", mention(routing_instance));
  }
}

// The way leads from the top to the routing protocol.
void translate_protocol(const std::vector<tqm_node*>& way, RoutingInstance& routing_instance, OutputNode& processes,
                        tqm_output_tree& out) {
  const tqm_node& protocol = *way.back();
  known_identity(protocol, "type", {"ospfv2"});
  OutputNode& process = append(processes, "process");
  append(process, "process-name", find(protocol, "name")->value);
  mark_translated(element_of(&protocol));

  tqm_node* ospf = find(protocol, "ospf");
  if (ospf == nullptr) return;
  hand_in_vrf_name(*ospf, routing_instance);
  Context context(way);
  context.position.open.push_back({&process, 0});
  run("tlat_iq_ietf_ospf_ietfospf_augment_lvla_routing_protocol", context, *ospf, out);
  name_vrfs(process, routing_instance);
}

}  // namespace

void to_native(Element& routing, tqm_output_tree& out) {
  tqm_node top = make_edit(routing);
  OutputNode& processes = append(append(out.root, "ospf"), "processes");
  for (tqm_node& instance : children_of(top)) {
    const std::string_view type = known_identity(instance, "type", {vrf_instance, default_instance});
    RoutingInstance routing_instance{*element_of(find(instance, "name")), type == vrf_instance};
    for (tqm_node& protocols : children_of(instance)) {
      for (tqm_node& protocol : children_of(protocols)) {
        translate_protocol({&top, &instance, &protocols, &protocol}, routing_instance, processes, out);
      }
    }
  }
}

}  // namespace host
