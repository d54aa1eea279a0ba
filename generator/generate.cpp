// Reads the YANG models and writes the module's tables and exported functions.
//
//   generate MODELS OUTPUT
//
// writes tables.cpp, exports.cpp and rows.h into the folder OUTPUT. What each node goes to stands in the models, see
// ospf-map.yang. Everything else follows from the schema: the names of the functions, the order in which a walker tests
// its children, and the namespace of each target.
#include "../src/log.h"

#include <libyang/libyang.h>

#include <algorithm>
#include <array>
#include <deque>
#include <fstream>
#include <iostream>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace {

using ospf::Kind;
using namespace std::string_view_literals;

struct Source {
  const char* name;
  bool native;
};
constexpr Source sources[] = {
    {"ietf-ospf", false},
    {"tavik-ospf", false},
    {"Tavik-VUN-QD-ipv4-ospf-cfg", true},
};

struct Target {
  std::string path;
  std::string ns;
  int flags;
  bool shared;
};

struct Node {
  const lysc_node* schema = nullptr;  // none for an entry
  std::string tag;
  std::string words;
  Kind kind = Kind::leaf;
  char letter = 'a';
  int module = 0;
  std::vector<Target> targets;
  std::vector<std::string> base;  // what relative paths below start from
  std::vector<Node*> children;    // in the order in which a walker tests them
  int key_count = 0;
  int row = 0;
  bool choice_member = false, key = false, inverted = false, accepted = false, gives_true = false, guarded = false;
};

[[noreturn]] void fail(const std::string& what) { throw std::runtime_error(what); }

std::string path_of(const lysc_node* schema) {
  const std::unique_ptr<char, decltype(&std::free)> path(lysc_path(schema, LYSC_PATH_LOG, nullptr, 0), &std::free);
  return path.get();
}

std::string without_prefixes(std::string_view path) {
  std::string result;
  for (const char c : path) {
    if (c == ':') {
      result.resize(result.rfind('/') + 1);
    } else {
      result += c;
    }
  }
  return result;
}

// The path of a list as the host knows it: nodes of other modules carry their prefix.
std::string list_path(const lysc_node* list) {
  std::string path;
  for (const lysc_node* node = list; node != nullptr; node = node->parent) {
    if ((node->nodetype & (LYS_CHOICE | LYS_CASE)) != 0) continue;
    const std::string prefix = node->module == list->module ? "" : std::string(node->module->prefix) + ":";
    path.insert(0, "/" + prefix + node->name);
  }
  return path;
}

// A name as it stands in function names.
std::string word(std::string_view name) {
  std::string result(name);
  std::erase(result, '-');
  return result;
}

// Whether a mapping statement stands among those of a node or a module.
bool has(const lysc_ext_instance* statements, std::string_view name) {
  LY_ARRAY_COUNT_TYPE i;
  LY_ARRAY_FOR(statements, i) {
    if (statements[i].def->module->name == "ospf-map"sv && statements[i].def->name == name) return true;
  }
  return false;
}

// The children of a node as they stand in a request: those of a choice are its own.
std::vector<const lysc_node*> children_of(const lysc_node* parent, const lysc_module* module = nullptr) {
  std::vector<const lysc_node*> result;
  for (const lysc_node* child = nullptr; (child = lys_getnext(child, parent, module, 0)) != nullptr;) {
    result.push_back(child);
  }
  return result;
}

// libyang moves the keys of a list to its front. Lists in which a key is a child among others want the order in which the
// model was written: this gives every child its place there, groupings expanded.
void number_as_written(const lysp_module* module, const lysp_node* first, std::map<const lysp_node*, int>& places) {
  for (const lysp_node* node = first; node != nullptr; node = node->next) {
    places.emplace(node, static_cast<int>(places.size()));
    if (node->nodetype == LYS_USES) {
      for (const lysp_node_grp* grouping = module->groupings; grouping != nullptr; grouping = grouping->next) {
        if (std::string_view(grouping->name) == node->name) number_as_written(module, grouping->child, places);
      }
    }
  }
}

