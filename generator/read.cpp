// From the YANG models to the schema. What each node goes to stands in the models, see ospf-map.yang; everything else
// follows from them: the names of the functions, the order of the walk and the namespace of each target.
#include <libyang/libyang.h>

#include <algorithm>
#include <map>
#include <memory>
#include <stdexcept>
#include <string_view>

#include "schema.h"

namespace generator {
namespace {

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

constexpr std::string_view routing = "ietf-routing";

struct Reader {
  ly_ctx* context;
  const lys_module* yang;  // the model that is being read
  Schema& schema;
  std::map<std::string, int> occurrences;  // of node words, in that model
};

// The node that children are read for.
struct Parent {
  const Node* top = nullptr;  // the one that all names in its subtree begin with
  const Node* node = nullptr;
  std::vector<std::string> base;  // what relative targets start from
};

[[noreturn]] void fail(const std::string& what) { throw std::runtime_error(what); }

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

// The children of a node as they stand in a request, where those of a choice are its own; without a node, the tops of a
// module.
std::vector<const lysc_node*> children_of(const lysc_node* parent, const lysc_module* module = nullptr) {
  std::vector<const lysc_node*> result;
  for (const lysc_node* child = nullptr; (child = lys_getnext(child, parent, module, 0)) != nullptr;) {
    result.push_back(child);
  }
  return result;
}

// Finds the node at an absolute path without prefixes, whichever modules its steps belong to.
const lysc_node* find(ly_ctx* context, std::string_view path) {
  std::vector<const lysc_node*> candidates;
  std::uint32_t index = 0;
  while (const lys_module* module = ly_ctx_get_module_iter(context, &index)) {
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

bool has_type(const lysc_node* node, LY_DATA_TYPE type) {
  return node->nodetype == LYS_LEAF && reinterpret_cast<const lysc_node_leaf*>(node)->type->basetype == type;
}

// libyang moves the keys of a list to its front, but a native key is a child among others. This numbers the children as
// they were written, those of groupings in their place.
void number_as_written(const lysp_module* module, const lysp_node* first, std::map<const lysp_node*, int>& numbers) {
  for (const lysp_node* node = first; node != nullptr; node = node->next) {
    numbers.emplace(node, static_cast<int>(numbers.size()));
    if (node->nodetype != LYS_USES) continue;
    for (const lysp_node_grp* grouping = module->groupings; grouping != nullptr; grouping = grouping->next) {
      if (std::string_view(grouping->name) == node->name) number_as_written(module, grouping->child, numbers);
    }
  }
}

void sort_as_written(const lysc_node* list, std::vector<const lysc_node*>& children) {
  const auto written = [](const lysc_node* node) { return static_cast<const lysp_node*>(node->priv); };
  std::map<const lysp_node*, int> numbers;
  number_as_written(list->module->parsed, lysp_node_child(written(list)), numbers);
  std::sort(children.begin(), children.end(),
            [&](const lysc_node* a, const lysc_node* b) { return numbers.at(written(a)) < numbers.at(written(b)); });
}

Node& make_node(Reader& reader, Kind kind, const char* tag, const std::string& words) {
  static constexpr std::string_view tokens[] = {"leaf_", "cont_", "list_", "augment_", ""};
  const int module = static_cast<int>(reader.schema.modules.size()) - 1;
  const Module& names = reader.schema.modules.back();
  // Entries are counted apart from the nodes. A walker written by hand serves all nodes of its name.
  const int earlier = kind == Kind::by_hand ? 0 : reader.occurrences[(kind == Kind::entry ? "/" : "") + words]++;
  const char letter = static_cast<char>('a' + earlier);
  const std::string prefix = std::string("tlat_") + (names.native ? "qi" : "iq") + "_ietf_ospf_" + names.token + "_";
  const std::string rest = std::string("lvl") + letter + "_" + words;
  return reader.schema.nodes.emplace_back(Node{.module = module,
                                               .kind = kind,
                                               .tag = tag,
                                               .words = words,
                                               .letter = letter,
                                               .callback = prefix + std::string(tokens[static_cast<int>(kind)]) + rest,
                                               .walker = prefix + rest,
                                               .list_path = {},
                                               .targets = {},
                                               .children = {}});
}

// Adds the target at an absolute path. Its last step may say in which module's namespace it is to be added.
void add_target(const Reader& reader, const lysc_node* yang, Node& node, std::string path, bool shared) {
  const std::size_t last = path.rfind('/') + 1;
  const std::size_t colon = path.find(':', last);
  const std::string prefix = colon == std::string::npos ? "" : path.substr(last, colon - last);
  if (colon != std::string::npos) path.erase(last, colon + 1 - last);

  const lysc_node* target = find(reader.context, path);
  if (target == nullptr) fail(std::string(yang->name) + ": the other model has no " + path);
  const bool native = reader.schema.modules.back().native;
  const char* routing_ns = ly_ctx_get_module_implemented(reader.context, routing.data())->ns;
  const bool in_ospf = target->module->name != routing;
  const int flags = native && in_ospf ? 1 : 0;
  if (prefix.empty()) {
    node.targets.push_back({path, target->module->ns, flags, shared});
  } else if (prefix != "rt") {
    fail(std::string(yang->name) + ": unknown prefix " + prefix);
  }
  // The host wants a key of the IETF model in the namespace of the routing model first.
  if (!prefix.empty() || (native && in_ospf && lysc_is_key(target))) {
    const auto first_own = std::find_if(node.targets.begin(), node.targets.end(),
                                        [&](const Target& other) { return other.ns != routing_ns; });
    node.targets.insert(first_own, {path, routing_ns, flags, shared});
  }
  node.gives_true = native && has_type(yang, LY_TYPE_EMPTY) && has_type(target, LY_TYPE_BOOL);
}

// Reads the targets of a node, and returns what those below it start from.
std::vector<std::string> read_targets(const Reader& reader, const lysc_node* yang, Node& node, const Parent& parent) {
  std::vector<std::string> own, below;
  LY_ARRAY_COUNT_TYPE i;
  LY_ARRAY_FOR(yang->exts, i) {
    const std::string_view statement = yang->exts[i].def->name;
    if (yang->exts[i].def->module->name != "ospf-map"sv || yang->exts[i].argument == nullptr) continue;
    const std::string path = yang->exts[i].argument;
    if (statement == "below") {
      below.push_back(path);
      continue;
    }
    std::vector<std::string> paths;
    if (path.starts_with('/')) paths.push_back(path);
    for (const std::string& start : parent.base) {
      if (!path.starts_with('/')) paths.push_back(start + "/" + path);
    }
    if (paths.empty()) fail(std::string(yang->name) + ": nothing above that " + path + " could start from");
    for (const std::string& absolute : paths) add_target(reader, yang, node, absolute, statement == "to-shared");
    own.insert(own.end(), paths.begin(), paths.end());
  }
  return !below.empty() ? below : !own.empty() ? own : parent.base;
}

Node* read_node(Reader& reader, const lysc_node* yang, const Parent& parent) {
  // The case of a choice counts as the parent.
  const bool choice_member = yang->parent != nullptr && yang->parent->nodetype == LYS_CASE;
  std::string words = word(yang->name);
  if (choice_member) {
    words = word(yang->parent->name) + "_" + words;
  } else if (parent.node != parent.top) {
    words = word(parent.node->tag) + "_" + words;
  }
  if (parent.top != nullptr) words = parent.top->words + "_" + words;

  const Kind kind = yang->nodetype == LYS_CONTAINER ? Kind::container
                    : yang->nodetype == LYS_LIST    ? Kind::list
                                                    : Kind::leaf;
  Node& node = make_node(reader, kind, yang->name, words);
  node.choice_member = choice_member;
  node.inverted = has(yang->exts, "inverted");
  node.accepted = has(yang->exts, "accepted");
  node.guarded = lysc_node_when(yang) != nullptr;
  const std::vector<std::string> base = read_targets(reader, yang, node, parent);
  if (lysc_is_key(yang)) {
    node.key = true;
    node.key_count = parent.node->key_count;
    node.list_path = parent.node->list_path;
  }
  if (kind == Kind::leaf) return &node;

  std::vector<const lysc_node*> children = children_of(yang);
  std::erase_if(children,
                [&](const lysc_node* child) { return child->module != yang->module || has(child->exts, "unwalked"); });
  if (kind == Kind::list) {
    node.list_path = list_path(yang);
    node.key_count = static_cast<int>(
        std::count_if(children.begin(), children.end(), [](const lysc_node* child) { return lysc_is_key(child); }));
    if (reader.schema.modules.back().native) sort_as_written(yang, children);
  }
  const Parent self{parent.top == nullptr ? &node : parent.top, &node, base};
  for (const lysc_node* child : children) node.children.push_back(read_node(reader, child, self));
  std::stable_partition(node.children.begin(), node.children.end(), [](const Node* n) { return !n->choice_member; });
  return &node;
}

// An augment gives the host an entry, named after the node that is augmented. Where a module augments itself, the nodes
// have their place in its tree already; what the entry calls with them is written by hand.
Node* read_augment(Reader& reader, const lysp_node_augment& augment) {
  const lysc_node* target = find(reader.context, without_prefixes(augment.nodeid));
  if (target == nullptr) fail(std::string("nothing to augment at ") + augment.nodeid);
  std::string words = target->name;
  std::replace(words.begin(), words.end(), '-', '_');
  Node& entry = make_node(reader, Kind::entry, "", words);
  if (target->module == reader.yang) {
    for (const lysp_node* child = augment.child; child != nullptr; child = child->next) {
      entry.children.push_back(&make_node(reader, Kind::by_hand, child->name, word(child->name)));
    }
  } else if (!has(reader.yang->compiled->exts, "unwalked")) {
    for (const lysc_node* child : children_of(target)) {
      if (child->module == reader.yang) entry.children.push_back(read_node(reader, child, {}));
    }
  }
  return &entry;
}

}  // namespace

Schema read_schema(const char* folder) {
  ly_ctx* context = nullptr;
  if (ly_ctx_new(folder, LY_CTX_NO_YANGLIBRARY | LY_CTX_SET_PRIV_PARSED, &context) != LY_SUCCESS) {
    fail(std::string("can't read the models in ") + folder);
  }
  const std::unique_ptr<ly_ctx, decltype(&ly_ctx_destroy)> owner(context, &ly_ctx_destroy);
  for (const Source& source : sources) {
    if (ly_ctx_load_module(context, source.name, nullptr, nullptr) == nullptr) {
      fail(std::string("can't load the model ") + source.name);
    }
  }

  Schema schema;
  for (const Source& source : sources) {
    const lys_module* yang = ly_ctx_get_module_implemented(context, source.name);
    std::string token = word(yang->name);
    std::transform(token.begin(), token.end(), token.begin(), [](unsigned char c) { return std::tolower(c); });
    schema.modules.push_back({yang->ns, token, source.native});
    Reader reader{context, yang, schema, {}};
    for (const lysc_node* top : children_of(nullptr, yang->compiled)) {
      schema.roots.push_back(read_node(reader, top, {}));
    }
    for (const lysp_node_augment* augment = yang->parsed->augments; augment != nullptr; augment = augment->next) {
      schema.roots.push_back(read_augment(reader, *augment));
    }
  }
  return schema;
}

}  // namespace generator
