// Configurations as XML, and the YANG models that say what their elements are.
#pragma once

#include <libyang/libyang.h>
#include <tqm.h>

#include <list>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace host {

// The top of each model.
struct Models {
  const lysc_node* ietf;    // routing
  const lysc_node* native;  // ospf
};

// Reads the models from the folder beside the executable when they are first asked for.
const Models& models();
std::string folder_of_executable();

inline bool is_list(const lysc_node* schema) { return schema != nullptr && schema->nodetype == LYS_LIST; }
inline bool is_leaf(const lysc_node* schema) { return schema != nullptr && schema->nodetype == LYS_LEAF; }
inline bool has_type(const lysc_node* schema, LY_DATA_TYPE type) {
  return is_leaf(schema) && reinterpret_cast<const lysc_node_leaf*>(schema)->type->basetype == type;
}
inline bool is_key(const lysc_node* schema) { return is_leaf(schema) && lysc_is_key(schema); }
std::vector<const lysc_node*> keys_of(const lysc_node* schema);  // none but for a list

// The schema of the child with that name, whichever module defines it; without a parent, the top of a model.
const lysc_node* child_schema(const lysc_node* parent, std::string_view name);

// What a request does with a node. NETCONF has names for it; the module knows the numbers of delete and remove.
inline constexpr std::uint32_t unstated = 0;
inline constexpr std::uint32_t merge = 1;
inline constexpr std::uint32_t create = 2;
inline constexpr std::uint32_t replace = 5;
inline bool deletes(std::uint32_t operation) {
  return operation == tqm_operation_delete || operation == tqm_operation_remove;
}
const char* name_of(std::uint32_t operation);

// An element that a client sent.
struct Element {
  std::string name;
  std::string ns;
  std::string value;
  std::uint32_t operation = unstated;  // as it says itself, not what it has from above
  unsigned long line = 0;
  const lysc_node* schema = nullptr;  // none if the models don't know the element
  Element* parent = nullptr;
  std::list<Element> children;
  std::vector<tqm_node> request;  // the children as the module sees them

  // What came of it.
  bool translated = false;    // there is something in the other model, from here or from below
  bool became_entry = false;  // what it does as a whole is done to a whole there
};

void mark_translated(Element* element);  // and those around it

// An element to be printed.
struct OutputNode {
  const lysc_node* schema = nullptr;
  std::string value;
  std::uint32_t operation = unstated;
  const Element* source = nullptr;  // what it was translated from
  const tqm_node* owner = nullptr;  // the entry whose leaves stand here, where several would like to
  std::list<OutputNode> children;
};

OutputNode* find(OutputNode& parent, std::string_view name);
OutputNode& append(OutputNode& parent, std::string_view name, std::string value = {});

struct Error : std::runtime_error {
  using std::runtime_error::runtime_error;
  Error(const Element& element, const std::string& what);
};

// Where an element stands: its line, and its path with keys. They are all that it tells of values.
std::string place_of(const Element& element);

// Reads a document into the children of the element.
void read(std::string_view xml, Element& document);

std::string print(const OutputNode& node);

}  // namespace host
