// The nodes of the IETF configuration whose native counterpart isn't simply the same value in another place.
#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstring>

#include "by_hand.h"

using namespace ospf;

namespace {

std::string_view value_of(const Call& call) { return call.data->value == nullptr ? "" : call.data->value; }

// A leaf whose place the routing instance chooses. Reading asks for its value as it stands.
std::uint32_t send_for_instance(const Call& call, const Change& change) {
  const std::uint32_t status = send_leaf(call, target_for_instance(call), call.data->value, change);
  say(call.self, message::end);
  return status;
}

// A native leaf that switches something on by being there, whatever it holds: "false" takes it away.
Change switched(const Call& call, const char* on) {
  return {value_of(call) == "false" ? Effect::remove : Effect::set, on};
}

}  // namespace

// Instances: a VRF is an entry of the native list, the default one a container that is always there.

CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_list_lvla_ospf_instance) {
  say(call.self, message::start);
  const std::string_view type = instance_type(call.ctx);
  if (lacks_arguments(call)) return refuse_arguments(call.self);
  std::uint32_t status = status::ok;
  if (type == vrf_instance) {
    tqm_node* source = tqm_map_is_request_delete(call.data) != 0 ? call.data : nullptr;
    status = add_entry(call, *call.node.targets, source);
  } else if (type == default_instance && tqm_map_is_request_delete(call.data) != 0) {
    const Target& default_vrf = nodes[row::tlat_iq_ietf_ospf_ietfospf_cont_lvla_ospf].targets[1];
    status = add(call, default_vrf, nullptr, call.data);
  }
  say(call.self, message::end);
  return status;
}

CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_instance_af) {
  say(call.self, message::start);
  const std::string_view type = instance_type(call.ctx);
  if (lacks_arguments(call)) return refuse_arguments(call.self);
  std::uint32_t status = status::ok;
  if (type == vrf_instance) {
    status = add(call, *call.node.targets, call.data->value, reads(call.ctx) ? nullptr : call.data);
  }
  say(call.self, message::end);
  return status;
}

CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_instance_enable) {
  say(call.self, message::start);
  if (lacks_arguments(call)) return refuse_arguments(call.self);
  const std::string_view type = instance_type(call.ctx);
  const Target* target = type == vrf_instance       ? call.node.targets
                         : type == default_instance ? call.node.targets + 1
                                                    : nullptr;
  const std::uint32_t status = send_leaf(call, target, nullptr, switched(call, nullptr));
  say(call.self, message::end);
  return status;
}

// Graceful restart and MPLS.

CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_gracefulrestart_enable) {
  return send_for_instance(call, switched(call, "all"));
}

// Helping is what a router does unless told never to.
CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_gracefulrestart_helperenable) {
  return send_for_instance(call, {value_of(call) == "false" ? Effect::set : Effect::remove, "never"});
}

CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_gracefulrestart_helperstrictlsachecking) {
  return send_for_instance(call, switched(call, nullptr));
}

CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_ldp_autoconfig) {
  return send_for_instance(call, switched(call, nullptr));
}

// Areas and what runs in them.

namespace {

// Sends a leaf that becomes two: the one that the model names, and a sibling of that.
std::uint32_t send_with_sibling(const Call& call, const char* value, const char* sibling, const char* sibling_value) {
  const Target* target = target_for_instance(call);
  tqm_node* source = reads(call.ctx) ? nullptr : call.data;
  const bool deleted = source != nullptr && tqm_map_is_request_delete(source) != 0;
  std::uint32_t status = status::ok;
  if (target != nullptr) status = add(call, *target, deleted ? nullptr : value, source);
  if (target != nullptr && status == status::ok) {
    char path[250];
    const int parent = static_cast<int>(std::string_view(target->path).rfind('/'));
    std::snprintf(path, sizeof path, "%.*s/%s", parent, target->path, sibling);
    Target second = *target;
    second.path = path;
    status = add(call, second, deleted ? nullptr : sibling_value, source);
  }
  say(call.self, message::end);
  return status;
}

// Takes the next run of characters other than "/" off the text.
std::string_view take_piece(std::string_view& text) {
  text.remove_prefix(std::min(text.find_first_not_of('/'), text.size()));
  const std::string_view piece = text.substr(0, text.find('/'));
  text.remove_prefix(piece.size());
  return piece;
}

// Writes a prefix length as the netmask that it stands for, and any other text as it is.
void write_netmask(std::string_view length, char* netmask, std::size_t size) {
  unsigned bits = 0;
  const auto [end, error] = std::from_chars(length.data(), length.data() + length.size(), bits);
  if (error == std::errc() && end == length.data() + length.size() && bits <= 32) {
    const std::uint32_t mask = bits == 0 ? 0 : ~std::uint32_t{0} << (32 - bits);
    std::snprintf(netmask, size, "%u.%u.%u.%u", mask >> 24, mask >> 16 & 255, mask >> 8 & 255, mask & 255);
  } else {
    std::snprintf(netmask, size, "%.*s", static_cast<int>(length.size()), length.data());
  }
}

}  // namespace

// An area that is configured runs.
CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_area_areaid) {
  return send_with_sibling(call, call.data->value, "running", reads(call.ctx) ? call.data->value : nullptr);
}

// The native model knows a stub area as a leaf of its own. It says nothing of the other types, and a request for one of
// them must not leave the area what it was.
CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_area_areatype) {
  const std::string_view value = value_of(call);
  const std::string_view type = value.substr(value.rfind(':') + 1);
  const Effect effect = type == "stub" ? Effect::set : type == "normal" ? Effect::remove : Effect::refuse;
  return send_for_instance(call, {effect, "true"});
}

CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_range_prefix) {
  std::string_view prefix = value_of(call);
  const std::string_view address = take_piece(prefix);
  const std::string_view length = take_piece(prefix);
  char address_text[128], netmask_text[128];
  if (std::max(address.size(), length.size()) >= sizeof address_text) {  // no prefix is that long
    say(call.self, message::end);
    return status::unsupported_leaf;
  }
  std::snprintf(address_text, sizeof address_text, "%.*s", static_cast<int>(address.size()), address.data());
  write_netmask(length, netmask_text, sizeof netmask_text);
  return send_with_sibling(call, address.empty() ? nullptr : address_text, "netmask",
                           length.empty() ? nullptr : netmask_text);
}

CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_virtuallink_enable) {
  return send_for_instance(call, switched(call, nullptr));
}

CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_interface_enable) {
  return send_for_instance(call, switched(call, nullptr));
}

CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_shamlink_enable) {
  say(call.self, message::start);
  if (lacks_arguments(call)) return refuse_arguments(call.self);
  const std::uint32_t status = send_leaf(call, call.node.targets, nullptr, switched(call, nullptr));
  say(call.self, message::end);
  return status;
}
