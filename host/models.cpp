/*
 * Loads the YANG modules from a folder beside the executable and answers from them which nodes
 * exist and what values a leaf takes. The first call of root_definition compiles the modules and
 * builds a tree of Definitions, whose names and pointers lead into the libyang context. resolve
 * walks that tree by name and remembers each path, while admit and identity_of go back to the
 * compiled types.
 */
#include "models.h"

#include <filesystem>
#include <memory>
#include <stdexcept>
#include <unordered_map>

namespace host {
namespace {

constexpr const char* routing_module = "ietf-routing";
constexpr const char* augmentation_module = "tavik-ospf";
constexpr const char* native_module = "Tavik-VUN-QD-ipv4-ospf-cfg";

using YangContext = std::unique_ptr<ly_ctx, decltype(&ly_ctx_destroy)>;

YangContext load_models() {
  const std::string folder = beside_executable("models");
  ly_ctx* created = nullptr;
  ly_ctx_new(folder.c_str(), LY_CTX_NO_YANGLIBRARY | LY_CTX_DISABLE_SEARCHDIR_CWD | LY_CTX_EXPLICIT_COMPILE, &created);
  YangContext context(created, ly_ctx_destroy);
  const auto load = [&](const char* name) { return ly_ctx_load_module(created, name, nullptr, nullptr) != nullptr; };
  // The context is tested first, since load uses it. The modules are compiled together at the end,
  // as explicit compilation asks.
  if (created == nullptr || !load(routing_module) || !load(augmentation_module) || !load(native_module) ||
      ly_ctx_compile(created) != LY_SUCCESS) {
    throw std::runtime_error("can't read the YANG models in " + folder);
  }
  return context;
}

// Defines the children of a compiled node or, without one, the top nodes of a module.
void define_children(Definition& parent, const lysc_module* module, bool native) {
  // lys_getnext steps through choices and cases to the data nodes in them. For the root, compiled
  // is null and the module decides.
  for (const lysc_node* node = nullptr; (node = lys_getnext(node, parent.compiled, module, 0)) != nullptr;) {
    // Growing the vector may move the siblings, so pointers to them hold only once the tree is
    // finished.
    Definition& child = parent.children.emplace_back();
    child.name = node->name;
    child.ns = node->module->ns;
    child.compiled = node;
    child.native = native;
    // The root is filled twice and its count runs on, so the native tops come after those of the
    // routing module.
    child.index = parent.children.size() - 1;
    if (is_key(&child)) ++parent.key_count;
    if (!is_leaf(&child)) define_children(child, nullptr, native);
  }
}

std::vector<const Definition*> follow(std::string_view path) {
  std::vector<const Definition*> steps;
  for (const Definition* at = &root_definition(); path.starts_with('/'); steps.push_back(at)) {
    // For the last name find gives npos, and the count stays large enough to take the rest:
    // "/ospf/processes" gives "ospf", then "processes".
    const std::string_view name = path.substr(1, path.find('/', 1) - 1);
    path.remove_prefix(1 + name.size());
    at = child_of(*at, name);
    if (at == nullptr) return {};
  }
  return steps;
}

// Lets a table of strings be asked without making one.
struct TextHash : std::hash<std::string_view> {
  using is_transparent = void;
};

// A leaf-list has its type in the same place as a leaf.
const lysc_type* type_of(const Definition& leaf) {
  return reinterpret_cast<const lysc_node_leaf*>(leaf.compiled)->type;
}

bool takes_any_text(const Definition& leaf) {
  if (!has_type(&leaf, LY_TYPE_STRING)) return false;
  const auto* type = reinterpret_cast<const lysc_type_str*>(type_of(leaf));
  return type->length == nullptr && type->patterns == nullptr;
}

// Searches the identities below the bases, however deep. A base itself is no match.
const lysc_ident* find_derived(lysc_ident* const* bases, std::string_view name) {
  for (const lysc_ident* base : std::span(bases, LY_ARRAY_COUNT(bases))) {
    for (const lysc_ident* derived : std::span(base->derived, LY_ARRAY_COUNT(base->derived))) {
      if (derived->name == name) return derived;
    }
    if (const lysc_ident* found = find_derived(base->derived, name)) return found;
  }
  return nullptr;
}

}  // namespace

const Definition& root_definition() {
  // Made before root and so destroyed after it, as root's names and compiled nodes belong to the
  // context.
  static const YangContext context = load_models();
  static const Definition root = [] {
    Definition root;
    // The routing module must come first: is_above_ospf takes the module of the first child.
    define_children(root, ly_ctx_get_module_implemented(context.get(), routing_module)->compiled, false);
    define_children(root, ly_ctx_get_module_implemented(context.get(), native_module)->compiled, true);
    return root;
  }();
  return root;
}

const Definition* child_of(const Definition& parent, std::string_view name) {
  for (const Definition& child : parent.children) {
    if (child.name == name) return &child;
  }
  return nullptr;
}

// The module names the same few hundred paths again and again.
Path resolve(std::string_view path) {
  // A rehash doesn't move the vectors, so a Path given out stays valid. Unknown paths are
  // remembered too, as empty ones.
  static std::unordered_map<std::string, std::vector<const Definition*>, TextHash, std::equal_to<>> known;
  auto found = known.find(path);
  if (found == known.end()) found = known.emplace(path, follow(path)).first;
  return found->second;
}

bool is_above_ospf(const Definition* node) {
  return node != nullptr && node->compiled->module == root_definition().children.front().compiled->module;
}

bool has_type(const Definition* node, LY_DATA_TYPE type) { return is_leaf(node) && type_of(*node)->basetype == type; }

std::string_view type_name(const Definition& leaf) {
  constexpr std::string_view names[LY_DATA_TYPE_COUNT] = {
      "",        "binary",  "uint8",     "uint16", "uint32",      "uint64",      "string",
      "bits",    "boolean", "decimal64", "empty",  "enumeration", "identityref", "instance-identifier",
      "leafref", "union",   "int8",      "int16",  "int32",       "int64"};
  return names[type_of(leaf)->basetype];
}

const lysc_ident* identity_of(const Definition& leaf, std::string_view value) {
  if (!has_type(&leaf, LY_TYPE_IDENT)) return nullptr;
  return find_derived(reinterpret_cast<const lysc_type_identityref*>(type_of(leaf))->bases, without_prefix(value));
}

bool admit(const Definition& leaf, std::string& value) {
  if (has_type(&leaf, LY_TYPE_IDENT)) return identity_of(leaf, value) != nullptr;
  if (takes_any_text(leaf)) return true;
  // Without a context libyang logs nothing. Its message would repeat the value. And the canonical spelling costs it as
  // much as the judgement, so it is asked only for a number that may have another.
  const char* canonical = nullptr;
  const bool respell = value.find_first_of("+-0") == 0;
  const LY_ERR error = lyd_value_validate(nullptr, leaf.compiled, value.c_str(), value.size(), nullptr, nullptr,
                                          respell ? &canonical : nullptr);
  // The canonical text is a reference into the context's dictionary: it is copied first, then
  // given back.
  if (canonical != nullptr) {
    value = canonical;
    lydict_remove(leaf.compiled->module->ctx, canonical);
  }
  return error == LY_SUCCESS;
}

std::string beside_executable(std::string_view name) {
  // The link names the running executable, so the working directory doesn't matter: for
  // /opt/a/host, "models" gives /opt/a/models.
  return std::filesystem::read_symlink("/proc/self/exe").replace_filename(name);
}

}  // namespace host
