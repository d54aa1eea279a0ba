// The nodes of the IETF configuration whose native counterpart isn't simply the same value in another place.
#include <cstdio>
#include <cstring>

#include "by_hand.h"
#include "netmask.h"

using namespace ospf;

namespace {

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

std::uint32_t send_instance_enable(const Call& call) {
  const std::string_view type = instance_type(call.ctx);
  const Target* target = type == vrf_instance       ? call.node.targets
                         : type == default_instance ? call.node.targets + 1
                                                    : nullptr;
  return send_leaf(call, target, nullptr, switched(call, nullptr));
}

std::uint32_t send_sham_link_enable(const Call& call) {
  return send_leaf(call, call.node.targets, nullptr, switched(call, nullptr));
}

}  // namespace

// Instances: a VRF is an entry of the native list, the default one a container that is always there.

CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_list_lvla_ospf_instance) {
  say(call.self, message::start);
  const std::string_view type = instance_type(call.ctx);
  if (lacks_arguments(call)) return refuse_arguments(call.self);
  std::uint32_t status = status::ok;
  if (type == vrf_instance) {
    status = add_entry(call, *call.node.targets, if_deleted(call.data));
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
  return map_by(call, send_instance_enable);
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

struct Sibling {
  const char* name;
  const char* read_value;
  const char* changed_value;
};

// Sends a leaf that becomes two: the one that the model names, and a sibling of that.
std::uint32_t send_with_sibling(const Call& call, const char* value, const Sibling& sibling) {
  const Target* target = target_for_instance(call);
  const bool read = reads(call.ctx);
  const bool deleted = !read && tqm_map_is_request_delete(call.data) != 0;
  tqm_node* source = read ? nullptr : call.data;
  std::uint32_t status = status::ok;
  if (target != nullptr) status = add(call, *target, deleted ? nullptr : value, source);
  if (target != nullptr && status == status::ok) {
    char path[250];
    const int parent = static_cast<int>(std::string_view(target->path).rfind('/'));
    std::snprintf(path, sizeof path, "%.*s/%s", parent, target->path, sibling.name);
    Target second = *target;
    second.path = path;
    status = add(call, second, deleted ? nullptr : read ? sibling.read_value : sibling.changed_value, source);
  }
  say(call.self, message::end);
  return status;
}

}  // namespace

// An area that is configured runs.
CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_area_areaid) {
  return send_with_sibling(call, call.data->value, {"running", call.data->value, nullptr});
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
  const char* address = call.data->value;
  const char* netmask = nullptr;
  char text[256], dotted[16];
  if (value_of(call).size() < sizeof text) {  // A longer text is no prefix, and goes out as it is.
    std::strcpy(text, value_of(call).data());
    char* rest = nullptr;
    address = strtok_r(text, "/", &rest);
    netmask = strtok_r(nullptr, "/", &rest);
    if (netmask != nullptr) netmask = length_to_netmask(netmask, dotted);
  }
  return send_with_sibling(call, address, {"netmask", netmask, netmask});
}

CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_virtuallink_enable) {
  return send_for_instance(call, switched(call, nullptr));
}

CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_interface_enable) {
  return send_for_instance(call, switched(call, nullptr));
}

CALLBACK_BY_HAND(tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_shamlink_enable) {
  return map_by(call, send_sham_link_enable);
}
