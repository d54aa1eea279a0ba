#include "host.h"

#include <dlfcn.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <sstream>

namespace host {
namespace {

constexpr std::uint32_t unknown_path = 1;  // the status of an add that the models have no place for
constexpr std::uint32_t list_entry = 2;    // the kind of a walked node

Context* running = nullptr;

const char* shown(const char* text) { return text == nullptr ? "none" : text; }
const char* shown(const tqm_node* node) { return node == nullptr ? "none" : shown(node->tag); }

// Tells the watcher of a host call.
template <class... Parts>
void tell(const Parts&... parts) {
  if (!running->watch) return;
  std::ostringstream line;
  (line << ... << parts);
  running->watch(line.str());
}

std::string write_out(const char* format, std::va_list arguments) {
  char line[1024];
  std::vsnprintf(line, sizeof line, format, arguments);
  return line;
}

// The schema nodes on a path, from the top.
std::vector<const lysc_node*> resolve(std::string_view path) {
  std::vector<const lysc_node*> steps;
  while (!path.empty()) {
    path.remove_prefix(1);
    const std::string_view name = path.substr(0, path.find('/'));
    path.remove_prefix(name.size());
    const lysc_node* schema = child_schema(steps.empty() ? nullptr : steps.back(), name);
    if (schema == nullptr) return {};
    steps.push_back(schema);
  }
  return steps;
}

// What is particular about an add. The namespace is, where it isn't that of the node.
std::string describe(const char* path, std::string_view ns, const char* value, const tqm_node* source,
                     std::uint32_t flags) {
  std::string text = path;
  if (value != nullptr) text.append(" = ").append(value);
  if (source != nullptr) text.append(" from ").append(shown(source));
  if (source != nullptr && deletes(source->operation)) text.append(" ").append(name_of(source->operation));
  if (flags != 0) text.append(" flags ").append(std::to_string(flags));
  const std::vector<const lysc_node*> steps = resolve(path);
  if (steps.empty() || steps.back()->module->ns != ns) text.append(" in ").append(ns);
  return text;
}

// Whether this is the call that a test wants to fail.
bool fails() { return running->fail_at != 0 && --running->fail_at == 0; }

// The module pushes no leaf. But it asks about the tag of each child in their order; of keys it does so beforehand too.
void look_at(const char* tag) {
  if (running->walk.empty()) return;
  Step& step = running->walk.back();
  const std::span<tqm_node> children = children_of(*step.node);
  for (const std::uint32_t next : {step.seen, 0u}) {
    if (next == children.size() || children[next].tag != tag) continue;
    step.seen = next + 1;
    running->place = element_of(&children[next]);
    return;
  }
}

// The innermost open entry of the list, of those opened at that depth of the walk or below.
OutputNode* open_entry(const lysc_node* list, std::size_t depth = 0) {
  const auto found = std::find_if(running->open.rbegin(), running->open.rend(), [&](const OpenEntry& open) {
    return open.entry->schema == list && open.depth >= depth;
  });
  return found == running->open.rend() ? nullptr : found->entry;
}

// Several native entries may share one place in the IETF model, where they are no entries. The first one has it.
bool takes_leaf(OutputNode& parent) {
  if (parent.schema->module == models().native->module) return true;
  const std::vector<Step>& walk = running->walk;
  std::size_t depth = walk.size();
  while (depth != 0 && walk[depth - 1].kind != list_entry) --depth;
  const bool is_entry = std::any_of(running->open.begin(), running->open.end(),
                                    [&](const OpenEntry& open) { return open.depth >= depth; });
  if (depth == 0 || is_entry) return true;
  const tqm_node* entry = walk[depth - 1].node;
  if (parent.owner == nullptr) parent.owner = entry;
  return parent.owner == entry;
}

// The node of the request that an add speaks for.
const tqm_node* subject(const tqm_node* source, bool as_entry) {
  if (source != nullptr || running->walk.empty()) return source;
  const Step& step = running->walk.back();
  return as_entry || step.seen == 0 ? step.node : step.node->children + step.seen - 1;
}

// Adds the target of the path, and what is missing on the way. Paths come without keys: they go through the open
// entries.
std::uint32_t add(tqm_output_tree& out, const char* path, const char* value, const tqm_node* source, bool as_entry) {
  const std::vector<const lysc_node*> steps = resolve(path);
  if (steps.empty()) {
    running->error = std::string("the models don't know ") + path;
    return unknown_path;
  }
  const lysc_node* target = steps.back();
  const std::size_t depth = running->walk.size();
  const tqm_node* walked = depth == 0 ? nullptr : running->walk.back().node;
  const bool removal = source != nullptr && deletes(source->operation);
  const auto is_own = [&](const lysc_node* step) { return as_entry && step == target; };  // the walked node's entry
  const auto find_entry = [&](const lysc_node* list) { return open_entry(list, is_own(list) ? depth : 0); };

  if (removal) {
    // It opens no entry on its way. And a key goes with its entry.
    const auto blocks = [&](const lysc_node* step) { return is_list(step) && !is_own(step) && !find_entry(step); };
    if (is_key(target) || std::any_of(steps.begin(), steps.end(), blocks)) return 0;
  }

  Element* from = element_of(subject(source, as_entry));
  OutputNode* at = &out.root;
  for (const lysc_node* step : steps) {
    OutputNode* next = is_list(step) ? find_entry(step) : is_leaf(step) ? nullptr : find(*at, step->name);
    if (is_leaf(step) && !takes_leaf(*at)) return 0;
    if (next == nullptr) {
      next = &at->children.emplace_back();
      next->schema = step;
      next->source = from;
      if (is_list(step)) running->open.push_back({next, depth});
    }
    at = next;
  }

  if (value != nullptr) at->value = value;
  if (is_leaf(target)) {
    // The leaf may exist for one value only, so its removal doesn't mind if it isn't there.
    if (from != nullptr) at->operation = removal ? tqm_operation_remove : from->operation;
  } else if (at->operation == unstated) {
    if (as_entry && walked != nullptr) at->operation = walked->operation;
    if (removal) at->operation = source->operation;
  }

  if (from != nullptr && (as_entry || source == walked)) from->became_entry = true;
  mark_translated(from);
  return 0;
}

}  // namespace

Context::Context(std::vector<tqm_node*> above, std::uint32_t request_type) : tqm_map_ctx{} {
  static char error_log, trace_log, trace_buffer;
  for (tqm_node* node : above) walk.push_back({.node = node, .kind = 1});
  info.type = request_type;
  record.info = &info;
  request = &record;
  _debug_ctx.error_log = &error_log;
  _debug_ctx.trace_log = &trace_log;
  _debug_ctx.trace_buffer = &trace_buffer;
  running = this;
}

Context::~Context() { running = nullptr; }

EntryPoint* entry_point(const char* name) {
  static void* const module = dlopen((folder_of_executable() + "/libtlat_ietf_ospf.so").c_str(), RTLD_NOW);
  void* found = module == nullptr ? nullptr : dlsym(module, name);
  if (found == nullptr) throw Error(dlerror());
  return reinterpret_cast<EntryPoint*>(found);
}

Element* element_of(const tqm_node* node) {
  return node == nullptr ? nullptr : reinterpret_cast<Element*>(node->reserved2[0]);
}

std::span<tqm_node> children_of(const tqm_node& node) {
  const bool present = (node.flags & tqm_children_present) != 0 && node.children != nullptr;
  return {node.children, present ? node.child_count : 0};
}

tqm_node* find(const tqm_node& parent, std::string_view tag) {
  for (tqm_node& child : children_of(parent)) {
    if (child.tag != nullptr && child.tag == tag) return &child;
  }
  return nullptr;
}

}  // namespace host