class Generator {
 public:
  explicit Generator(const char* models) {
    if (ly_ctx_new(models, LY_CTX_NO_YANGLIBRARY | LY_CTX_SET_PRIV_PARSED, &context_) != LY_SUCCESS) {
      fail("can't read the folder of the models");
    }
    for (const Source& source : sources) {
      const lys_module* module = ly_ctx_load_module(context_, source.name, nullptr, nullptr);
      if (module == nullptr) fail(std::string("can't load the model ") + source.name);
      modules_.push_back(module);
    }
    for (std::size_t i = 0; i < modules_.size(); ++i) read(static_cast<int>(i));
    lay_out();
  }
  ~Generator() { ly_ctx_destroy(context_); }
  Generator(const Generator&) = delete;
  Generator& operator=(const Generator&) = delete;

  void write_tables(std::ostream& out) const;
  void write_exports(std::ostream& out) const;
  void write_rows(std::ostream& out) const;

 private:
  void read(int module);
  void read_augment(int module, const lysp_node_augment& augment);
  Node* read_node(int module, const lysc_node* schema, const Node* top, const Node* parent);
  void read_targets(Node& node, const Node* parent);
  const lysc_node* find(std::string_view path) const;
  const lys_module* module_with_prefix(std::string_view prefix) const;
  Node& make(int module, Kind kind, std::string words, std::string_view counted_as);
  void lay_out();
  std::string name(const Node& node, std::string_view kind) const;

  ly_ctx* context_ = nullptr;
  std::vector<const lys_module*> modules_;
  std::deque<Node> nodes_;
  std::map<std::string, int> occurrences_;
  std::vector<Node*> roots_;  // the entries, and the containers that the host walks by name
  std::vector<const Node*> rows_;
};

Node& Generator::make(int module, Kind kind, std::string words, std::string_view counted_as) {
  Node& node = nodes_.emplace_back();
  node.module = module;
  node.kind = kind;
  const int earlier = occurrences_[std::to_string(module) + std::string(counted_as) + words]++;
  node.letter = static_cast<char>('a' + earlier);
  node.words = std::move(words);
  return node;
}

void Generator::read(int module) {
  const lys_module& yang = *modules_[module];
  for (const lysc_node* top : children_of(nullptr, yang.compiled)) {
    roots_.push_back(read_node(module, top, nullptr, nullptr));
  }
  for (const lysp_node_augment* augment = yang.parsed->augments; augment != nullptr; augment = augment->next) {
    read_augment(module, *augment);
  }
}

// An augment gives the host an entry, named after the node that is augmented. Where a module augments itself the nodes
// have their place in its tree already; the walkers that the entry calls with them are written by hand.
void Generator::read_augment(int module, const lysp_node_augment& augment) {
  const lysc_node* target = find(without_prefixes(augment.nodeid));
  if (target == nullptr) fail(std::string("nothing to augment at ") + augment.nodeid);
  std::string words = target->name;
  std::replace(words.begin(), words.end(), '-', '_');
  Node& entry = make(module, Kind::entry, words, "entry ");
  roots_.push_back(&entry);
  if (target->module == modules_[module]) {
    for (const lysp_node* child = augment.child; child != nullptr; child = child->next) {
      Node& walker = make(module, Kind::by_hand, word(child->name), "by hand ");
      walker.tag = child->name;
      entry.children.push_back(&walker);
    }
    return;
  }
  if (has(modules_[module]->compiled->exts, "unwalked")) return;
  for (const lysc_node* child : children_of(target)) {
    if (child->module == modules_[module]) entry.children.push_back(read_node(module, child, nullptr, nullptr));
  }
}

