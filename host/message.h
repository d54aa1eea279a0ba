// What a client is told. A message is one line of bounded length, whatever the document holds.
#pragma once

#include <stdexcept>

#include "document.h"

namespace host {

// The element's line, its path with keys, and the text. Keys are all that it tells of values: any other may be a
// password.
std::string message_on(const Element& element, std::string_view text);

// Why a request fails as a whole.
struct Error : std::runtime_error {
  using std::runtime_error::runtime_error;
  Error(const Element& element, std::string_view text) : std::runtime_error(message_on(element, text)) {}
};

}  // namespace host
