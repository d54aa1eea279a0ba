/*
 * Feeds a whole XML text to expat, whose callbacks build the tree of elements and look each one up
 * in the models as it opens. They share a Reader: start_element puts the element's namespaces in
 * force and moves at down to it, read_text fills it, and end_element checks it and moves back up.
 * The first error stops the parser and is thrown once expat has returned. What was read by then
 * stays in the caller's document.
 */
#include "document.h"

#include <expat.h>

#include <algorithm>
#include <exception>
#include <map>
#include <memory>

#include "message.h"

namespace host {
namespace {

constexpr std::size_t deepest = 64;       // the models need less than half of it
constexpr std::size_t largest = 1 << 29;  // the parser counts bytes in an int

// Namespaces. The parser could resolve them, but it would spell out a long one anew for every name in it.

using Bindings = std::vector<std::string>;  // the namespaces that a prefix stands for, the one in force last

struct Reader {
  XML_Parser parser = nullptr;
  Element* at = nullptr;
  std::map<std::string, Bindings, std::less<>> prefixes;
  // The pointers hold because a map doesn't move its values and no prefix is erased, only its
  // bindings are popped.
  std::vector<std::vector<Bindings*>> declared;  // by each of the open elements
  std::exception_ptr error;
};

bool is_declaration(std::string_view attribute) { return attribute == "xmlns" || attribute.starts_with("xmlns:"); }

void declare_namespaces(Reader& reader, const char** attributes) {
  // An entry is added even for an element that declares nothing, so that end_element can take one
  // off each time and the size is the depth.
  std::vector<Bindings*>& declared = reader.declared.emplace_back();
  for (; *attributes != nullptr; attributes += 2) {
    const std::string_view attribute = attributes[0];
    if (!is_declaration(attribute)) continue;
    declared.push_back(&reader.prefixes[std::string(attribute == "xmlns" ? "" : without_prefix(attribute))]);
    declared.back()->emplace_back(attributes[1]);
  }
}

void forget_namespaces(Reader& reader) {
  for (Bindings* bindings : reader.declared.back()) bindings->pop_back();
  reader.declared.pop_back();
}

[[noreturn]] void refuse_as_xml(const Reader& reader, XML_Error error) {
  throw Error("line " + std::to_string(XML_GetCurrentLineNumber(reader.parser)) +
              ": not XML: " + XML_ErrorString(error));
}

std::string_view namespace_of(const Reader& reader, std::string_view name) {
  const std::size_t colon = name.find(':');
  const auto found = reader.prefixes.find(colon == name.npos ? "" : name.substr(0, colon));
  // A prefix whose scope has closed stays in the map without bindings, hence the second test. An
  // xmlns="" binds the empty string, which puts unprefixed names back in no namespace.
  if (found != reader.prefixes.end() && !found->second.empty()) return found->second.back();
  if (colon != name.npos) refuse_as_xml(reader, XML_ERROR_UNBOUND_PREFIX);
  return {};
}

// Elements.

Element& append_element(Element& parent, std::string_view ns, std::string_view name) {
  Element& element = parent.children.emplace_back();
  element.name = name;
  element.parent = &parent;
  // Below an element that the models don't know there is nothing to look up, so its content stays
  // without a definition and isn't marked foreign.
  const Definition* around = parent.parent == nullptr ? &root_definition() : parent.definition;
  if (around == nullptr) return element;
  const Definition* definition = child_of(*around, name);
  if (definition == nullptr || definition->ns != ns) {
    element.foreign = around->ns != ns;
    return element;
  }
  element.definition = definition;
  element.keys.resize(definition->key_count);
  // The first of repeated keys counts. The index must be below the key count of the list, to which
  // keys was sized when the entry was appended.
  if (is_key(definition) && parent.keys[definition->index] == nullptr) parent.keys[definition->index] = &element;
  return element;
}

void read_attribute(Reader& reader, std::string_view attribute, std::string_view value) {
  Element& element = *reader.at;
  if (element.parent == nullptr) throw Error(element, "the configuration as a whole takes no attributes");
  if (!attribute.ends_with(":operation") || namespace_of(reader, attribute) != netconf_ns) {
    throw Error(element, "has an attribute other than NETCONF's operation");
  }
  // The parser refuses a repeated name, but not a:operation beside b:operation with both prefixes
  // bound to the same namespace.
  if (element.operation != unstated) refuse_as_xml(reader, XML_ERROR_DUPLICATE_ATTRIBUTE);
  // Names before merge aren't accepted from a client, but the distance is taken from the start of
  // the array, as operations are indexes into it.
  const auto known = std::find(std::begin(operation_names) + merge, std::end(operation_names), value);
  if (known == std::end(operation_names)) throw Error(element, "has an unknown operation");
  element.operation = static_cast<std::uint32_t>(known - std::begin(operation_names));
}

void start_element(Reader& reader, const char* full_name, const char** attributes) {
  declare_namespaces(reader, attributes);
  const std::string_view ns = namespace_of(reader, full_name);
  const std::string_view name = without_prefix(full_name);
  const std::size_t depth = reader.declared.size();
  // A wrapper gets no element of its own: at stays on the document, so its children become the top
  // ones, and an attribute other than a declaration is refused.
  const bool wrapper = depth == 1 && (ns == netconf_ns || ns.empty()) && (name == "config" || name == "data");
  if (!wrapper) reader.at = &append_element(*reader.at, ns, name);

  Element& element = *reader.at;
  element.line = XML_GetCurrentLineNumber(reader.parser);
  if (depth > deepest) throw Error(element, "is nested too deeply");
  if (!wrapper && element.parent->parent == nullptr && element.definition == nullptr) {
    throw Error(element, "neither the IETF routing configuration nor the native OSPF configuration");
  }
  for (; *attributes != nullptr; attributes += 2) {
    if (!is_declaration(attributes[0])) read_attribute(reader, attributes[0], attributes[1]);
  }
}

void read_text(Reader& reader, const char* characters, int length) {
  const std::string_view text(characters, static_cast<std::size_t>(length));
  Element& element = *reader.at;
  if (is_leaf(element.definition)) {
    // The parser may hand over one text in several calls, so it is appended.
    element.value += text;
  } else if (!is_blank(text) && (element.definition != nullptr || element.parent == nullptr)) {
    throw Error(element, "has text where only elements may stand");
  }
}

// Blanks around a value are layout. In a string on one line they aren't: it may be a password.
void trim(Element& leaf) {
  std::string& value = leaf.value;
  if (has_type(leaf.definition, LY_TYPE_STRING) && value.find('\n') == value.npos) return;
  // For a value of blanks alone, npos + 1 is 0 and everything goes.
  value.erase(value.find_last_not_of(blanks) + 1);
  value.erase(0, value.find_first_not_of(blanks));
}

void end_element(Reader& reader, const char*) {
  forget_namespaces(reader);
  Element& element = *reader.at;
  if (is_leaf(element.definition)) {
    trim(element);
    if (!element.children.empty()) throw Error(element, "has elements where only text may stand");
  }
  if (element.parent != nullptr) reader.at = element.parent;
}

void refuse_document_type(Reader& reader, const char*, const char*, const char*, int) {
  reader.at->line = XML_GetCurrentLineNumber(reader.parser);
  throw Error(*reader.at, "a document type isn't accepted");
}

// Nothing can be thrown through the parser, so an error is kept until the parser has returned.
template <auto handler, class... Arguments>
void guarded(void* data, Arguments... arguments) {
  Reader& reader = *static_cast<Reader*>(data);
  try {
    // A stopped parser may still make a few calls. They are passed over, and the first error
    // stays.
    if (!reader.error) handler(reader, arguments...);
  } catch (...) {
    reader.error = std::current_exception();
    XML_StopParser(reader.parser, XML_FALSE);
  }
}

}  // namespace

void read_document(std::string_view xml, Element& document) {
  if (xml.size() > largest) throw Error("the document is larger than " + std::to_string(largest >> 20) + " MiB");
  const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser(XML_ParserCreate(nullptr), XML_ParserFree);
  Reader reader;
  reader.parser = parser.get();
  reader.at = &document;
  XML_SetUserData(reader.parser, &reader);
  XML_SetElementHandler(reader.parser, guarded<start_element>, guarded<end_element>);
  XML_SetCharacterDataHandler(reader.parser, guarded<read_text>);
  XML_SetStartDoctypeDeclHandler(reader.parser, guarded<refuse_document_type>);
  // In one piece: the parser reads a tag that reaches over several pieces again with each of them.
  const XML_Status status = XML_Parse(reader.parser, xml.data(), static_cast<int>(xml.size()), XML_TRUE);
  // Asked first, since a stopped parser also reports a failure, which would hide the real one.
  if (reader.error) std::rethrow_exception(reader.error);
  if (status != XML_STATUS_OK) refuse_as_xml(reader, XML_GetErrorCode(reader.parser));
}

void mark_translated(Element* element) {
  // Counts on a marked element having all those around it marked too, so the walk can end at the
  // first one.
  for (; element != nullptr && !element->translated; element = element->parent) element->translated = true;
}

}  // namespace host
