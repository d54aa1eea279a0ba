/*
 * Loads the module, calls its entry points and implements the functions that it calls back. During
 * a call, pushes and pops move the position of the running Context, adds are placed in the output
 * tree, and comparisons and copies show the position which text is being looked at. The error log
 * leaves its last line in the Context. When an entry point fails, run joins that line and the node
 * last looked at into one Error.
 */
#include "host.h"

#include <dlfcn.h>
#include <tlat_ietf_ospf.h>

#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <sstream>

#include "message.h"

namespace host {
namespace {

constexpr std::uint32_t unknown_path = 1;  // the status of an add that the models have no place for

// The host functions use this instead of the context they are handed, which some of them don't get
// at all, so a Context must exist during each call.
Context* running = nullptr;

const char* shown(const char* text) { return text == nullptr ? "none" : text; }
const char* shown(const tqm_node* node) { return node == nullptr ? "none" : shown(node->tag); }

template <class... Parts>
[[gnu::cold]] void tell_watcher(Parts... parts) {
  std::ostringstream line;
  (line << ... << parts);
  running->watch(line.str());
}

// Tells of a host call, if a test watches.
template <class... Parts>
void tell(const Parts&... parts) {
  if (running->watch) tell_watcher(parts...);
}

std::string write_out(const char* format, std::va_list arguments) {
  char line[1024];
  std::vsnprintf(line, sizeof line, format, arguments);
  return line;
}

// What is particular about an add. The namespace is, where it isn't that of the node.
std::string describe(const char* path, std::string_view ns, const char* value, const tqm_node* source,
                     std::uint32_t flags) {
  std::string text = path;
  if (value != nullptr) text.append(" = ").append(value);
  if (source != nullptr) text.append(" from ").append(shown(source));
  if (source != nullptr && deletes(source->operation)) text.append(" ").append(operation_names[source->operation]);
  if (flags != 0) text.append(" flags ").append(std::to_string(flags));
  const Path steps = resolve(path);
  if (steps.empty() || steps.back()->ns != ns) text.append(" in ").append(ns);
  return text;
}

// Whether this is the call that a test wants to fail.
bool fails() { return running->fail_at != 0 && --running->fail_at == 0; }

// The module logs why it fails, except when it meets a leaf that it doesn't support.
std::string reason_for(std::uint32_t status, const Context& context) {
  if (status == tlat_unsupported_leaf) {
    return context.info.type == question ? "operational state isn't supported"
                                         : "this, or its value, has no counterpart in the native model";
  }
  return context.error.empty() ? "the module answers with status " + std::to_string(status) : context.error;
}

}  // namespace

Context::Context(const std::vector<tqm_node*>& above, std::uint32_t request_type) : tqm_map_ctx{} {
  // Only the addresses matter: the module gets three distinct handles, and the logging function
  // knows the error log by its own.
  static char error_log, trace_log, trace_buffer;
  for (tqm_node* node : above) enter(position, node, false);
  info.type = request_type;
  // These pointers lead into the object itself, so a copy of a Context would point into the
  // original.
  record.info = &info;
  request = &record;
  _debug_ctx.error_log = &error_log;
  _debug_ctx.trace_log = &trace_log;
  _debug_ctx.trace_buffer = &trace_buffer;
  running = this;
}

Context::~Context() { running = nullptr; }

EntryPoint* entry_point(const char* name) {
  // RTLD_NOW makes a missing function fail here instead of in the middle of a call. The module is
  // never closed, so the pointers handed out stay good.
  static void* const module = dlopen(beside_executable("libtlat_ietf_ospf.so").c_str(), RTLD_NOW);
  void* found = module == nullptr ? nullptr : dlsym(module, name);
  if (found == nullptr) throw Error(dlerror());
  return reinterpret_cast<EntryPoint*>(found);
}

void run(const char* entry, Context& context, tqm_node& node, tqm_output_tree& out) {
  // The node given stands as the one looked at until something moves it, so an early failure still
  // has an element to name.
  context.position.looked_at = &node;
  const std::uint32_t status = entry_point(entry)(&context, &node, &out);
  if (status != tlat_ok) throw Error(*element_of(context.position.looked_at), reason_for(status, context));
}

}  // namespace host

using namespace host;

std::uint32_t tqm_map_datatree_add_path_flagged(tqm_map_ctx*, tqm_output_tree* out, const char* path, const char* ns,
                                                const char* value, tqm_node* source, std::uint32_t,
                                                std::uint32_t is_list, std::uint32_t flags) {
  // tell tests for a watcher too, but only after describe would have resolved the path and built
  // its text.
  if (running->watch) tell(is_list != 0 ? "add entry " : "add ", describe(path, ns, value, source, flags));
  // With fail_at at 2, the first call that counts lowers it to 1 and the second to 0, which fails.
  // From then on, 0 means no more failures.
  if (fails()) return running->fail_status;
  const Path steps = resolve(path);
  if (steps.empty()) {
    running->error = std::string("the models don't know ") + path;
    return unknown_path;
  }
  place(running->position, out->root, {steps, value, source, is_list != 0});
  return 0;
}

