#include "translation.h"

#include <algorithm>
#include <map>
#include <utility>

#include "host.h"

namespace host {
namespace {

using namespace std::string_view_literals;

constexpr std::uint32_t no_counterpart = 54;  // what the module answers without a line in its error log

constexpr const char* vrf_instance = "vrf-routing-instance";
constexpr const char* default_instance = "default-routing-instance";

// Elements above ospf are the host's business, not the module's.
bool above_ospf(const lysc_node* schema) { return schema != nullptr && schema->module == models().ietf->module; }

// Requests.

// A deleted routing protocol goes in as its ospf, deleted.
void hand_down_delete(Element& protocol) {
  const lysc_node* schema = child_schema(protocol.schema, "ospf");
  protocol.children.remove_if([&](const Element& child) { return child.schema == schema; });
  Element& ospf = protocol.children.emplace_back();
  ospf.name = schema->name;
  ospf.ns = schema->module->ns;
  ospf.operation = std::exchange(protocol.operation, unstated);
  ospf.line = protocol.line;
  ospf.schema = schema;
  ospf.parent = &protocol;
}

bool takes_operation(const Element& element, bool native) {
  if (native) return deletes(element.operation) && is_list(element.schema);  // the module would set what else should go
  if (above_ospf(element.schema)) return false;
  return deletes(element.operation) || is_list(element.schema) || is_leaf(element.schema);
}

// Refuses what the module can't judge or would let pass.
void check(const Element& element, bool native) {
  if (element.schema == nullptr && !native) throw Error(element, "unknown element");
  if (element.operation > merge && !takes_operation(element, native)) {
    throw Error(element, std::string("the operation ") + name_of(element.operation) + " isn't possible here");
  }
  // What switches something on does so by being there: past this point a mistyped "false" would be lost.
  if (!native && has_type(element.schema, LY_TYPE_BOOL) && !deletes(element.operation) && element.value != "true" &&
      element.value != "false") {
    throw Error(element, "is neither true nor false");
  }
  for (const Element& child : element.children) {
    const auto is_twin = [&](const Element& other) { return &other != &child && other.schema == child.schema; };
    if (child.schema != nullptr && !is_list(child.schema) &&
        std::any_of(element.children.begin(), element.children.end(), is_twin)) {
      throw Error(child, "stands there twice");
    }
  }
  for (const lysc_node* key : keys_of(element.schema)) {
    const auto holds = [&](const Element& child) { return child.schema == key && !child.value.empty(); };
    if (std::none_of(element.children.begin(), element.children.end(), holds)) {
      throw Error(element, std::string("has no ") + key->name);
    }
  }
  if (native && element.name == "default-vrf" && !element.children.empty()) {
    throw Error(element, "can't be translated yet");
  }
}

// An operation holds for everything below it but keys. Of a deleted element only the keys are handed in.
tqm_node make_request(Element& element, bool native, std::uint32_t operation = unstated) {
  if (element.name == "routing-protocol" && above_ospf(element.schema) && deletes(element.operation)) {
    hand_down_delete(element);
  }
  check(element, native);
  if (element.operation != unstated || is_key(element.schema)) operation = element.operation;
  for (Element& child : element.children) {
    if (deletes(operation) && !is_key(child.schema)) continue;
    if (child.ns != element.ns && native) continue;  // the module goes by the name alone
    element.request.push_back(make_request(child, native, operation));
  }

  tqm_node node{};
  node.tag = element.name.c_str();
  node.ns = element.ns.c_str();
  node.reserved2[0] = reinterpret_cast<std::uint64_t>(&element);
  node.operation = operation;
  if (operation != unstated) node.flags |= tqm_operation_set;
  if (!element.value.empty()) {
    node.value = element.value.c_str();
    node.flags |= tqm_has_value;
  }
  if (!element.request.empty()) {
    node.children = element.request.data();
    node.child_count = static_cast<std::uint32_t>(element.request.size());
    node.flags |= tqm_children_present;
  }
  return node;
}

void run(const char* entry, Context& call, tqm_node& node, tqm_output_tree& out) {
  const std::uint32_t status = entry_point(entry)(&call, &node, &out);
  if (status == 0) return;
  throw Error(call.place == nullptr ? *element_of(&node) : *call.place,
              status == no_counterpart ? "this, or its value, has no counterpart in the native model" : call.error);
}

// From IETF to native.

// Takes the prefix off an identity, which must be one that has a counterpart.
void take_identity(const tqm_node& parent, std::string_view tag, std::initializer_list<std::string_view> known) {
  tqm_node* node = find(parent, tag);
  if (node == nullptr || node->value == nullptr) throw Error(*element_of(&parent), "has no " + std::string(tag));
  node->value += std::string_view(node->value).find(':') + 1;
  if (std::find(known.begin(), known.end(), node->value) == known.end()) {
    throw Error(*element_of(node), "this value has no counterpart in the native model");
  }
}

// Translates the ospf of a routing protocol into a process. The nodes above it come from the top.
void to_process(const std::vector<tqm_node*>& above, tqm_node& ospf, OutputNode& process, tqm_output_tree& out) {
  const char* routing_instance = find(*above[1], "name")->value;
  // The module takes the name of a VRF from where clients put the address family.
  for (tqm_node& instance : children_of(ospf)) {
    if (instance.tag != "instance"sv) continue;
    take_identity(instance, "af", {"ipv4"});
    find(instance, "af")->value = routing_instance;
    mark_translated(element_of(&instance));
  }
  Context call(above);
  call.open.push_back({&process, 0});
  run("tlat_iq_ietf_ospf_ietfospf_augment_lvla_routing_protocol", call, ospf, out);
  if (OutputNode* vrfs = find(process, "vrfs")) {
    for (OutputNode& vrf : vrfs->children) {
      if (find(*above[1], "type")->value == std::string_view(default_instance)) {
        throw Error(*vrf.source, "has no counterpart outside VRFs");
      }
      if (find(vrf, "vrf-name") == nullptr) append(vrf, "vrf-name", routing_instance);
    }
  }
}

void to_native(Element& routing, tqm_output_tree& out) {
  tqm_node top = make_request(routing, false);
  OutputNode& processes = append(append(out.root, "ospf"), "processes");
  for (tqm_node& instance : children_of(top)) {
    take_identity(instance, "type", {vrf_instance, default_instance});
    for (tqm_node& protocols : children_of(instance)) {
      for (tqm_node& protocol : children_of(protocols)) {
        take_identity(protocol, "type", {"ospfv2"});
        OutputNode& process = append(processes, "process");
        append(process, "process-name", find(protocol, "name")->value);
        mark_translated(element_of(&protocol));
        tqm_node* ospf = find(protocol, "ospf");
        if (ospf != nullptr) to_process({&top, &instance, &protocols, &protocol}, *ospf, process, out);
      }
    }
  }
}

// From native to IETF. The module makes one routing protocol of a process, with an instance for each VRF and perhaps
// one for the process itself. But each belongs in the routing instance of its VRF, or in the default one.

// An entry for the process in the routing instance of a VRF; without a name, in the default one.
OutputNode& append_protocol(OutputNode& routing, const std::string& vrf, OutputNode& process) {
  OutputNode& instance = append(routing, "routing-instance");
  append(instance, "name", vrf.empty() ? "default" : vrf);
  append(instance, "type", vrf.empty() ? default_instance : vrf_instance).source = process.source;
  OutputNode& protocol = append(append(instance, "routing-protocols"), "routing-protocol");
  protocol.operation = process.operation;
  protocol.source = process.source;
  append(protocol, "type", "ospfv2");
  append(protocol, "name", find(process, "name")->value);
  return protocol;
}

void spread_process(OutputNode& routing, OutputNode& process) {
  OutputNode* ospf = find(process, "ospf");
  if (ospf == nullptr || ospf->children.empty()) {
    append_protocol(routing, "", process);
    return;
  }

  // NSR holds for the whole process, so it stands in each of its instances.
  std::list<OutputNode> nsr;
  for (OutputNode& instance : ospf->children) {
    if (const OutputNode* found = find(instance, "nsr")) nsr.push_back(*found);
    instance.children.remove_if([](const OutputNode& child) { return child.schema->name == "nsr"sv; });
  }
  ospf->children.remove_if([](const OutputNode& instance) { return instance.children.empty(); });
  const auto stays = [](const OutputNode& instance) { return !deletes(instance.operation); };
  if (!nsr.empty() && std::none_of(ospf->children.begin(), ospf->children.end(), stays)) append(*ospf, "instance");

  for (auto instance = ospf->children.begin(); instance != ospf->children.end();) {
    std::string vrf;
    for (OutputNode& child : instance->children) {
      if (child.schema->name == "af"sv) vrf = std::exchange(child.value, "ipv4");
    }
    if (vrf.empty()) append(*instance, "af", "ipv4");
    if (stays(*instance)) instance->children.insert(instance->children.end(), nsr.begin(), nsr.end());
    std::list<OutputNode>& home = append(append_protocol(routing, vrf, process), "ospf").children;
    home.splice(home.end(), ospf->children, instance++);
  }
}

void to_ietf(Element& ospf, tqm_output_tree& out) {
  tqm_node top = make_request(ospf, true);
  OutputNode& routing = append(out.root, "routing");
  Context call;
  call.open.push_back({&append(routing, "routing-instance"), 0});
  run("tlat_qi_ietf_ospf_tavikvunqdipv4ospfcfg_lvla_ospf", call, top, out);

  std::list<OutputNode> collected = std::exchange(routing.children, {});
  for (OutputNode& protocols : collected.front().children) {
    for (OutputNode& process : protocols.children) spread_process(routing, process);
  }
}

// The result. Paths come without keys, so the same node may have been added in several places.

// What goes with a deleted node can't be anything that the request wants to be there.
void check_deleted(const OutputNode& node) {
  const Element* deleted = node.source;
  while (deleted != nullptr && !deletes(deleted->operation)) deleted = deleted->parent;
  if (deleted == nullptr && node.source != nullptr) {
    throw Error(*node.source, "belongs to something that the request deletes elsewhere");
  }
  for (const OutputNode& child : node.children) check_deleted(child);
}

std::vector<std::string> key_values(OutputNode& entry) {
  std::vector<std::string> values;
  for (const lysc_node* key : keys_of(entry.schema)) {
    const OutputNode* leaf = find(entry, key->name);
    if (leaf == nullptr || leaf->value.empty()) {
      throw Error(*entry.source, std::string("has no place in the other model: its ") + entry.schema->name +
                                     " would have no " + key->name);
    }
    values.push_back(leaf->value);
  }
  return values;
}

void unite(OutputNode& first, OutputNode& second) {
  const bool same = first.value == second.value && deletes(first.operation) == deletes(second.operation);
  if ((is_leaf(first.schema) || is_list(first.schema)) && !same) {
    throw Error(*second.source, std::string("contradicts another element: both set ") + first.schema->name);
  }
  if (first.operation == unstated) first.operation = second.operation;
  first.children.splice(first.children.end(), second.children);
}

// Leaves only the keys below a deleted node, makes one of what is the same, and puts all in the order of the model.
void settle(OutputNode& node) {
  if (deletes(node.operation)) {
    node.children.remove_if([](const OutputNode& child) {
      if (!is_key(child.schema)) check_deleted(child);
      return !is_key(child.schema);
    });
  }
  std::map<std::pair<const lysc_node*, std::vector<std::string>>, OutputNode*> known;
  for (auto child = node.children.begin(); child != node.children.end();) {
    const auto [place, is_new] = known.insert({{child->schema, key_values(*child)}, &*child});
    if (!is_new) unite(*place->second, *child);
    child = is_new ? std::next(child) : node.children.erase(child);
  }
  node.children.sort([](const OutputNode& a, const OutputNode& b) { return a.schema->priv < b.schema->priv; });
  for (OutputNode& child : node.children) settle(child);
}

// What became of the request.

// An entry can be deleted or replaced as a whole only if it is a whole in the other model.
void check_entries(const Element& element) {
  const bool whole = deletes(element.operation) || element.operation == replace;
  if (whole && is_list(element.schema) && !element.became_entry) {
    throw Error(element, std::string("the operation ") + name_of(element.operation) +
                             " isn't possible: the other model has no such entry");
  }
  if (deletes(element.operation)) return;
  for (const Element& child : element.children) check_entries(child);
}

// Keys go with their entry. And some leaves stand in the native model only because it wants them.
bool needs_no_mention(const Element& element) {
  const std::string& parent = element.parent->name;
  return is_key(element.schema) || (is_leaf(element.schema) && above_ospf(element.schema)) ||
         (element.name == "running" && parent == "area-address") ||
         (element.name == "instance-name" && element.value == parent);
}

void find_losses(const Element& element, std::vector<std::string>& losses) {
  if (!element.translated) {
    losses.push_back(place_of(element) + ": not translated");
  } else if (deletes(element.operation)) {
    if (element.name == "process") losses.push_back(place_of(element) + ": deleted except for its VRFs");
  } else {
    for (const Element& child : element.children) {
      if (!needs_no_mention(child)) find_losses(child, losses);
    }
  }
}

}  // namespace

Translation translate(std::string_view xml) {
  Element document;
  read(xml, document);
  if (document.children.size() != 1) throw Error("there must be one configuration, not several or none");
  Element& top = document.children.front();
  if (top.schema == nullptr) {
    throw Error(top, "neither the IETF routing configuration nor the native OSPF configuration");
  }
  tqm_output_tree out;
  top.schema == models().ietf ? to_native(top, out) : to_ietf(top, out);
  settle(out.root);
  check_entries(top);
  Translation result{print(out.root.children.front()), {}};
  find_losses(top, result.losses);
  return result;
}

}  // namespace host
