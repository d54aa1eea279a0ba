// A mapping takes its node's targets by their order, so it must be given as many as it counts on. The generator holds
// the models against this table, and a model can name only the mappings that stand here.
#pragma once

#include <string_view>

namespace ospf::mapping {

struct Needs {
  std::string_view function;
  int targets;      // of map:to
  int further = 0;  // of map:also
};

inline constexpr int pair = 2;   // one in each kind of routing instance
inline constexpr int some = -1;  // one or more

inline constexpr Needs needs[] = {
    // areas.cpp
    {"run_area", pair, pair},
    {"area_type_to_native", pair},
    {"area_type_to_ietf", 1},
    // graceful_restart.cpp
    {"restart_to_native", pair},
    {"helper_to_native", pair},
    {"helper_to_ietf", 1},
    // instances.cpp
    {"open_instance", 1, 1},
    {"name_vrf", 1},
    {"start_instance", pair},
    // prefixes.cpp
    {"split_prefix", pair, pair},
    {"join_prefix", some},
    // redistribution.cpp
    {"protocol_to_native", pair, 2 * pair},
    {"protocols_to_native", 0, 2 * pair},
    {"bgp_number_to_native", pair, 3 * pair},
    {"eigrp_number_to_native", pair, 2 * pair},
    {"isis_name_to_native", pair, pair},
    {"ospf_name_to_native", pair, pair},
    {"application_name_to_native", pair, pair},
    {"route_type_to_native", pair},
    {"isis_level_to_native", pair},
    {"note_protocol", 0},
    {"protocol_to_ietf", 0, some},
    {"container_for_protocol", some},
    {"entry_for_protocol", some},
    {"leaf_for_protocol", some},
    {"flag_for_protocol", some},
    {"metric_type_for_protocol", some},
    {"route_type_to_ietf", 1},
    {"isis_level_to_ietf", 3},
    {"upper_half_to_ietf", 0},
    {"bgp_number_to_ietf", some},
    // switches.cpp
    {"switch_on", pair},
    {"switch_on_in_place", 1},
    {"switch_to_true", pair},
    {"always_true", 1},
    // words.cpp
    {"metric_type_to_native", pair},
    {"metric_type_to_ietf", 1},
    {"adjacency_changes_to_native", pair},
    {"adjacency_changes_to_ietf", 1},
};

}  // namespace ospf::mapping
