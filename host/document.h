// What a client sends: XML, read into elements that know their place in the models.
#pragma once

#include <list>

#include "models.h"
#include "operation.h"

namespace host {

struct Element {
  std::string name;  // a copy of its own: by its address the host knows which element the module looks at
  std::string value;
  const Definition* definition = nullptr;  // none if the models don't know this name in this namespace
  bool foreign = false;                    // unknown, and of another namespace than its parent
  std::uint32_t operation = unstated;      // as it says itself, not what it has from above
  unsigned long line = 0;
  Element* parent = nullptr;  // none for the document
  std::list<Element> children;
  std::vector<const Element*> keys;  // of a list entry, in the model's order; none for one that is missing
  std::vector<tqm_node> request;     // the children as the module sees them

  // What came of it.
  bool translated = false;   // there is something in the other model, from here or from below
  bool carried_out = false;  // its operation has gone over to something there
  bool misfit = false;       // the other model's type doesn't allow its value
};

// Reads the XML into the children of the document.
void read_document(std::string_view xml, Element& document);

void mark_translated(Element* element);  // and those around it

inline constexpr std::string_view blanks = " \t\r\n";
inline bool is_blank(std::string_view text) { return text.find_first_not_of(blanks) == text.npos; }

}  // namespace host
