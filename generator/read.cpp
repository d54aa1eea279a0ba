// From the YANG models to rows. The names of the functions and the order of the walk follow from the trees alone.
#include <algorithm>
#include <map>
#include <memory>
#include <stdexcept>

#include "statements.h"

namespace generator {
namespace {

struct Source {
  const char* module;
  Tree tree;  // of its nodes that aren't state
};

// A module comes behind those that it augments.
constexpr Source sources[] = {
    {"ietf-ospf", Tree::configuration},
    {"tavik-ospf", Tree::augmentation},
    {"Tavik-VUN-QD-ipv4-ospf-cfg", Tree::native},
};

// What the children of a node are read with.
struct Parent {
  Row* row = nullptr;
  std::string top_words;  // of the node that all names in its subtree begin with
  std::string word;       // what it adds to them; nothing if it is that node
  Base base;
};

struct ModelReader {
  Rows rows;
  std::map<const lysc_node*, Parent> parents;  // of all modules so far

  // Of the module that is being read.
  const lys_module* module = nullptr;
  Tree tree = Tree::configuration;
  std::map<std::string, int> node_occurrences, augment_occurrences;  // of the words in names
};

// A name as it stands in function names.
std::string word_of(std::string name) {
  std::erase(name, '-');
  return name;
}

// The occurrence counts the earlier nodes with the same words.
Row& add_row(ModelReader& reader, const lysc_node* place, Kind kind, const std::string& words, int occurrence) {
  static constexpr const char* kind_words[] = {"leaf_", "cont_", "list_", "augment_", ""};
  if (occurrence > 'z' - 'a') throw std::runtime_error("no letter is left for another " + words);
  std::string model = word_of(reader.module->name);
  std::transform(model.begin(), model.end(), model.begin(), [](unsigned char c) { return std::tolower(c); });

  Row& row = reader.rows.all.emplace_back();
  row.tree = yang::is_state(place) ? Tree::state : reader.tree;
  row.kind = kind;
  row.ns = reader.module->ns;
  row.path = yang::path_of(place);
  row.prefix = std::string("tlat_") + (reader.tree == Tree::native ? "qi" : "iq") + "_ietf_ospf_" + model + "_";
  row.kind_word = kind_words[static_cast<int>(kind)];
  row.suffix = std::string("lvl") + static_cast<char>('a' + occurrence) + "_" + words;
  return row;
}

// The children that the walker of a node, or an augment, knows.
std::vector<const lysc_node*> walked_children(const ModelReader& reader, const lysc_node* node) {
  std::vector<const lysc_node*> children = yang::children_of(node);
  std::erase_if(children, [&](const lysc_node* child) {
    return child->module != reader.module || yang::says(child, "unwalked");
  });
  // A native key is a child among others.
  if (reader.tree == Tree::native && node->nodetype == LYS_LIST) yang::sort_as_written(node, children);
  return children;
}

void read_keys(const std::vector<const lysc_node*>& children, Row& list) {
  const auto is_key = [](const lysc_node* child) { return lysc_is_key(child); };
  const bool checked = list.tree == Tree::configuration || list.tree == Tree::augmentation;
  list.list_path = list.path;
  if (checked) list.key_count = static_cast<int>(std::count_if(children.begin(), children.end(), is_key));
}

Row* read_node(ModelReader& reader, const lysc_node* node, const Parent& parent) {
  // A name has the words of the top, the parent and the node. The case of a choice counts as the parent.
  const std::string word = word_of(node->name);
  std::string words;
  for (const std::string& above :
       {parent.top_words, yang::is_choice_member(node) ? word_of(node->parent->name) : parent.word}) {
    if (!above.empty()) words += above + "_";
  }
  words += word;

  const Kind kind = node->nodetype == LYS_CONTAINER ? Kind::container
                    : node->nodetype == LYS_LIST    ? Kind::list
                                                    : Kind::leaf;
  Row& row = add_row(reader, node, kind, words, reader.node_occurrences[words]++);
  row.tag = node->name;
  row.choice_member = yang::is_choice_member(node);
  const Base base = apply_statements(node, parent.base, row);
  if (lysc_is_key(node)) {
    row.key_count = parent.row->key_count;
    if (row.tree == Tree::native) row.list_path = parent.row->list_path;
  }
  if (kind == Kind::leaf) return &row;

  const std::vector<const lysc_node*> children = walked_children(reader, node);
  if (kind == Kind::list) read_keys(children, row);
  const bool top = parent.top_words.empty();
  const Parent& self = reader.parents[node] = {&row, top ? words : parent.top_words, top ? "" : word, base};
  for (const lysc_node* child : children) row.children.push_back(read_node(reader, child, self));
  // Only the augmentation tests the members of a choice in their place.
  if (row.tree != Tree::augmentation) {
    std::stable_partition(row.children.begin(), row.children.end(), [](const Row* one) { return !one->choice_member; });
  }
  return &row;
}

// An augment has a row of its own, named after the node that is augmented.
Row* read_augment(ModelReader& reader, const lysp_node_augment& statement) {
  const lysc_node* augmented = yang::find(reader.module->ctx, statement.nodeid);
  if (augmented == nullptr) throw std::runtime_error(std::string("nothing to augment at ") + statement.nodeid);
  std::string words = augmented->name;
  std::replace(words.begin(), words.end(), '-', '_');
  Row& augment = add_row(reader, augmented, Kind::augment, words, reader.augment_occurrences[words]++);

  // Where a module augments itself, the nodes have their place in its tree already, and the augment calls a stub.
  // There is one of a name for the configuration and one for the state.
  if (augmented->module == reader.module) {
    for (const lysp_node* child = statement.child; child != nullptr; child = child->next) {
      Row& stub = add_row(reader, augmented, Kind::stub, word_of(child->name), augment.tree == Tree::state ? 1 : 0);
      stub.tag = child->name;
      stub.path += "/" + stub.tag;
      augment.children.push_back(&stub);
    }
    return &augment;
  }

  // Where the augmented node is walked too, its hook leads here, and targets start from its own.
  Parent above;
  if (const auto walked = reader.parents.find(augmented); walked != reader.parents.end()) {
    walked->second.row->augmentation = &augment;
    above.base = walked->second.base;
  }
  for (const lysc_node* child : walked_children(reader, augmented)) {
    augment.children.push_back(read_node(reader, child, above));
  }
  return &augment;
}

}  // namespace

Rows read_rows(const std::string& models) {
  ly_ctx* context = nullptr;
  if (ly_ctx_new(models.c_str(), LY_CTX_NO_YANGLIBRARY | LY_CTX_DISABLE_SEARCHDIR_CWD | LY_CTX_SET_PRIV_PARSED,
                 &context) != LY_SUCCESS) {
    throw std::runtime_error("can't read the models in " + models);
  }
  const std::unique_ptr<ly_ctx, decltype(&ly_ctx_destroy)> owner(context, &ly_ctx_destroy);
  for (const Source& source : sources) {
    if (ly_ctx_load_module(context, source.module, nullptr, nullptr) == nullptr) {
      throw std::runtime_error(std::string("can't load the model ") + source.module);
    }
  }

  ModelReader reader;
  for (const Source& source : sources) {
    reader.module = ly_ctx_get_module_implemented(context, source.module);
    reader.tree = source.tree;
    reader.node_occurrences.clear();
    reader.augment_occurrences.clear();
    for (const lysc_node* top : yang::tops_of(reader.module)) reader.rows.roots.push_back(read_node(reader, top, {}));
    for (const lysp_node_augment* augment : yang::augments_of(reader.module)) {
      reader.rows.roots.push_back(read_augment(reader, *augment));
    }
  }
  return std::move(reader.rows);
}

}  // namespace generator
