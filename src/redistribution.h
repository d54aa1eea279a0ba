// Redistribution. The native model has one kind of entry for all protocols, and the entry names its protocol; the IETF
// model has a place for each. So everything in an entry goes to the place of the entry's protocol.
#pragma once

#include "schema.h"

namespace ospf {

// Whether the target lies in the place of the protocol that the entry being walked names.
bool serves_protocol(const Target& target);

}  // namespace ospf
