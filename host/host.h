// A host for the module: it implements the functions of tqm.h, small but honest. The command and the tests
// share it.
#pragma once

#include <functional>
#include <span>

#include "document.h"

// What the module adds to. Below the root stand the tops of the models.
struct tqm_output_tree {
  host::OutputNode root;
};

namespace host {

// A node that the walk is in.
struct Step {
  tqm_node* node;
  std::uint32_t kind;
  std::uint32_t seen = 0;  // how many of its children the module has looked at
};

// An entry of a list in the output tree that paths without keys go through.
struct OpenEntry {
  OutputNode* entry;
  std::size_t depth;  // of the walk when it was opened: it is open until the walk leaves that node
};

// The mapping context of one call into the module, be it an entry point or a single callback. There is one at a time:
//   host::Context call({&routing, &instance, &protocols, &protocol});
//   tqm_output_tree out;
//   status = host::entry_point("...")(&call, &ospf, &out);
struct Context : tqm_map_ctx {
  // Takes the nodes above the one that the module is given, from the top: the routing instance among them has the type.
  explicit Context(std::vector<tqm_node*> above = {}, std::uint32_t request_type = 1);
  Context(const Context&) = delete;
  ~Context();

  std::vector<Step> walk;
  std::vector<OpenEntry> open;
  const Element* place = nullptr;  // the element that the module looked at last
  std::string error;               // the last line of the error log

  // For tests. The watcher is told of every host call, as in "add /ospf/processes/process/nsr = true". The call with
  // the number fail_at, of those that return a status, fails with the given one.
  std::function<void(const std::string&)> watch;
  std::uint32_t log_level = 0;
  unsigned fail_at = 0;
  std::uint32_t fail_status = 0;

  tqm_request_info info{};
  tqm_request record{};
  std::list<std::string> copies;  // of the texts that the module had copied
};

using EntryPoint = std::uint32_t(tqm_map_ctx*, tqm_node*, tqm_output_tree*);

// Loads the module from beside the executable at the first call.
EntryPoint* entry_point(const char* name);

// Nodes of a request: the element that it was made from, if it was, its children, and the one with a tag.
Element* element_of(const tqm_node* node);
std::span<tqm_node> children_of(const tqm_node& node);
tqm_node* find(const tqm_node& parent, std::string_view tag);

}  // namespace host
