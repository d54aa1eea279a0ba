// A host for the module: it implements the functions of tqm.h, small but honest. The command and the tests
// share it.
#pragma once

#include <functional>

#include "places.h"
#include "request.h"

namespace host {

// Types of request.
inline constexpr std::uint32_t edit = 1;
inline constexpr std::uint32_t question = 10;

// The mapping context of one call into the module, be it an entry point or a single callback. There is one at a time:
//   host::Context context({&routing, &instance, &protocols, &protocol});
//   tqm_output_tree out;
//   status = host::entry_point("...")(&context, &ospf, &out);
struct Context : tqm_map_ctx {
  // Takes the nodes above the one that the module is given, from the top: the routing instance among them has the type.
  explicit Context(const std::vector<tqm_node*>& above = {}, std::uint32_t request_type = edit);
  Context(const Context&) = delete;
  ~Context();

  Position position;
  std::string error;  // the last line of the error log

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

// Loads the module at the first call.
EntryPoint* entry_point(const char* name);

// Calls an entry point with a node of a document. If that fails, the Error names the element at fault.
void run(const char* entry, Context& context, tqm_node& node, tqm_output_tree& out);

}  // namespace host
