// From native to IETF. The module makes one routing protocol of a process, with an instance for each VRF and one for
// what the process holds outside them. But each instance belongs in the routing instance of its VRF, or in the default
// one.
#include <algorithm>
#include <set>
#include <utility>

#include "host.h"
#include "message.h"
#include "translation.h"

namespace host {
namespace {

constexpr std::string_view default_name = "default";
constexpr std::size_t prefix_room = 99;  // in bytes

// The module writes the name of a VRF where the address family belongs. The default VRF has none.
std::string_view vrf_of(OutputNode& instance) {
  const OutputNode* af = find(instance, "af");
  return af == nullptr ? std::string_view() : af->value;
}

// An entry for the process in the routing instance of a VRF.
OutputNode& append_protocol(OutputNode& routing, const OutputNode& process, std::string_view vrf,
                            const Element* source) {
  OutputNode& routing_instance = append(routing, "routing-instance");
  routing_instance.source = source;
  append(routing_instance, "name", vrf.empty() ? default_name : vrf);
  append(routing_instance, "type", vrf.empty() ? default_instance : vrf_instance);
  OutputNode& protocol = append(append(routing_instance, "routing-protocols"), "routing-protocol");
  protocol.operation = process.operation;
  protocol.source = process.source;
  append(protocol, "type", "ospfv2");
  append(protocol, "name", process.source->keys.front()->value);
  return protocol;
}

// NSR holds for the whole process, so it stands in each of its instances. It needs one of its own only if no other
// stays.
void spread_nsr(std::list<OutputNode>& instances) {
  const auto stays = [](const OutputNode& instance) { return !deletes(instance.operation); };
  const auto home = std::find_if(instances.begin(), instances.end(),
                                 [](OutputNode& instance) { return find(instance, "nsr") != nullptr; });
  if (home == instances.end()) return;
  const OutputNode& nsr = *find(*home, "nsr");
  for (OutputNode& instance : instances) {
    if (&instance != &*home && stays(instance)) instance.children.push_back(nsr);
  }
  if (home->children.size() == 1 && std::count_if(instances.begin(), instances.end(), stays) > 1) instances.erase(home);
}

void spread_process(OutputNode& routing, OutputNode& process) {
  OutputNode* ospf = find(process, "ospf");
  if (ospf == nullptr || ospf->children.empty()) {
    append_protocol(routing, process, "", process.source);
    return;
  }
  spread_nsr(ospf->children);

  // The default instance may be in several parts. They come last, wherever they stood in the process.
  std::vector<OutputNode*> instances;
  for (OutputNode& instance : ospf->children) instances.push_back(&instance);
  const auto parts = std::stable_partition(instances.begin(), instances.end(),
                                           [](OutputNode* instance) { return !vrf_of(*instance).empty(); });
  check_repetition(*process.source->keys.front(), parts - instances.begin());

  for (OutputNode* instance : instances) {
    OutputNode& home = append(append_protocol(routing, process, vrf_of(*instance), instance->source), "ospf");
    OutputNode* af = find(*instance, "af");
    (af == nullptr ? append(*instance, "af") : *af).value = "ipv4";
    home.children.push_back(std::move(*instance));
  }
}

// The module cuts a prefix that it has no room for, and doesn't tell. One that fills the room may have been longer.
void check_prefixes(const OutputNode& node) {
  if (node.value.size() >= prefix_room && node.definition->name == "prefix") {
    throw Error(*node.source->parent, "its address and netmask are too long for a prefix");
  }
  for (const OutputNode& child : node.children) check_prefixes(child);
}

// What holds for a whole process is spread over the instances of one entry, so there can't be a second.
void check_processes(const OutputNode& protocols) {
  std::set<std::string_view> names;
  for (const OutputNode& process : protocols.children) {
    if (!names.insert(process.source->keys.front()->value).second) throw Error(*process.source, "stands there twice");
  }
}

// Two routing instances can't have one name.
void check_default_name(OutputNode& routing) {
  const Element* vrf = nullptr;
  bool has_default = false;
  for (OutputNode& routing_instance : routing.children) {
    if (find(routing_instance, "name")->value != default_name) continue;
    if (find(routing_instance, "type")->value == default_instance) {
      has_default = true;
    } else if (vrf == nullptr) {
      vrf = routing_instance.source;
    }
  }
  if (vrf != nullptr && has_default) {
    throw Error(*vrf, "can't have this name: the routing instance 'default' holds what stands outside the VRFs");
  }
}

}  // namespace

void to_ietf(Element& ospf, tqm_output_tree& out) {
  tqm_node top = make_edit(ospf);
  OutputNode& routing = append(out.root, "routing");
  Context context;
  context.position.open.push_back({&append(routing, "routing-instance"), 0});
  run("tlat_qi_ietf_ospf_tavikvunqdipv4ospfcfg_lvla_ospf", context, top, out);

  std::list<OutputNode> collected = std::exchange(routing.children, {});
  for (OutputNode& protocols : collected.front().children) {
    check_processes(protocols);
    check_prefixes(protocols);
    for (OutputNode& process : protocols.children) spread_process(routing, process);
  }
  check_default_name(routing);
}

}  // namespace host