using namespace host;

std::uint32_t tqm_map_datatree_add_path_flagged(tqm_map_ctx*, tqm_output_tree* out, const char* path, const char* ns,
                                                const char* value, tqm_node* source, std::uint32_t,
                                                std::uint32_t is_list, std::uint32_t flags) {
  if (running->watch) tell(is_list != 0 ? "add entry " : "add ", describe(path, ns, value, source, flags));
  return fails() ? running->fail_status : add(*out, path, value, source, is_list != 0);
}

void tqm_add_to_output_list_ctx(tqm_map_ctx*, tqm_node* node, tqm_output_tree*) { tell("output ", shown(node)); }

void tqm_remove_from_output_list_ctx(tqm_map_ctx*, tqm_node* node, tqm_output_tree*) {
  tell("output done ", shown(node));
}

void tqm_map_add_to_node_hierarchy(tqm_map_ctx*, tqm_node* node, std::uint32_t kind) {
  tell("push ", shown(node), " ", kind);
  running->walk.push_back({.node = node, .kind = kind});
}

void tqm_map_remove_from_node_hierarchy(tqm_map_ctx*, tqm_node* node) {
  tell("pop ", shown(node));
  running->walk.pop_back();
  std::erase_if(running->open, [](const OpenEntry& open) { return open.depth > running->walk.size(); });
}

std::uint32_t tqm_map_update_current_list_node(tqm_map_ctx*, const char* list_path) {
  tell("list ", list_path);
  return fails() ? running->fail_status : 0;
}

std::uint32_t tqm_map_do_these_match(const char* a, const char* b) {
  tell("match ", shown(a), " ", shown(b));
  look_at(a);
  look_at(b);
  return a != nullptr && b != nullptr && std::strcmp(a, b) == 0;
}

std::uint32_t tqm_map_is_request_add(tqm_node* node) {
  tell("is add ", shown(node));
  return node != nullptr && !deletes(node->operation);
}

std::uint32_t tqm_map_is_request_delete(tqm_node* node) {
  tell("is delete ", shown(node));
  return node != nullptr && deletes(node->operation);
}

// The path is that of a node that the walk is in, and the leaf a child of it.
void tqm_map_get_node_info(tqm_map_ctx*, const char* path, const char* leaf, const char** text) {
  tell("info ", path, " ", leaf);
  std::string_view rest = path;
  for (const Step& step : running->walk) {
    const std::string_view tag = step.node->tag;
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
  look_at(text);
  return running->copies.emplace_back(text).data();
}

void tqm_strcpy_s(const char* function, char* destination, std::size_t size, const char* source) {
  tell("strcpy ", function, " ", size, " ", shown(source));
  std::snprintf(destination, size, "%s", source == nullptr ? "" : source);
}

void __strcat_to_buf(std::size_t size, char* destination, const char* source) {
  tell("strcat ", size, " ", source);
  const std::size_t length = std::strlen(destination);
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
  if (log == running->_debug_ctx.error_log) running->error = line.substr(line.find(',') + 1);
}

std::uint32_t ret_nc_tqm_trace_index_incr() {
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
