// Translates a whole document into the other model.
#pragma once

#include "output.h"

namespace host {

// Writes the result, and a line of notes for each thing that the other model can't say. The answer is whole, or nothing
// is written and an Error says where and why.
void translate(std::string_view xml, std::ostream& result, std::ostream& notes);

// The two directions. Each calls the module and builds around what it adds the nodes that are the host's business.
void to_native(Element& routing, tqm_output_tree& out);
void to_ietf(Element& ospf, tqm_output_tree& out);

// The types of routing instance that the module knows.
inline constexpr std::string_view vrf_instance = "vrf-routing-instance";
inline constexpr std::string_view default_instance = "default-routing-instance";

}  // namespace host
