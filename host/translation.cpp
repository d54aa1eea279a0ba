#include "translation.h"

#include <ostream>

#include "host.h"
#include "losses.h"
#include "message.h"

namespace host {
namespace {

// Finds the first ospf below the node, and keeps the nodes on the way to it.
tqm_node* find_ospf(tqm_node& node, std::vector<tqm_node*>& above) {
  if (!is_above_ospf(element_of(&node)->definition)) return element_of(&node)->name == "ospf" ? &node : nullptr;
  above.push_back(&node);
  for (tqm_node& child : children_of(node)) {
    if (tqm_node* ospf = find_ospf(child, above)) return ospf;
  }
  above.pop_back();
  return nullptr;
}

// The module translates no operational state. All that a question gets is the reason why there is no answer.
[[noreturn]] void ask(Element& routing_state, tqm_output_tree& out) {
  tqm_node top = make_question(routing_state);
  std::vector<tqm_node*> above;
  tqm_node* ospf = find_ospf(top, above);
  if (ospf == nullptr) throw Error(routing_state, "has no ospf");
  Context context(above, question);
  run("tlat_iq_ietf_ospf_ietfospf_augment_lvlb_routing_protocol", context, *ospf, out);
  throw Error(*element_of(ospf), "no operational state is available");
}

}  // namespace

void translate(std::string_view xml, std::ostream& result, std::ostream& notes) {
  Element document;
  read_document(xml, document);
  if (document.children.size() != 1) throw Error("there must be one configuration, not several or none");
  Element& top = document.children.front();

  tqm_output_tree out;
  if (top.name == "routing-state") ask(top, out);
  top.definition->native ? to_ietf(top, out) : to_native(top, out);
  settle(out.root);
  check_operations(top);

  name_losses(top, notes);
  notes.flush();
  print(out.root.children.front(), result);
}

}  // namespace host
