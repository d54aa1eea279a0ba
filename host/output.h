// The tree that the module adds to, and that is printed in the end.
#pragma once

#include <iosfwd>

#include "document.h"

namespace host {

struct OutputNode {
  const Definition* definition = nullptr;
  std::string value;
  std::uint32_t operation = unstated;
  const Element* source = nullptr;  // what it was translated from
  const tqm_node* owner = nullptr;  // the entry whose leaves stand here, where several would like to
  std::list<OutputNode> children;
};

OutputNode* find(OutputNode& parent, std::string_view name);
OutputNode& append(OutputNode& parent, const Definition& definition, const Element* source);
OutputNode& append(OutputNode& parent, std::string_view name, std::string_view value = {});

// Finds the parent's container or, if it has none yet, makes it.
OutputNode& container_in(OutputNode& parent, const Definition& definition, const Element* source);

// Paths come without keys, so the same node may have been added in several places. Makes one of what is the same,
// leaves only the keys below what is deleted, and puts all in the order of the model.
void settle(OutputNode& node);

// The other model repeats a routing instance's name for each process, and a process's name for each VRF. Refuses a name
// so long that the result would grow with the square of the request.
void check_repetition(const Element& name, std::size_t times);

void print(const OutputNode& top, std::ostream& out);

}  // namespace host

// Below the root stand the tops of the models.
struct tqm_output_tree {
  host::OutputNode root;
  tqm_output_tree() { root.definition = &host::root_definition(); }
};
