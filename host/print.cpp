// The output tree as XML.
#include <algorithm>
#include <ostream>

#include "output.h"

namespace host {
namespace {

// A threshold, not a limit: one long value can take the text past it.
constexpr std::size_t piece_size = 1 << 16;

void append_text(std::string& xml, std::string_view text) {
  for (const char c : text) {
    switch (c) {
      case '&': xml += "&amp;"; break;
      case '<': xml += "&lt;"; break;
      case '>': xml += "&gt;"; break;
      // A parser would read a bare carriage return as a line feed.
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

// The text is collected, which is cheaper than to stream each bit of it, and written a piece at a time.
void append_element(std::ostream& out, std::string& xml, const OutputNode& node, const Scope& around) {
  // Text is only added at the end, so it can be written out in the middle of an element.
  if (xml.size() > piece_size) {
    out << xml;
    xml.clear();
  }
  const Definition& definition = *node.definition;
  const Scope inside{definition.compiled->module, node.operation == unstated ? around.operation : node.operation,
                     around.indent + 2};
  const lysc_ident* identity = identity_of(definition, node.value);

  xml.append(around.indent, ' ').append("<").append(definition.name);
  if (inside.module != around.module) append_attribute(xml, "xmlns", definition.ns);
  // Only the top element has no module around it, so the tree is searched once and the prefix
  // declared for all below.
  if (around.module == nullptr && has_operation(node)) append_attribute(xml, "xmlns:nc", netconf_ns);
  // The prefix is that of the identity's own module, whatever the client wrote, and is declared on
  // the same element.
  if (identity != nullptr)
    append_attribute(xml, std::string("xmlns:") + identity->module->prefix, identity->module->ns);
  // Below a replace, an unstated child says nothing, while one with merge differs and says so.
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
    for (const OutputNode& child : node.children) append_element(out, xml, child, inside);
    xml.append(around.indent, ' ');
  }
  xml.append("</").append(definition.name).append(">\n");
}

}  // namespace

void print(const OutputNode& top, std::ostream& out) {
  std::string xml;
  // The top must be a node of a module, since the root's definition has no compiled node to read.
  // With the empty Scope it states its namespace but leaves out a merge.
  append_element(out, xml, top, {});
  out << xml;
}

}  // namespace host
