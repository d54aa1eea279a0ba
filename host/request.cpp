#include "request.h"

#include <bitset>
#include <utility>

#include "message.h"

namespace host {
namespace {

constexpr std::size_t most_children = 256;  // of one node of the models

// The node for an element whose children have theirs.
tqm_node make_node(Element& element, std::uint32_t operation) {
  tqm_node node{};
  node.tag = element.name.c_str();
  node.ns = (element.definition != nullptr ? element.definition : element.parent->definition)->ns.data();
  node.reserved2[0] = reinterpret_cast<std::uint64_t>(&element);
  node.operation = operation;
  if (operation != unstated) node.flags |= tqm_operation_set;
  if (!element.value.empty()) {
    const bool identity = has_type(element.definition, LY_TYPE_IDENT);
    node.value = identity ? without_prefix(element.value).data() : element.value.c_str();
    node.flags |= tqm_has_value;
  }
  if (!element.request.empty()) {
    node.children = element.request.data();
    node.child_count = static_cast<std::uint32_t>(element.request.size());
    node.flags |= tqm_children_present;
  }
  return node;
}

// A deleted routing protocol goes in as its ospf, deleted.
void hand_down_delete(Element& protocol) {
  const Definition* definition = child_of(*protocol.definition, "ospf");
  protocol.children.remove_if([&](const Element& child) { return child.definition == definition; });
  Element& ospf = protocol.children.emplace_back();
  ospf.name = definition->name;
  ospf.definition = definition;
  ospf.operation = std::exchange(protocol.operation, unstated);
  ospf.line = protocol.line;
  ospf.parent = &protocol;
}

bool takes_operation(const Element& element) {
  const Definition* definition = element.definition;
  if (definition == nullptr || is_above_ospf(definition)) return false;
  // Of native nodes the module deletes only list entries. It would set the others.
  if (deletes(element.operation)) return !definition->native || is_list(definition);
  // A process is no whole in the IETF model: each of its VRFs has a routing protocol of its own.
  return !is_container(definition) && element.name != "process";
}

void check_operation(const Element& element) {
  if (element.operation <= merge || takes_operation(element)) return;
  throw Error(element, "the operation " + std::string(operation_names[element.operation]) + " isn't possible here");
}

void check_twins(const Element& element) {
  std::bitset<most_children> seen;
  for (const Element& child : element.children) {
    if (child.definition == nullptr || is_list(child.definition)) continue;
    if (seen.test(child.definition->index)) throw Error(child, "stands there twice");
    seen.set(child.definition->index);
  }
}

void check_keys(const Element& element) {
  for (const Definition& key : keys_of(*element.definition)) {
    const Element* leaf = element.keys[key.index];
    if (leaf == nullptr || is_blank(leaf->value)) throw Error(element, "has no " + std::string(key.name));
  }
}

// The values of the native model are the device's business.
void check_value(Element& leaf, std::uint32_t operation) {
  if (leaf.definition->native || deletes(operation)) return;
  if (admit(*leaf.definition, leaf.value)) return;
  throw Error(leaf, "its type, " + std::string(type_name(*leaf.definition)) + ", doesn't allow this value");
}

// The module joins the halves of a BGP number only if both are plain numbers that fit. Else it takes the lower one for
// the whole, which is right for an upper half of 0 alone.
void check_halves(Element& bgp) {
  constexpr std::string_view no_half = "is no half of a BGP number";
  for (Element& half : bgp.children) {
    if (is_key(half.definition) && !admit(*half.definition, half.value)) throw Error(half, no_half);
  }
  const Element &upper = *bgp.keys.front(), &lower = *bgp.keys.back();
  if (upper.value != "0" && std::stoul(lower.value) > UINT16_MAX) throw Error(lower, no_half);
}

// A device may know more than its model here does. The module passes that by, and it is named as not translated.
void check_unknown(const Element& element, bool native) {
  if (!native) throw Error(element, "unknown element");
  check_operation(element);
  for (const Element& child : element.children) check_unknown(child, native);
}

// An operation holds for everything below it but keys. Of a deleted element only the keys are handed in.
tqm_node make_edit(Element& element, std::uint32_t operation) {
  if (element.name == "routing-protocol" && deletes(element.operation)) hand_down_delete(element);
  check_operation(element);
  if (element.operation != unstated || is_key(element.definition)) operation = element.operation;
  if (is_leaf(element.definition)) {
    check_value(element, operation);
    return make_node(element, operation);
  }
  check_twins(element);
  check_keys(element);
  if (element.definition->native && element.name == "bgp") check_halves(element);
  element.request.reserve(element.children.size());
  for (Element& child : element.children) {
    if (deletes(operation) && !is_key(child.definition)) continue;
    if (child.definition != nullptr) {
      element.request.push_back(make_edit(child, operation));
    } else {
      check_unknown(child, element.definition->native);
      if (!child.foreign) element.request.push_back(make_node(child, operation));  // the module goes by the name alone
    }
  }
  return make_node(element, operation);
}

}  // namespace

tqm_node make_edit(Element& top) { return make_edit(top, unstated); }

tqm_node make_question(Element& element) {
  if (element.definition == nullptr) throw Error(element, "unknown element");
  if (element.operation != unstated) throw Error(element, "operational state takes no operation");
  for (Element& child : element.children) element.request.push_back(make_question(child));
  return make_node(element, unstated);
}

tqm_node* find(const tqm_node& parent, std::string_view tag) {
  for (tqm_node& child : children_of(parent)) {
    if (child.tag != nullptr && child.tag == tag) return &child;
  }
  return nullptr;
}

}  // namespace host
