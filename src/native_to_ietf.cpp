// The native nodes whose IETF counterpart isn't simply the same value in another place. Each stands twice in the native
// model, in a VRF and in the default VRF, and does the same in both.
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <optional>
#include <span>

#include "by_hand.h"
#include "netmask.h"
#include "redistribution.h"

using namespace ospf;
using namespace std::string_view_literals;

#define NATIVE(name) tlat_qi_ietf_ospf_tavikvunqdipv4ospfcfg_##name
#define GENERATED(name) __tlat_qi_ietf_ospf_tavikvunqdipv4ospfcfg_##name

namespace {

// Constants. What the device says by a leaf's being there, or by one special value, the IETF model says by a value.

std::uint32_t send_true(const Call& call) { return add(call, *call.node.targets, "true", nullptr); }
std::uint32_t send_stub(const Call& call) { return add(call, *call.node.targets, "stub", nullptr); }
std::uint32_t send_support_role(const Call& call) {
  return add(call, *call.node.targets, value_of(call) == "never" ? "false" : "true", nullptr);
}

// Conversions from one word to another. A value that isn't among the words has no counterpart.

struct Conversion {
  std::string_view native;
  const char* ietf;
};

constexpr std::size_t word_size = 10;
constexpr std::size_t long_word_size = 12;  // one more than the longest word needs: a longer value is never cut to it

constexpr Conversion metric_types[] = {{"type1", "1"}, {"type2", "2"}};
constexpr Conversion route_types[] = {{"type1", "1"}, {"type2", "2"}, {"type1-and2", "3"}};
constexpr Conversion isis_levels[] = {{"type1", "level-1"}, {"type2", "level-2"}, {"type1-and2", "level-1-2"}};
constexpr Conversion adjacency_changes[] = {{"suppress", "disable"}, {"detail", "detail"}, {"brief", "true"}};

const Conversion* find_conversion(const Call& call, std::span<const Conversion> conversions, std::size_t size) {
  if (call.data->value == nullptr) return nullptr;
  char word[long_word_size];
  tqm_strcpy_s(call.self.name, word, size, call.data->value);
  for (const Conversion& conversion : conversions) {
    if (conversion.native == word) return &conversion;
  }
  return nullptr;
}

std::uint32_t send_converted(const Call& call, const Target* target, std::span<const Conversion> conversions,
                             std::size_t size) {
  const Conversion* conversion = find_conversion(call, conversions, size);
  if (conversion == nullptr) return status::ok;
  char word[word_size];
  tqm_strcpy_s(call.self.name, word, sizeof word, conversion->ietf);
  return target == nullptr ? status::ok : add(call, *target, word, nullptr);
}

std::uint32_t send_metric_type(const Call& call) {
  return send_converted(call, call.node.targets, metric_types, word_size);
}
std::uint32_t send_adjacency_changes(const Call& call) {
  return send_converted(call, call.node.targets, adjacency_changes, word_size);
}

// Values made of two leaves of one entry.

// Another leaf of the entry whose key is being mapped.
const char* sibling_value(const Call& call, const char* leaf) {
  const char* text = nullptr;
  tqm_map_get_node_info(call.ctx, call.node.list_path, leaf, &text);
  return text;
}

std::uint32_t send_prefix(const Call& call) {
  const char* netmask = sibling_value(call, "netmask");
  if (netmask == nullptr || *netmask == '\0' || value_of(call).empty()) return status::ok;
  char prefix[100], length[16];
  tqm_strcpy_s(call.self.name, prefix, sizeof prefix, call.data->value);
  __strcat_to_buf(sizeof prefix, prefix, "/");
  std::strncat(prefix, netmask_to_length(netmask, length), sizeof prefix - 1 - std::strlen(prefix));
  return add(call, *call.node.targets, prefix, nullptr);
}

// Redistribution.

char protocol[64];

void remember_protocol(const char* name) {
  std::strncpy(protocol, name == nullptr ? "" : name, sizeof protocol);
  protocol[sizeof protocol - 1] = '\0';
}

const Target* target_for_protocol(const Call& call) {
  const std::span targets(call.node.targets, call.node.target_count);
  const auto found = std::find_if(targets.begin(), targets.end(), serves_protocol);
  return found == targets.end() ? nullptr : &*found;
}

std::uint32_t send_for_protocol(const Call& call) {
  const Target* target = target_for_protocol(call);
  return target == nullptr ? status::ok : add(call, *target, call.data->value, nullptr);
}

std::uint32_t send_flag_for_protocol(const Call& call) {
  const Target* target = target_for_protocol(call);
  return target == nullptr || value_of(call) == "false" ? status::ok : add(call, *target, nullptr, nullptr);
}

std::uint32_t send_metric_type_for_protocol(const Call& call) {
  return send_converted(call, target_for_protocol(call), metric_types, word_size);
}

std::uint32_t send_route_type_for_protocol(const Call& call) {
  return send_converted(call, target_for_protocol(call), route_types, long_word_size);
}

// The IETF model has a leaf for each choice of levels.
std::uint32_t send_isis_levels(const Call& call) {
  if (target_for_protocol(call) == nullptr) return status::ok;
  const Conversion* level = find_conversion(call, isis_levels, long_word_size);
  return level == nullptr ? status::ok : add(call, call.node.targets[level - isis_levels], level->ietf, nullptr);
}

// The two halves of a BGP number make one. The lower half sends it, and the upper one nothing.
std::uint32_t send_nothing(const Call&) { return status::ok; }

std::uint32_t send_bgp_number(const Call& call) {
  if (target_for_protocol(call) == nullptr) return status::ok;
  const char* text = sibling_value(call, "as-xx");
  const std::optional<std::uint32_t> upper = number_of(text == nullptr ? "" : text);
  const std::optional<std::uint32_t> lower = number_of(value_of(call));
  const char* value = call.data->value;
  char number[11];
  if (upper && lower && *upper > 0 && *upper < 65536 && *lower < 65536) {
    std::snprintf(number, sizeof number, "%u", *upper << 16 | *lower);
    value = number;
  }
  std::uint32_t status = status::ok;
  for (int i = 0; i < call.node.target_count; ++i) status = add(call, call.node.targets[i], value, nullptr);
  return status;
}

// The protocols without entries of their own in the IETF model are there once they are named.
std::uint32_t send_protocol_name(const Call& call) {
  remember_protocol(call.data->value);
  qd_syslog(3,
            call.node.letter == 'a'
                ? "ZEBT enter__tlat_qi_tavikvunqdipv4ospfcfg_leaf_lvla_ospf_redistribute_protocolname"
                  " protocol name %s"
                : "ZEBT default-vrf protocol name %s",
            protocol);
  const Node& options =
      nodes[row::NATIVE(cont_lvla_ospf_redistribute_connectedorstaticorpoldorsubscriberormobileorrip)];
  const std::span containers(options.targets, options.target_count);
  const auto found = std::find_if(containers.begin(), containers.end(), serves_protocol);
  if (found == containers.end()) return status::ok;
  Target container = *found;
  container.flags = 0;
  return add(call, container, nullptr, nullptr);
}

// The entry's name must be known before its other children are walked, wherever it stands among them.
void remember_protocol_of(const tqm_node* entry) {
  remember_protocol(nullptr);
  if (entry == nullptr || (entry->flags & tqm_children_present) == 0 || entry->children == nullptr) return;
  for (const tqm_node& child : std::span(entry->children, entry->child_count)) {
    if (child.tag != nullptr && std::strcmp(child.tag, "protocol-name") == 0) remember_protocol(child.value);
  }
}

}  // namespace

