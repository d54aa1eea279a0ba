#include "document.h"

#include <expat.h>

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <memory>

namespace host {
namespace {

constexpr std::string_view netconf = "urn:ietf:params:xml:ns:netconf:base:1.0";
constexpr std::string_view operation_names[] = {"", "merge", "create", "delete", "remove", "replace"};
constexpr int deepest = 64;  // the models need less than half of it

// The top node of a model. It notes in every node which place it has there.
const lysc_node* top_of(const ly_ctx* context, const char* module, const char* name) {
  const lysc_node* top = lys_find_child(nullptr, ly_ctx_get_module_implemented(context, module), name, 0, 0, 0);
  std::size_t count = 0;
  const auto visit = [](lysc_node* node, void* count, ly_bool*) {
    node->priv = reinterpret_cast<void*>(++*static_cast<std::size_t*>(count));
    return LY_SUCCESS;
  };
  lysc_tree_dfs_full(top, visit, &count);
  return top;
}

// Reading. What is wrong can't be thrown through the parser, so it is kept until the parser has returned.

struct Reader {
  XML_Parser parser;
  Element* at;
  int depth = 0;
  std::string error;
};

void refuse(Reader& reader, const char* what) {
  if (!reader.error.empty()) return;
  if (reader.at->parent == nullptr) reader.at->line = XML_GetCurrentLineNumber(reader.parser);
  reader.error = Error(*reader.at, what).what();
  XML_StopParser(reader.parser, XML_FALSE);
}

struct Name {
  std::string_view ns;
  std::string_view name;
};

Name split(std::string_view full_name) {
  const std::size_t blank = full_name.rfind(' ');
  if (blank == full_name.npos) return {{}, full_name};
  return {full_name.substr(0, blank), full_name.substr(blank + 1)};
}

void read_operation(Reader& reader, std::string_view attribute, std::string_view value) {
  const auto [ns, name] = split(attribute);
  if (ns != netconf || name != "operation") return refuse(reader, "has an attribute other than NETCONF's operation");
  const auto known = std::find(std::begin(operation_names) + merge, std::end(operation_names), value);
  if (known == std::end(operation_names)) return refuse(reader, "has an unknown operation");
  reader.at->operation = static_cast<std::uint32_t>(known - std::begin(operation_names));
}

void start_element(void* data, const char* full_name, const char** attributes) {
  Reader& reader = *static_cast<Reader*>(data);
  if (!reader.error.empty()) return;
  const auto [ns, name] = split(full_name);
  const bool top = reader.at->parent == nullptr;
  const bool wrapper = top && ns == netconf && (name == "config" || name == "data");
  ++reader.depth;
  if (!wrapper) {
    Element& element = reader.at->children.emplace_back();
    element.name = name;
    element.ns = ns;
    element.line = XML_GetCurrentLineNumber(reader.parser);
    element.parent = reader.at;
    const lysc_node* schema = top || reader.at->schema != nullptr ? child_schema(reader.at->schema, name) : nullptr;
    if (schema != nullptr && schema->module->ns == ns) element.schema = schema;
    reader.at = &element;
  }
  if (reader.depth > deepest) refuse(reader, "is nested too deeply");
  if (top && !wrapper && reader.at->schema == nullptr) return;  // no configuration, as is said later
  if (wrapper && *attributes != nullptr) return refuse(reader, "the configuration as a whole takes no attributes");
  for (; *attributes != nullptr; attributes += 2) read_operation(reader, attributes[0], attributes[1]);
}

void read_text(void* data, const char* text, int length) {
  static_cast<Reader*>(data)->at->value.append(text, static_cast<std::size_t>(length));
}

// Blanks around a value are layout. In a string on one line they aren't: it may be a password.
void trim(Element& element) {
  constexpr std::string_view blanks = " \t\r\n";
  std::string& value = element.value;
  const std::size_t first = value.find_first_not_of(blanks);
  if (first == value.npos) return value.clear();
  if (has_type(element.schema, LY_TYPE_STRING) && value.find('\n') == value.npos) return;
  value.erase(value.find_last_not_of(blanks) + 1);
  value.erase(0, first);
}

void end_element(void* data, const char*) {
  Reader& reader = *static_cast<Reader*>(data);
  if (!reader.error.empty()) return;
  --reader.depth;
  Element& element = *reader.at;
  trim(element);
  const bool leaf = is_leaf(element.schema);
  const bool takes_text = element.schema == nullptr ? element.children.empty() : leaf;
  if (!element.value.empty() && !takes_text) return refuse(reader, "has text where only elements may stand");
  if (!element.children.empty() && leaf) return refuse(reader, "has elements where only text may stand");
  if (element.parent != nullptr) reader.at = element.parent;
}

void start_document_type(void* data, const char*, const char*, const char*, int) {
  refuse(*static_cast<Reader*>(data), "a document type isn't accepted");
}

// Printing.

void escape(std::string& out, std::string_view text) {
  for (const char c : text) {
    switch (c) {
      case '&': out += "&amp;"; break;
      case '<': out += "&lt;"; break;
      case '>': out += "&gt;"; break;
      case '\r': out += "&#13;"; break;
      default: out += c;
    }
  }
}

const lysc_ident* find_identity(lysc_ident* const* identities, std::string_view name) {
  for (LY_ARRAY_COUNT_TYPE i = 0; i < LY_ARRAY_COUNT(identities); ++i) {
    if (identities[i]->name == name) return identities[i];
    if (const lysc_ident* found = find_identity(identities[i]->derived, name)) return found;
  }
  return nullptr;
}

// The identity that a leaf's value names, if it is one.
const lysc_ident* identity_of(const OutputNode& node) {
  if (!has_type(node.schema, LY_TYPE_IDENT)) return nullptr;
  const lysc_type* type = reinterpret_cast<const lysc_node_leaf*>(node.schema)->type;
  return find_identity(reinterpret_cast<const lysc_type_identityref*>(type)->bases, node.value);
}

bool has_operation(const OutputNode& node) {
  return node.operation > merge || std::any_of(node.children.begin(), node.children.end(), has_operation);
}

std::string attribute(std::string_view name, std::string_view value) {
  return std::string(" ").append(name).append("=\"").append(value).append("\"");
}

// The namespace and the operation are those that hold around the node.
void print(std::string& out, const OutputNode& node, std::string_view ns, std::uint32_t operation, std::size_t indent) {
  const lys_module& module = *node.schema->module;
  const std::string name = node.schema->name;
  const lysc_ident* identity = identity_of(node);

  out.append(indent, ' ').append("<").append(name);
  if (ns != module.ns) out += attribute("xmlns", module.ns);
  if (ns.empty() && has_operation(node)) out += attribute("xmlns:nc", netconf);
  if (identity != nullptr) out += attribute(std::string("xmlns:") + identity->module->prefix, identity->module->ns);
  if (node.operation != unstated && node.operation != operation) {
    operation = node.operation;
    out += attribute("nc:operation", name_of(operation));
  }
  if (node.value.empty() && node.children.empty()) {
    out += "/>\n";
    return;
  }
  out += '>';
  if (identity != nullptr) out.append(identity->module->prefix).append(":");
  escape(out, node.value);
  if (!node.children.empty()) {
    out += '\n';
    for (const OutputNode& child : node.children) print(out, child, module.ns, operation, indent + 2);
    out.append(indent, ' ');
  }
  out.append("</").append(name).append(">\n");
}

}  // namespace

std::string folder_of_executable() { return std::filesystem::read_symlink("/proc/self/exe").parent_path(); }

const Models& models() {
  static std::unique_ptr<ly_ctx, void (*)(ly_ctx*)> context(nullptr, ly_ctx_destroy);
  static const Models models = [] {
    ly_ctx* created = nullptr;
    const std::string folder = folder_of_executable() + "/models";
    ly_ctx_new(folder.c_str(), LY_CTX_NO_YANGLIBRARY | LY_CTX_DISABLE_SEARCHDIR_CWD, &created);
    if (created == nullptr) throw Error("can't read the YANG models in " + folder);
    context.reset(created);
    // One module may still change another, so the nodes are looked up last.
    constexpr const char* ietf = "ietf-routing";
    constexpr const char* native = "Tavik-VUN-QD-ipv4-ospf-cfg";
    for (const char* module : {ietf, "tavik-ospf", native}) {
      if (ly_ctx_load_module(created, module, nullptr, nullptr) == nullptr) {
        throw Error(std::string("can't read the YANG module ") + module);
      }
    }
    return Models{top_of(created, ietf, "routing"), top_of(created, native, "ospf")};
  }();
  return models;
}

std::vector<const lysc_node*> keys_of(const lysc_node* schema) {
  std::vector<const lysc_node*> keys;
  if (!is_list(schema)) return keys;
  for (const lysc_node* child = lysc_node_child(schema); is_key(child); child = child->next) keys.push_back(child);
  return keys;
}

const lysc_node* child_schema(const lysc_node* parent, std::string_view name) {
  if (parent == nullptr) {
    for (const lysc_node* top : {models().ietf, models().native}) {
      if (top->name == name) return top;
    }
    return nullptr;
  }
  const lysc_node* child = nullptr;
  while ((child = lys_getnext(child, parent, nullptr, 0)) != nullptr && child->name != name) {
  }
  return child;
}

const char* name_of(std::uint32_t operation) { return operation_names[operation].data(); }

OutputNode* find(OutputNode& parent, std::string_view name) {
  const auto found = std::find_if(parent.children.begin(), parent.children.end(),
                                  [&](const OutputNode& child) { return child.schema->name == name; });
  return found == parent.children.end() ? nullptr : &*found;
}

OutputNode& append(OutputNode& parent, std::string_view name, std::string value) {
  OutputNode& node = parent.children.emplace_back();
  node.schema = child_schema(parent.schema, name);
  node.value = std::move(value);
  return node;
}

void mark_translated(Element* element) {
  for (; element != nullptr && !element->translated; element = element->parent) element->translated = true;
}

Error::Error(const Element& element, const std::string& what) : std::runtime_error(place_of(element) + ": " + what) {}

std::string place_of(const Element& element) {
  std::string path;
  for (const Element* at = &element; at->parent != nullptr; at = at->parent) {
    std::string step = "/" + at->name;
    for (const Element& child : at->children) {
      if (!is_key(child.schema)) continue;
      const char* quote = child.value.find('\'') == std::string::npos ? "'" : "\"";
      step.append("[").append(child.name).append("=").append(quote).append(child.value).append(quote).append("]");
    }
    path.insert(0, step);
  }
  return "line " + std::to_string(element.line) + ": " + (path.empty() ? "/" : path);
}

void read(std::string_view xml, Element& document) {
  const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser(XML_ParserCreateNS(nullptr, ' '),
                                                                       XML_ParserFree);
  Reader reader{.parser = parser.get(), .at = &document, .error = {}};
  XML_SetUserData(parser.get(), &reader);
  XML_SetElementHandler(parser.get(), start_element, end_element);
  XML_SetCharacterDataHandler(parser.get(), read_text);
  XML_SetStartDoctypeDeclHandler(parser.get(), start_document_type);

  constexpr std::size_t most = 1 << 20;
  XML_Status status = XML_STATUS_OK;
  do {
    const std::string_view piece = xml.substr(0, most);
    xml.remove_prefix(piece.size());
    status = XML_Parse(parser.get(), piece.data(), static_cast<int>(piece.size()), xml.empty());
  } while (status == XML_STATUS_OK && !xml.empty());

  if (!reader.error.empty()) throw Error(reader.error);
  if (status != XML_STATUS_OK) {
    throw Error("line " + std::to_string(XML_GetCurrentLineNumber(parser.get())) +
                ": not XML: " + XML_ErrorString(XML_GetErrorCode(parser.get())));
  }
}

std::string print(const OutputNode& node) {
  std::string out;
  print(out, node, "", merge, 0);
  return out;
}

}  // namespace host
