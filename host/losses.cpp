#include "losses.h"

#include <ostream>

#include "message.h"

namespace host {
namespace {

// Keys go with their entry. And some leaves stand in the native model only because it wants them.
bool needs_no_mention(const Element& element) {
  if (!is_leaf(element.definition) || element.misfit) return false;
  const std::string& parent = element.parent->name;
  return is_key(element.definition) || is_above_ospf(element.definition) ||
         (element.name == "running" && parent == "area-address") ||
         (element.name == "instance-name" && element.value == parent);
}

// If all that the element holds is one value of the wrong type, that is the better thing to name.
std::string message_on_loss(const Element& element) {
  const Element* inside = &element;
  while (inside->children.size() == 1) inside = &inside->children.front();
  if (inside->misfit) return message_on(*inside, "not translated: the IETF model doesn't allow this value");
  return message_on(element, "not translated");
}

}  // namespace

void check_operations(const Element& element) {
  const bool entry = is_list(element.definition);
  if ((deletes(element.operation) || (entry && element.operation > merge)) && !element.carried_out) {
    throw Error(element, "the operation " + std::string(operation_names[element.operation]) +
                             " isn't possible: the other model has no such " + (entry ? "entry" : "node"));
  }
  if (deletes(element.operation)) return;
  for (const Element& child : element.children) check_operations(child);
}

void name_losses(const Element& element, std::ostream& notes) {
  if (!element.translated) {
    notes << message_on_loss(element) << '\n';
  } else if (deletes(element.operation)) {
    if (element.name == "process") notes << message_on(element, "deleted except for its VRFs") << '\n';
  } else {
    for (const Element& child : element.children) {
      if (!needs_no_mention(child)) name_losses(child, notes);
    }
  }
}

}  // namespace host