bool ospf::serves_protocol(const Target& target) {
  constexpr std::string_view redistribution = "/redistribution/";
  const char* found = std::strstr(target.path, redistribution.data());
  if (found == nullptr) return false;
  std::string_view place = found + redistribution.size();
  place = place.substr(0, place.find('/'));
  // One protocol's place has another name than the protocol.
  return place == "applications" ? protocol == "application"sv : protocol == place;
}

#define LEAF(letter, words, body) \
  CALLBACK_BY_HAND(NATIVE(leaf_lvl##letter##_ospf_##words)) { return map_by(call, body); }
#define LEAVES(words, body) LEAF(a, words, body) LEAF(b, words, body)

LEAVES(nsf_ietf, send_true)
LEAVES(nsf_ietfsupportrole, send_support_role)
LEAVES(nsf_ietfstrictlsachecking, send_true)
LEAVES(areaaddress_stub, send_stub)
LEAF(a, arearange_address, send_prefix)
LEAF(c, arearange_address, send_prefix)
LEAVES(prefixandnetmask_prefix, send_prefix)
LEAVES(defaultinformation_metrictype, send_metric_type)
LEAF(a, vrf_adjacencychanges, send_adjacency_changes)
LEAF(a, defaultvrf_adjacencychanges, send_adjacency_changes)

#define REDISTRIBUTION_OPTIONS(entry)                                \
  LEAVES(entry##_defaultredistributedroutemetric, send_for_protocol) \
  LEAVES(entry##_tag, send_for_protocol)                             \
  LEAVES(entry##_metrictype, send_metric_type_for_protocol)          \
  LEAVES(entry##_routepolicyname, send_for_protocol)                 \
  LEAVES(entry##_ospfnssaonly, send_flag_for_protocol)

REDISTRIBUTION_OPTIONS(connectedorstaticorpoldorsubscriberormobileorrip)
REDISTRIBUTION_OPTIONS(applicationorisisorospf)
REDISTRIBUTION_OPTIONS(bgp)
REDISTRIBUTION_OPTIONS(eigrp)
LEAVES(redistribute_protocolname, send_protocol_name)
LEAVES(applicationorisisorospf_instancename, send_for_protocol)
LEAVES(applicationorisisorospf_isislevels, send_isis_levels)
LEAVES(applicationorisisorospf_ospfinternal, send_flag_for_protocol)
LEAVES(applicationorisisorospf_ospfexternal, send_route_type_for_protocol)
LEAVES(applicationorisisorospf_ospfnssalevel, send_route_type_for_protocol)
LEAVES(bgp_asxx, send_nothing)
LEAVES(bgp_asyy, send_bgp_number)
LEAVES(eigrp_asxx, send_for_protocol)

#define REDISTRIBUTE_ENTRY(letter)                                                        \
  EXPORTED Callback GENERATED(list_lvl##letter##_ospf_redistributes_redistribute);        \
  EXPORTED std::uint32_t NATIVE(list_lvl##letter##_ospf_redistributes_redistribute)(      \
      tqm_map_ctx * ctx, tqm_node * data, tqm_output_tree * out) {                        \
    remember_protocol_of(data);                                                           \
    return GENERATED(list_lvl##letter##_ospf_redistributes_redistribute)(ctx, data, out); \
  }

REDISTRIBUTE_ENTRY(a)
REDISTRIBUTE_ENTRY(b)