Node* Generator::read_node(int module, const lysc_node* schema, const Node* top, const Node* parent) {
  const bool choice_member = schema->parent != nullptr && schema->parent->nodetype == LYS_CASE;
  std::string words = word(schema->name);
  if (parent == top && top != nullptr && !choice_member) {
    words = top->words + "_" + words;
  } else if (top != nullptr) {
    words = top->words + "_" + word(choice_member ? schema->parent->name : parent->tag) + "_" + words;
  }
  const Kind kind = schema->nodetype == LYS_CONTAINER ? Kind::container
                    : schema->nodetype == LYS_LIST    ? Kind::list
                                                      : Kind::leaf;
  Node& node = make(module, kind, words, "");
  node.schema = schema;
  node.tag = schema->name;
  node.choice_member = choice_member;
  node.key = lysc_is_key(schema);
  node.key_count = node.key ? parent->key_count : 0;
  node.inverted = has(schema->exts, "inverted");
  node.accepted = has(schema->exts, "accepted");
  node.guarded = lysc_node_when(schema) != nullptr;
  read_targets(node, parent);
  if (kind == Kind::leaf) return &node;

  std::vector<const lysc_node*> children = children_of(schema);
  std::erase_if(children, [&](const lysc_node* child) {
    return child->module != schema->module || has(child->exts, "unwalked");
  });
  node.key_count = static_cast<int>(std::count_if(children.begin(), children.end(),
                                                  [](const lysc_node* child) { return lysc_is_key(child); }));
  if (sources[module].native && kind == Kind::list) {
    std::map<const lysp_node*, int> places;
    number_as_written(modules_[module]->parsed, lysp_node_child(static_cast<const lysp_node*>(schema->priv)), places);
    std::stable_sort(children.begin(), children.end(), [&](const lysc_node* a, const lysc_node* b) {
      return places.at(static_cast<const lysp_node*>(a->priv)) < places.at(static_cast<const lysp_node*>(b->priv));
    });
  }
  for (const lysc_node* child : children) {
    node.children.push_back(read_node(module, child, top == nullptr ? &node : top, &node));
  }
  std::stable_partition(node.children.begin(), node.children.end(), [](const Node* n) { return !n->choice_member; });
  return &node;
}

// Finds the node at an absolute path without prefixes, in whichever module it stands.
const lysc_node* Generator::find(std::string_view path) const {
  std::vector<const lysc_node*> candidates;
  std::uint32_t index = 0;
  while (const lys_module* module = ly_ctx_get_module_iter(context_, &index)) {
    if (module->compiled == nullptr) continue;
    for (const lysc_node* top : children_of(nullptr, module->compiled)) candidates.push_back(top);
  }
  const lysc_node* found = nullptr;
  while (!path.empty()) {
    path.remove_prefix(1);
    const std::string_view step = path.substr(0, path.find('/'));
    path.remove_prefix(step.size());
    const auto match = std::find_if(candidates.begin(), candidates.end(),
                                    [&](const lysc_node* candidate) { return candidate->name == step; });
    if (match == candidates.end()) return nullptr;
    found = *match;
    candidates = found->nodetype == LYS_LEAF ? std::vector<const lysc_node*>() : children_of(found);
  }
  return found;
}

const lys_module* Generator::module_with_prefix(std::string_view prefix) const {
  std::uint32_t index = 0;
  while (const lys_module* module = ly_ctx_get_module_iter(context_, &index)) {
    if (module->prefix == prefix) return module;
  }
  fail("no module has the prefix " + std::string(prefix));
}

void Generator::read_targets(Node& node, const Node* parent) {
  const bool native = sources[node.module].native;
  const std::vector<std::string> inherited = parent == nullptr ? std::vector<std::string>() : parent->base;
  std::vector<std::string> base;
  std::vector<Target> keys;
  LY_ARRAY_COUNT_TYPE i;
  LY_ARRAY_FOR(node.schema->exts, i) {
    const lysc_ext_instance& statement = node.schema->exts[i];
    const std::string_view name = statement.def->name;
    if (statement.def->module->name != "ospf-map"sv || statement.argument == nullptr) continue;
    const std::string argument = statement.argument;
    if (name == "below") {
      base.push_back(argument);
      continue;
    }
    std::vector<std::string> paths;
    if (argument.starts_with('/')) {
      paths.push_back(argument);
    } else {
      for (const std::string& start : inherited) paths.push_back(start + "/" + argument);
    }
    if (paths.empty()) fail(path_of(node.schema) + ": nothing above that the path " + argument + " could start from");
    for (std::string& path : paths) {
      const std::size_t last = path.rfind('/') + 1;
      const std::size_t colon = path.find(':', last);
      const lys_module* written = nullptr;
      if (colon != std::string::npos) {
        written = module_with_prefix(path.substr(last, colon - last));
        path.erase(last, colon + 1 - last);
      }
      const lysc_node* target = find(path);
      if (target == nullptr) fail(path_of(node.schema) + ": the other model has no " + path);
      const bool ospf = target->module->name != "ietf-routing"sv;
      const int flags = native && ospf;
      const bool shared = name == "to-shared";
      if (written != nullptr) {
        node.targets.push_back({path, written->ns, flags, shared});
        continue;
      }
      node.targets.push_back({path, target->module->ns, flags, shared});
      // The host wants a key of the IETF model in the routing model's namespace first.
      if (native && ospf && lysc_is_key(target)) {
        keys.push_back({path, ly_ctx_get_module_implemented(context_, "ietf-routing")->ns, flags, shared});
      }
      node.gives_true = native && node.kind == Kind::leaf && target->nodetype == LYS_LEAF &&
                        reinterpret_cast<const lysc_node_leaf*>(node.schema)->type->basetype == LY_TYPE_EMPTY &&
                        reinterpret_cast<const lysc_node_leaf*>(target)->type->basetype == LY_TYPE_BOOL;
    }
  }
  if (base.empty()) {
    for (const Target& target : node.targets) base.push_back(target.path);
  }
  node.base = base.empty() ? inherited : base;
  node.targets.insert(node.targets.begin(), keys.begin(), keys.end());
}

