/*
 * Turns the mapping statements of one schema node into the row's targets, its generated callback
 * and, where asked for, a replacement. The targets are collected first, because the frame and the
 * form of the callback depend on how many there are; named mappings are then put over that choice
 * and checked against what they need. The base that comes back is where the children's relative
 * paths start, so a parent has to be handled before its children. A statement that doesn't fit
 * ends in an exception with the row's path.
 */
#include "statements.h"

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "mappings/needs.h"

namespace generator {
namespace {

[[noreturn]] void fail(const Row& row, const std::string& what) { throw std::runtime_error(row.path + ": " + what); }

// Targets.

// The absolute paths that a statement's path stands for, each once.
std::vector<std::string> resolve(const Row& row, const Base& base, const std::string& path) {
  if (path.starts_with('/')) return {path};
  // Below map:none an empty base is allowed, and a relative path then yields no targets at all.
  if (base.paths.empty() && !base.none) fail(row, "nothing above that " + path + " could start from");
  std::vector<std::string> result;
  for (const std::string& start : base.paths) {
    // From /ospf/a/b the path ../c gives /ospf/a/c. The path . leaves /ospf/a/b/ with a slash at
    // its end, which is cut off so that the comparison below sees one spelling.
    const std::string absolute = (std::filesystem::path(start) / path).lexically_normal();
    const std::string plain = absolute.ends_with('/') ? absolute.substr(0, absolute.size() - 1) : absolute;
    // Two starts can meet: ../c from /ospf/a/b and from /ospf/a/d is /ospf/a/c both times. Kept
    // twice, it would pass for targets in two kinds of routing instance.
    if (std::find(result.begin(), result.end(), plain) == result.end()) result.push_back(plain);
  }
  return result;
}

const lysc_node* find_counterpart(const lysc_node* node, const Row& row, const std::string& path) {
  const lysc_node* counterpart = yang::find(node->module->ctx, path);
  const std::string_view top = row.tree == Tree::native ? "/routing/" : "/ospf/";
  if (counterpart == nullptr || !path.starts_with(top)) fail(row, "the other model has no " + path);
  return counterpart;
}

const char* routing_ns(const lysc_node* node) {
  return ly_ctx_get_module_implemented(node->module->ctx, "ietf-routing")->ns;
}

// Within OSPF, the IETF model's nodes are added with a flag.
Target target_at(const lysc_node* counterpart, const Row& row, const std::string& path, bool shared) {
  const std::string ns = counterpart->module->ns;
  return {path, ns, row.tree == Tree::native && ns != routing_ns(counterpart) ? 1 : 0, shared};
}

void add_target(const lysc_node* node, Row& row, std::string path, bool shared) {
  const std::size_t last_step = path.rfind('/') + 1;
  // On the last step rt: asks for the routing namespace alone. It is taken off before the lookup,
  // and a prefix anywhere else is refused.
  const bool routing_only = path.compare(last_step, 3, "rt:") == 0;
  if (routing_only) path.erase(last_step, 3);
  if (path.find(':') != path.npos) fail(row, "a prefix in " + path);
  const lysc_node* counterpart = find_counterpart(node, row, path);
  if (counterpart->nodetype != node->nodetype) {
    fail(row, std::string("a ") + lys_nodetype2str(node->nodetype) + " can't go to the " +
                  lys_nodetype2str(counterpart->nodetype) + " " + path);
  }

  Target target = target_at(counterpart, row, path, shared);
  if (!routing_only) row.targets.push_back(target);
  // The host wants a key of the IETF model in the namespace of the routing model first.
  if (routing_only || (target.flags != 0 && lysc_is_key(counterpart))) {
    target.ns = routing_ns(node);
    const auto is_own = [&](const Target& other) { return other.ns != target.ns; };
    // Targets in the routing namespace go before the first one of another namespace and keep their
    // order among themselves. A native key with targets A and B outside that namespace ends up
    // with A and B for routing, then A and B for their own, so its row counts 4.
    row.targets.insert(std::find_if(row.targets.begin(), row.targets.end(), is_own), target);
  }
}

// Returns what the targets of the nodes below start from.
Base read_targets(const lysc_node* node, const Base& base, Row& row) {
  Base own, below;
  for (const auto& [statement, argument] : yang::statements_of(node)) {
    if (statement == "below") below.paths.push_back(argument);
    if (statement != "to" && statement != "to-shared") continue;
    for (const std::string& path : resolve(row, base, argument)) {
      add_target(node, row, path, statement == "to-shared");
      own.paths.push_back(path);
    }
  }
  for (const auto& [statement, argument] : yang::statements_of(node)) {
    if (statement != "also") continue;
    for (const std::string& path : resolve(row, base, argument)) {
      row.further_targets.push_back(target_at(find_counterpart(node, row, path), row, path, false));
    }
  }
  // map:below wins over the node's own targets, and these over the inherited base, so a node with
  // neither passes on what it was given.
  return !below.paths.empty() ? below : !own.paths.empty() ? own : base;
}

// Callbacks.

const char* frame_of(const lysc_node* node, const Row& row) {
  if (row.kind == Kind::container) return "container";
  if (row.kind == Kind::list) return row.targets.empty() ? "brief" : "list";
  const bool instance_chooses = row.tree != Tree::native && row.targets.size() == 2;
  return instance_chooses && !yang::says(node, "checked") ? "brief" : "leaf";
}

const char* without_counterpart(const lysc_node* node, const Row& row) {
  const bool refused = row.kind == Kind::leaf && row.tree != Tree::native && !yang::says(node, "accepted");
  return refused ? "unsupported" : "nothing";
}

const char* to_ietf(const lysc_node* node, const Row& row) {
  if (row.kind == Kind::container) return "container_to_ietf";
  if (row.kind == Kind::list) return "entry_in_place";
  if (yang::says(node, "inverted")) return "opposite_to_ietf";
  // A leaf of type empty says yes by being there, so towards a boolean it needs a form of its own,
  // unless map:by names a mapping. front() has a target, because form_of deals with rows without
  // any before it comes here.
  const bool presence = !yang::says(node, "by") && yang::has_type(node, LY_TYPE_EMPTY) &&
                        yang::has_type(yang::find(node->module->ctx, row.targets.front().path), LY_TYPE_BOOL);
  return presence ? "presence_to_ietf" : "leaf_to_ietf";
}

const char* for_instance(const lysc_node* node, const Row& row) {
  if (row.targets.size() > 2) fail(row, "more targets than kinds of routing instance");
  if (row.kind == Kind::container) return "container_for_instance";
  if (row.kind == Kind::list) return "entry_for_instance";
  return yang::says(node, "inverted") ? "opposite_for_instance" : "leaf_for_instance";
}

const char* in_place(const lysc_node* node, const Row& row) {
  if (yang::says(node, "inverted")) fail(row, "map:inverted wants a target in each kind of routing instance");
  if (row.kind == Kind::container) return "container_in_place";
  if (row.kind == Kind::list) return "entry_in_place";
  return lysc_is_key(node) ? "key_in_place" : "leaf_in_place";
}

std::string form_of(const lysc_node* node, const Row& row) {
  if (row.targets.empty()) return without_counterpart(node, row);
  // The native tree is tested before the count, since its form doesn't depend on the number and
  // add_target may have doubled a key's targets.
  if (row.tree == Tree::native) return to_ietf(node, row);
  return row.targets.size() == 1 ? in_place(node, row) : for_instance(node, row);
}

void check_count(const Row& row, const std::string& function, const char* statement, int needed, std::size_t given) {
  const bool some = needed == ospf::mapping::some;
  if (some ? given != 0 : static_cast<int>(given) == needed) return;
  fail(row, function + " needs " + (some ? "1 or more" : std::to_string(needed)) + " of " + statement +
                "'s targets, not " + std::to_string(given));
}

// A mapping must find the targets that it counts on. A form is chosen by them.
void check_needs(const Row& row, const Recipe& recipe) {
  if (!recipe.body.starts_with(mapping_scope)) return;
  const std::string function = recipe.body.substr(mapping_scope.size());
  const auto needs = std::ranges::find(ospf::mapping::needs, function, &ospf::mapping::Needs::function);
  if (needs == std::end(ospf::mapping::needs)) fail(row, "src/mappings/needs.h doesn't list " + function);
  // The count includes the copies that add_target makes for routing: a native key with one map:to
  // path in the OSPF namespace has 2.
  check_count(row, function, "map:to", needs->targets, row.targets.size());
  check_count(row, function, "map:also", needs->further, row.further_targets.size());
}

// Of several statements the last one holds, which is that of a refine.
void read_mappings(const lysc_node* node, Row& row) {
  // The pair is a copy, so its hyphens can become underscores for C++: foo-bar names
  // mapping::foo_bar.
  for (auto [statement, function] : yang::statements_of(node)) {
    std::replace(function.begin(), function.end(), '-', '_');
    if (statement == "as") row.generated.body = mapping_scope + function;
    if (statement != "by") continue;
    if (yang::says(node, "unframed") && row.kind == Kind::container) fail(row, "a container needs its frame");
    row.replacement = {yang::says(node, "unframed") ? "none" : row.generated.frame, mapping_scope + function};
  }
  // Checked after the loop, so a statement that a later one overrides needn't fit.
  check_needs(row, row.generated);
  if (row.replacement) check_needs(row, *row.replacement);
}

}  // namespace

Base apply_statements(const lysc_node* node, const Base& above, Row& row) {
  // map:none cuts the node and those below it off from the inherited base. Absolute paths still
  // work, and a node with targets of its own gives its children a normal base again.
  const Base base = yang::says(node, "none") ? Base{.paths = {}, .none = true} : above;
  const Base below = read_targets(node, base, row);
  row.generated = {frame_of(node, row), "form::" + form_of(node, row)};
  // Below map:none a node without targets ignores map:as and map:by and keeps the form for a
  // missing counterpart.
  if (!base.none || !row.targets.empty()) read_mappings(node, row);
  // The frame decides here, not the kind: a list without targets has the brief frame and gets no
  // when function.
  row.guarded =
      lysc_node_when(node) != nullptr && (row.generated.frame == "container" || row.generated.frame == "list");
  return below;
}

}  // namespace generator
