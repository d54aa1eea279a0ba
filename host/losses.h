// Nothing disappears in silence. After the translation, each element of the request is asked what came of it.
#pragma once

#include <iosfwd>

#include "document.h"

namespace host {

// An operation that would be lost fails the request: its answer would be success, and the device as it was.
void check_operations(const Element& element);

// Names the topmost elements below which nothing was translated.
void name_losses(const Element& element, std::ostream& notes);

}  // namespace host