// Gives every node its row: the roots first, then children next to each other.
void Generator::lay_out() {
  rows_.assign(roots_.begin(), roots_.end());
  for (std::size_t i = 0; i < rows_.size(); ++i) {
    rows_.insert(rows_.end(), rows_[i]->children.begin(), rows_[i]->children.end());
  }
  for (std::size_t i = 0; i < rows_.size(); ++i) const_cast<Node*>(rows_[i])->row = static_cast<int>(i);
  if (rows_.size() > UINT16_MAX) fail("more nodes than a row can point to");
}

std::string Generator::name(const Node& node, std::string_view kind) const {
  std::string token = word(modules_[node.module]->name);
  std::transform(token.begin(), token.end(), token.begin(), [](unsigned char c) { return std::tolower(c); });
  return std::string("tlat_") + (sources[node.module].native ? "qi" : "iq") + "_ietf_ospf_" + token + "_" +
         std::string(kind) + "lvl" + node.letter + "_" + node.words;
}

std::string_view callback_kind(const Node& node) {
  constexpr std::array<std::string_view, 5> kinds = {"leaf_", "cont_", "list_", "augment_", ""};
  return kinds[static_cast<int>(node.kind)];
}

std::string quoted(std::string_view text) { return '"' + std::string(text) + '"'; }