void tqm_add_to_output_list_ctx(tqm_map_ctx*, tqm_node* node, tqm_output_tree*) { tell("output ", shown(node)); }

void tqm_remove_from_output_list_ctx(tqm_map_ctx*, tqm_node* node, tqm_output_tree*) {
  tell("output done ", shown(node));
}

void tqm_map_add_to_node_hierarchy(tqm_map_ctx*, tqm_node* node, std::uint32_t kind) {
  tell("push ", shown(node), " ", kind);
  enter(running->position, node, kind == tqm_list_entry);
}

void tqm_map_remove_from_node_hierarchy(tqm_map_ctx*, tqm_node* node) {
  tell("pop ", shown(node));
  // leave isn't told which node goes, so pops must mirror the pushes.
  leave(running->position);
}

std::uint32_t tqm_map_update_current_list_node(tqm_map_ctx*, const char* list_path) {
  tell("list ", list_path);
  return fails() ? running->fail_status : 0;
}

std::uint32_t tqm_map_do_these_match(const char* a, const char* b) {
  tell("match ", shown(a), " ", shown(b));
  // Either text may be the one from the document, so both are shown to the position. Two null
  // pointers don't match.
  look_at(running->position, a);
  look_at(running->position, b);
  return a != nullptr && b != nullptr && std::strcmp(a, b) == 0;
}

std::uint32_t tqm_map_is_request_add(tqm_node* node) {
  tell("is add ", shown(node));
  // In a question nothing counts as an add, while the delete test below looks at the operation
  // alone.
  return node != nullptr && !deletes(node->operation) && running->info.type != question;
}

std::uint32_t tqm_map_is_request_delete(tqm_node* node) {
  tell("is delete ", shown(node));
  return node != nullptr && deletes(node->operation);
}

// The path is that of a node that the walk is in, and the leaf a child of it.
void tqm_map_get_node_info(tqm_map_ctx*, const char* path, const char* leaf, const char** text) {
  tell("info ", path, " ", leaf);
  std::string_view rest = path;
  for (const Step& step : running->position.steps) {
    const std::string_view tag = step.node->tag;
    // For "/routing/ospf" the step routing leaves "/ospf" and the step ospf leaves nothing, so the
    // leaf is sought there. A tag that is only the beginning of a name, as ospf is of ospfv3,
    // leaves "v3", which fails the slash test at the next step. Without a find, the caller's text
    // stays as it was.
    if (rest.substr(0, 1) != "/" || rest.substr(1, tag.size()) != tag) return;
    rest.remove_prefix(1 + tag.size());
    if (!rest.empty()) continue;
    if (const tqm_node* found = find(*step.node, leaf)) *text = found->value;
    return;
  }
}

void tqm_oc_error_path(tqm_map_ctx*) { tell("error path"); }

char* tqm_strdup(const char* text, const char* owner) {
  tell("copy ", text, " for ", owner);
  look_at(running->position, text);
  // A list keeps its strings in place, so earlier copies stay valid as more are added. They belong
  // to the Context and go with it.
  return running->copies.emplace_back(text).data();
}

void tqm_strcpy_s(const char* function, char* destination, std::size_t size, const char* source) {
  tell("strcpy ", function, " ", size, " ", shown(source));
  std::snprintf(destination, size, "%s", source == nullptr ? "" : source);
}

void __strcat_to_buf(std::size_t size, char* destination, const char* source) {
  tell("strcat ", size, " ", source);
  const std::size_t length = std::strlen(destination);
  // The size is that of the whole buffer. With 8 bytes holding "area", 4 are left, so "-address"
  // goes in as "-ad". The test keeps the difference from wrapping around.
  if (length < size) std::snprintf(destination + length, size - length, "%s", source);
}

std::uint32_t tqm_debug_should_log(tqm_debug_ctx*, std::uint32_t level) {
  tell("should log ", level);
  return level <= running->log_level;
}

// The text of a line begins behind the comma that ends its head.
void _kvo_dt_log_filter_adv(void* log, int, int, int, int, int, std::uint32_t*, const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  const std::string line = write_out(format, arguments);
  va_end(arguments);
  tell("log ", line);
  // A later error line replaces an earlier one. Without a comma, npos + 1 is 0 and the whole line
  // is kept.
  if (log == running->_debug_ctx.error_log) running->error = line.substr(line.find(',') + 1);
}

std::uint32_t ret_nc_tqm_trace_index_incr() {
  // Counts from 1 for the whole process, across contexts.
  static std::uint32_t index = 0;
  tell("trace index");
  return ++index;
}

void _kbulog(void*, std::uint64_t, const char* line) { tell("trace ", line); }

void qd_syslog(int severity, const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  const std::string line = write_out(format, arguments);
  va_end(arguments);
  tell("syslog ", severity, " ", line);
}
