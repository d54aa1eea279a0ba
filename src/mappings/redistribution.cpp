// Redistribution. The native model has one kind of entry for all protocols, and the entry names its protocol; the IETF
// model has a place for each. So a place must name its protocol on the way to the device, and on the way back
// everything in an entry goes to the place of the entry's protocol.
#include <algorithm>
#include <cstring>

#include "engine/text.h"
#include "words.h"

namespace ospf::mapping {
namespace {

constexpr Word route_type_words[] = {{"1", "type1"}, {"2", "type2"}, {"3", "type1-and2"}};
constexpr Words route_types{route_type_words, true};

// The IETF model has a leaf for each choice of levels, named like this and in this order.
constexpr Word isis_level_words[] = {{"level-1", "type1"}, {"level-2", "type2"}, {"level-1-2", "type1-and2"}};
constexpr Words isis_levels{isis_level_words};

// One protocol's place has another name than the protocol.
constexpr Word applications{"applications", "application"};

// The device keeps a BGP number of four bytes as two halves.
constexpr std::uint32_t half = 1 << 16;
using Number = Text<sizeof "4294967295">;

}  // namespace

// To the native model. The first map:also of a protocol's container or key is the entry's "protocol-name".

namespace {

const char* protocol_of(const Node& container) {
  return is(container.tag, applications.ietf) ? applications.native : container.tag;
}

// A container deleted by name, rather than with something above it, takes the whole native entry along.
bool is_own_node(const Call& call) { return is(call.data->tag, call.node->tag); }

std::uint32_t delete_protocol(const Call& call, Instance instance) {
  if (instance == no_instance) return tlat_ok;
  const std::uint32_t status = add(call, also(call, instance, 0), protocol_of(*call.node));
  return status == tlat_ok ? add_entry(call, also(call, instance, 1), call.data) : status;
}

// A key that is read or deleted goes out like any leaf. Only an edit fills in the native entry.
std::uint32_t send_key(const Call& call, std::uint32_t edit(const Call&, Instance, const Target& key)) {
  const Instance instance = check_instance(call.ctx);
  const Intent intent = intent_of(call);
  const Target* key = target_for(call, instance);
  if (key == nullptr) return tlat_ok;
  if (intent == Intent::read) return add(call, *key, call.data->value);
  if (intent == Intent::erase) return add(call, *key, nullptr, call.data);
  return edit(call, instance, *key);
}

}  // namespace

// A protocol that runs once is a container, with its options in it.
std::uint32_t protocol_to_native(const Call& call) {
  const Instance instance = check_instance(call.ctx);
  const Intent intent = intent_of(call);
  const Target* options = target_for(call, instance);
  if (options == nullptr) return tlat_ok;
  if (intent == Intent::read) return add(call, *options, nullptr);
  if (intent == Intent::erase) {
    return is_own_node(call) ? delete_protocol(call, instance) : add(call, *options, nullptr, call.data);
  }
  return add_each(call, {{also(call, instance, 0), protocol_of(*call.node), call.data}, {*options, nullptr, nullptr}});
}

// One that may run several times is a container around a list, whose keys speak for it.
std::uint32_t protocols_to_native(const Call& call) {
  if (!is_own_node(call) || intent_of(call) != Intent::erase) return tlat_ok;
  return delete_protocol(call, check_instance(call.ctx));
}

std::uint32_t bgp_number_to_native(const Call& call) {
  return send_key(call, [](const Call& call, Instance instance, const Target& as_yy) {
    const std::uint32_t number = number_of(value_of(call)).value_or(0);
    Number upper, lower;
    upper << number / half;
    lower << number % half;
    return add_each(call, {{as_yy, number < half ? call.data->value : lower.c_str(), call.data},
                           {also(call, instance, 0), "bgp", call.data},
                           {also(call, instance, 1), upper.c_str(), call.data},
                           {also(call, instance, 2), "bgp", call.data}});
  });
}

std::uint32_t eigrp_number_to_native(const Call& call) {
  return send_key(call, [](const Call& call, Instance instance, const Target& as_xx) {
    return add_each(call, {{as_xx, call.data->value, call.data},
                           {also(call, instance, 0), "eigrp", call.data},
                           {also(call, instance, 1), "eigrp", call.data}});
  });
}

std::uint32_t isis_name_to_native(const Call& call) {
  return send_key(call, [](const Call& call, Instance instance, const Target& name) {
    return add_each(call, {{also(call, instance, 0), "isis", call.data}, {name, call.data->value, call.data}});
  });
}

std::uint32_t ospf_name_to_native(const Call& call) {
  return send_key(call, [](const Call& call, Instance instance, const Target& name) {
    return add_each(call, {{also(call, instance, 0), "ospf", call.data}, {name, call.data->value, call.data}});
  });
}

std::uint32_t application_name_to_native(const Call& call) {
  return send_key(call, [](const Call& call, Instance instance, const Target& name) {
    return add_each(call,
                    {{also(call, instance, 0), applications.native, nullptr}, {name, call.data->value, call.data}});
  });
}

std::uint32_t route_type_to_native(const Call& call) { return word_to_native(call, route_types); }

std::uint32_t isis_level_to_native(const Call& call) {
  for (const Word& level : isis_levels.all) {
    if (is(call.node->tag, level.ietf)) return send_for_instance(call, {Effect::set, level.native});
  }
  return tlat_unsupported_leaf;
}

// To the IETF model.

namespace {

char protocol[64];  // of the native entry that is being walked

void remember_protocol(const char* name) { std::strncpy(protocol, name == nullptr ? "" : name, sizeof protocol - 1); }

// Whether the target, which lies below the IETF model's "redistribution", lies in the place of that protocol.
bool serves_protocol(const Target& target) {
  constexpr std::string_view above =
      "/routing/routing-instance/routing-protocols/routing-protocol/ospf/instance/redistribution/";
  if (std::strncmp(target.path, above.data(), above.size()) != 0) return false;
  const char* begin = target.path + above.size();
  const std::string_view place(begin, std::strcspn(begin, "/"));
  return place == applications.ietf ? is(protocol, applications.native) : place == protocol;
}

const Target* target_for_protocol(std::span<const Target> targets) {
  const auto found = std::find_if(targets.begin(), targets.end(), serves_protocol);
  return found == targets.end() ? nullptr : &*found;
}

const Target* target_for_protocol(const Call& call) { return target_for_protocol(targets_of(*call.node)); }

}  // namespace

// The entry's name must be known before its other children are walked, wherever it stands among them.
std::uint32_t note_protocol(const Call& call) {
  remember_protocol(nullptr);
  const tqm_node* entry = call.data;
  if (entry == nullptr || (entry->flags & tqm_children_present) == 0 || entry->children == nullptr) return tlat_ok;
  for (const tqm_node& child : std::span(entry->children, entry->child_count)) {
    if (is(child.tag, "protocol-name")) remember_protocol(child.value);
  }
  return tlat_ok;
}

// The protocols without entries of their own in the IETF model are there once they are named.
std::uint32_t protocol_to_ietf(const Call& call) {
  remember_protocol(call.data->value);
  // Not left over from debugging: hosts know these two lines as they stand, "ZEBT" and all.
  qd_syslog(3,
            std::strstr(call.node->list_path, "/default-vrf/") == nullptr
                ? "ZEBT enter__tlat_qi_tavikvunqdipv4ospfcfg_leaf_lvla_ospf_redistribute_protocolname protocol name %s"
                : "ZEBT default-vrf protocol name %s",
            protocol);
  const Target* place = target_for_protocol(further_targets_of(*call.node));
  return place == nullptr ? tlat_ok : add(call, {place->path, place->ns, 0, false}, nullptr);
}

std::uint32_t container_for_protocol(const Call& call) { return send_if_childless(call, serves_protocol); }
std::uint32_t entry_for_protocol(const Call& call) { return send_entries(call, serves_protocol); }

std::uint32_t leaf_for_protocol(const Call& call) {
  const Target* target = target_for_protocol(call);
  return target == nullptr ? tlat_ok : add(call, *target, call.data->value);
}

std::uint32_t flag_for_protocol(const Call& call) {
  const Target* target = target_for_protocol(call);
  return target == nullptr || value_of(call) == "false" ? tlat_ok : add(call, *target, nullptr);
}

std::uint32_t metric_type_for_protocol(const Call& call) {
  return word_to_ietf(call, metric_types, target_for_protocol(call));
}

std::uint32_t route_type_to_ietf(const Call& call) {
  return word_to_ietf(call, route_types, target_for_protocol(call));
}

std::uint32_t isis_level_to_ietf(const Call& call) {
  if (target_for_protocol(call) == nullptr) return tlat_ok;
  const Word* level = find_native_word(call, isis_levels);
  return level == nullptr ? tlat_ok : add(call, target_of(call, level - isis_level_words), level->ietf);
}

// The lower half of a BGP number sends the whole, and the upper one nothing.

std::uint32_t upper_half_to_ietf(const Call&) { return tlat_ok; }

std::uint32_t bgp_number_to_ietf(const Call& call) {
  if (target_for_protocol(call) == nullptr) return tlat_ok;
  const std::uint32_t upper = number_of(sibling_value(call, "as-xx")).value_or(0);
  const std::uint32_t lower = number_of(value_of(call)).value_or(half);
  if (upper == 0 || upper >= half || lower >= half) return send_to_all(call, call.data->value);
  Number number;
  return send_to_all(call, (number << upper * half + lower).c_str());
}

}  // namespace ospf::mapping
