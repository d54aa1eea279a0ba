// The output tree as XML.
#include <algorithm>

#include "output.h"

namespace host {
namespace {

void append_text(std::string& xml, std::string_view text) {
  for (const char c : text) {
    switch (c) {
      case '&': xml += "&amp;"; break;
      case '<': xml += "&lt;"; break;
      case '>': xml += "&gt;"; break;
      case '\r': xml += "&#13;"; break;
      default: xml += c;
    }
  }
}

void append_attribute(std::string& xml, std::string_view name, std::string_view value) {
  xml.append(" ").append(name).append("=\"").append(value).append("\"");
}

bool has_operation(const OutputNode& node) {
  return node.operation > merge || std::any_of(node.children.begin(), node.children.end(), has_operation);
}

// What holds around an element, and so needn't be said again.
struct Scope {
  const lys_module* module = nullptr;
  std::uint32_t operation = merge;
  std::size_t indent = 0;
};

void append_element(std::string& xml, const OutputNode& node, const Scope& around) {
  const Definition& definition = *node.definition;
  const Scope inside{definition.compiled->module, node.operation == unstated ? around.operation : node.operation,
                     around.indent + 2};
  const lysc_ident* identity = identity_of(definition, node.value);

  xml.append(around.indent, ' ').append("<").append(definition.name);
  if (inside.module != around.module) append_attribute(xml, "xmlns", definition.ns);
  if (around.module == nullptr && has_operation(node)) append_attribute(xml, "xmlns:nc", netconf_ns);
  if (identity != nullptr)
    append_attribute(xml, std::string("xmlns:") + identity->module->prefix, identity->module->ns);
  if (inside.operation != around.operation) append_attribute(xml, "nc:operation", operation_names[inside.operation]);
  if (node.value.empty() && node.children.empty()) {
    xml += "/>\n";
    return;
  }
  xml += '>';
  if (identity != nullptr) {
    xml.append(identity->module->prefix).append(":").append(identity->name);
  } else if (node.children.empty()) {
    append_text(xml, node.value);
  } else {
    xml += '\n';
    for (const OutputNode& child : node.children) append_element(xml, child, inside);
    xml.append(around.indent, ' ');
  }
  xml.append("</").append(definition.name).append(">\n");
}

}  // namespace

std::string print(const OutputNode& top) {
  std::string xml;
  append_element(xml, top, {});
  return xml;
}

}  // namespace host