void Generator::write_tables(std::ostream& out) const {
  out << "#include \"log.h\"\n\n#include <array>\n\n";
  for (const Node* node : rows_) {
    const bool container = node->kind == Kind::container;
    if (node->kind != Kind::entry) {
      out << "EXPORTED ospf::" << (container ? "ContainerCallback " : "Callback ") << name(*node, callback_kind(*node))
          << ";\n";
    }
    if (node->kind != Kind::leaf && node->kind != Kind::by_hand) {
      out << "EXPORTED ospf::Callback " << name(*node, "") << "_parse_augments;\n";
    }
  }
  out << "\nnamespace ospf {\n\nconstinit const Module modules[] = {\n";
  for (std::size_t i = 0; i < modules_.size(); ++i) {
    std::string token = word(modules_[i]->name);
    std::transform(token.begin(), token.end(), token.begin(), [](unsigned char c) { return std::tolower(c); });
    out << "    {" << quoted(modules_[i]->ns) << ", " << quoted(sources[i].native ? "qi" : "iq") << ", " << quoted(token)
        << ", " << (sources[i].native ? "true" : "false") << "},\n";
  }
  out << "};\n\nstatic constinit const Target targets[] = {\n";
  for (const Node* node : rows_) {
    for (const Target& target : node->targets) {
      out << "    {" << quoted(target.path) << ", " << quoted(target.ns) << ", " << target.flags << ", "
          << (target.shared ? "true" : "false") << "},\n";
    }
  }
  out << "};\n\nconstinit const Node nodes[] = {\n";
  std::size_t first_target = 0;
  std::size_t first_point = 0;
  for (const Node* node : rows_) {
    out << "    {.tag = " << quoted(node->tag) << ", .words = " << quoted(node->words);
    if (node->kind == Kind::container) {
      out << ", .container_callback = " << name(*node, "cont_");
    } else {
      out << ", .callback = " << (node->kind == Kind::entry ? "nullptr" : name(*node, callback_kind(*node)));
    }
    if (node->kind != Kind::leaf && node->kind != Kind::by_hand) {
      out << ", .augment_hook = " << name(*node, "") << "_parse_augments";
    }
    if (!node->targets.empty()) out << ", .targets = targets + " << first_target;
    if (node->key && !sources[node->module].native) {
      out << ", .key_expected = \"ERR: TQM: ctx=%p,List key '" << node->tag << "' expected.\"";
    } else {
      const lysc_node* list = node->key ? node->schema->parent : node->kind == Kind::list ? node->schema : nullptr;
      out << ", .list_path = " << (list == nullptr ? "nullptr" : quoted(list_path(list)));
    }
    out << ", .trace_points = " << first_point;
    if (!node->children.empty()) out << ", .first_child = " << node->children.front()->row;
    out << ", .child_count = " << node->children.size() << ", .target_count = " << node->targets.size()
        << ", .key_count = " << node->key_count << ", .module = " << node->module << ", .kind = Kind("
        << static_cast<int>(node->kind) << "), .letter = '" << node->letter << "'";
    const std::pair<const char*, bool> marks[] = {
        {"choice_member", node->choice_member}, {"key", node->key},           {"inverted", node->inverted},
        {"accepted", node->accepted},           {"gives_true", node->gives_true}, {"guarded", node->guarded}};
    for (const auto& [mark, set] : marks) {
      if (set) out << ", ." << mark << " = true";
    }
    out << "},\n";
    first_target += node->targets.size();
    first_point += ospf::trace_points_of(node->kind);
  }
  out << "};\n\nstatic constinit std::array<std::uint32_t, " << first_point
      << "> points = [] {\n  std::array<std::uint32_t, " << first_point
      << "> all{};\n  all.fill(~0u);\n  return all;\n}();\nconstinit std::uint32_t* const trace_points = points.data();\n\n"
         "}  // namespace ospf\n";
}

void Generator::write_exports(std::ostream& out) const {
  constexpr std::array<std::string_view, 5> macros = {"LEAF", "CONTAINER", "LIST", "ENTRY", ""};
  out << "#include \"exports.h\"\n\n";
  for (const Node* node : rows_) {
    if (node->kind == Kind::by_hand) continue;
    const std::string callback = name(*node, callback_kind(*node));
    out << macros[static_cast<int>(node->kind)] << "(" << callback << ", " << node->row << ")\n";
    if (node->kind != Kind::leaf) out << "HOOK(" << name(*node, "") << "_parse_augments, " << node->row << ")\n";
    if (node->guarded) out << "WHEN(" << callback << "_handle_when, " << node->row << ")\n";
  }
  for (const Node* root : roots_) {
    if (root->kind != Kind::entry) out << "WALKER(" << name(*root, "") << ", " << root->row << ")\n";
  }
}

void Generator::write_rows(std::ostream& out) const {
  out << "// The rows of the nodes, by the names of their callbacks.\n#pragma once\n\nnamespace ospf::row {\n\nenum {\n";
  for (const Node* node : rows_) {
    if (node->kind != Kind::entry && node->kind != Kind::by_hand) {
      out << "  " << name(*node, callback_kind(*node)) << " = " << node->row << ",\n";
    }
  }
  out << "};\n\n}  // namespace ospf::row\n";
}

}  // namespace

int main(int argc, char** argv) try {
  if (argc != 3) fail("usage: generate MODELS OUTPUT");
  const Generator generator(argv[1]);
  const std::string folder = argv[2];
  std::ofstream tables(folder + "/tables.cpp"), exports(folder + "/exports.cpp"), rows(folder + "/rows.h");
  generator.write_tables(tables);
  generator.write_exports(exports);
  generator.write_rows(rows);
  if (!tables.flush() || !exports.flush() || !rows.flush()) fail("can't write into " + folder);
  return 0;
} catch (const std::exception& error) {
  std::cerr << "generate: " << error.what() << '\n';
  return 1;
}
