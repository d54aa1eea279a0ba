/*
 * Turns libyang's linked lists and sized arrays into vectors, and schema paths into nodes and
 * back. The order of writing and the augments come from the parsed tree, the rest from the
 * compiled one, where groupings are already expanded. children_of and tops_of share data_nodes,
 * and find goes down through them one step at a time. The nodes handed out belong to the libyang
 * context and must not outlive it.
 */
#include "yang.h"

#include <algorithm>
#include <map>
#include <span>

namespace generator::yang {
namespace {

using namespace std::string_view_literals;

// LY_ARRAY_COUNT reads the count stored in front of the first item and gives 0 for a null pointer,
// so an absent array becomes an empty span.
template <class Item>
std::span<Item> items(Item* sized_array) {
  return {sized_array, LY_ARRAY_COUNT(sized_array)};
}

std::vector<const lysc_node*> data_nodes(const lysc_node* parent, const lysc_module* module) {
  std::vector<const lysc_node*> result;
  for (const lysc_node* child = nullptr; (child = lys_getnext(child, parent, module, 0)) != nullptr;) {
    result.push_back(child);
  }
  return result;
}

// Numbers the nodes as they were written, those of groupings in their place.
void number_as_written(const lysp_module* module, const lysp_node* first, std::map<const lysp_node*, int>& numbers) {
  for (const lysp_node* node = first; node != nullptr; node = node->next) {
    // A grouping used twice is met twice, but emplace keeps the first number. With a, then a uses
    // of a grouping that holds b and c, then d, the numbers are a 0, uses 1, b 2, c 3, d 4.
    numbers.emplace(node, static_cast<int>(numbers.size()));
    if (node->nodetype != LYS_USES) continue;
    for (const lysp_node_grp* grouping = module->groupings; grouping != nullptr; grouping = grouping->next) {
      if (std::string_view(grouping->name) == node->name) number_as_written(module, grouping->child, numbers);
    }
  }
}

}  // namespace

std::vector<Statement> statements_of(const lysc_node* node) {
  std::vector<Statement> result;
  for (const lysc_ext_instance& instance : items(node->exts)) {
    if (is_state(node) || instance.def->module->name != "ospf-map"sv) continue;
    result.push_back({instance.def->name, instance.argument == nullptr ? "" : instance.argument});
  }
  return result;
}

bool says(const lysc_node* node, std::string_view statement) {
  const std::vector<Statement> all = statements_of(node);
  return std::any_of(all.begin(), all.end(), [&](const Statement& one) { return one.name == statement; });
}

bool has_type(const lysc_node* node, LY_DATA_TYPE type) {
  return node->nodetype == LYS_LEAF && reinterpret_cast<const lysc_node_leaf*>(node)->type->basetype == type;
}

std::vector<const lysc_node*> children_of(const lysc_node* parent) { return data_nodes(parent, nullptr); }
std::vector<const lysc_node*> tops_of(const lys_module* module) { return data_nodes(nullptr, module->compiled); }

void sort_as_written(const lysc_node* list, std::vector<const lysc_node*>& children) {
  // priv leads to the parsed node only if the context was created with LY_CTX_SET_PRIV_PARSED.
  const auto written = [](const lysc_node* node) { return static_cast<const lysp_node*>(node->priv); };
  std::map<const lysp_node*, int> numbers;
  number_as_written(list->module->parsed, lysp_node_child(written(list)), numbers);
  // at throws for a child that got no number, such as one from a grouping of another module.
  std::sort(children.begin(), children.end(),
            [&](const lysc_node* a, const lysc_node* b) { return numbers.at(written(a)) < numbers.at(written(b)); });
}

std::vector<const lysp_node_augment*> augments_of(const lys_module* module) {
  std::vector<const lysp_node_augment*> result;
  const auto append = [&](const lysp_node_augment* augment) {
    for (; augment != nullptr; augment = augment->next) result.push_back(augment);
  };
  append(module->parsed->augments);
  for (const lysp_include& include : items(module->parsed->includes)) append(include.submodule->augments);
  return result;
}

const lysc_node* find(const ly_ctx* context, std::string_view path) {
  std::vector<const lysc_node*> candidates;
  std::uint32_t index = 0;
  while (const lys_module* module = ly_ctx_get_module_iter(context, &index)) {
    if (module->compiled == nullptr) continue;
    for (const lysc_node* top : tops_of(module)) candidates.push_back(top);
  }
  const lysc_node* found = nullptr;
  while (!path.empty()) {
    path.remove_prefix(1);
    std::string_view step = path.substr(0, path.find('/'));
    path.remove_prefix(step.size());
    // Without a colon, find gives npos, and npos + 1 is 0, so nothing is cut. For
    // "/rt:routing/ospf" the steps are routing and ospf.
    step.remove_prefix(step.find(':') + 1);
    const auto match = std::find_if(candidates.begin(), candidates.end(),
                                    [&](const lysc_node* candidate) { return candidate->name == step; });
    // Choices and cases aren't among the candidates, so a path that names one ends here.
    if (match == candidates.end()) return nullptr;
    found = *match;
    candidates = children_of(found);
  }
  return found;
}

std::string path_of(const lysc_node* node) {
  std::string path;
  for (const lysc_node* step = node; step != nullptr; step = step->parent) {
    // Seen from the module of the node itself: an ospf below the routing of a module with prefix
    // rt gives "/rt:routing/ospf".
    const std::string prefix = step->module == node->module ? "" : std::string(step->module->prefix) + ":";
    path.insert(0, "/" + prefix + step->name);
  }
  return path;
}

}  // namespace generator::yang
