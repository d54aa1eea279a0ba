// What the module says to its host, step by step. The host relies on every call, its arguments and its order.
#include <gtest/gtest.h>
#include <tlat_ietf_ospf.h>

#include <deque>

#include "../host/host.h"

namespace {

constexpr const char* ietf_ns = "urn:ietf:params:xml:ns:yang:ietf-ospf";
constexpr const char* native_ns = "http://tavik.example/ns/yang/Tavik-VUN-QD-ipv4-ospf-cfg";
constexpr const char* ietf_entry = "tlat_iq_ietf_ospf_ietfospf_augment_lvla_routing_protocol";
constexpr const char* native_entry = "tlat_qi_ietf_ospf_tavikvunqdipv4ospfcfg_lvla_ospf";

// Requests, written as they are nested. Their texts and children live as long as the test program.

tqm_node leaf(const char* tag, const char* value = nullptr) {
  tqm_node node{};
  node.tag = tag;
  node.value = value;
  node.ns = ietf_ns;
  if (value != nullptr) node.flags |= tqm_has_value;
  return node;
}

tqm_node node(const char* tag, std::vector<tqm_node> children) {
  static std::deque<std::vector<tqm_node>> arrays;
  tqm_node node = leaf(tag);
  std::vector<tqm_node>& kept = arrays.emplace_back(std::move(children));
  node.children = kept.data();
  node.child_count = static_cast<std::uint32_t>(kept.size());
  node.flags |= tqm_children_present;
  return node;
}

tqm_node with(tqm_node node, std::uint32_t operation) {
  node.operation = operation;
  node.flags |= tqm_operation_set;
  return node;
}

tqm_node in(const char* ns, tqm_node node) {
  node.ns = ns;
  for (std::uint32_t i = 0; i < node.child_count; ++i) node.children[i] = in(ns, node.children[i]);
  return node;
}

struct Host {
  const char* entry = ietf_entry;
  std::uint32_t request_type = 1;
  const char* instance_type = "vrf-routing-instance";
  unsigned fail_at = 0;
  bool trace = false;
};

struct Answer {
  std::uint32_t status;
  std::vector<std::string> calls;  // but for the questions whether a line is wanted
  std::string error;
  std::string error_tag;
};

Answer ask(tqm_node& top, const Host& host = {}) {
  tqm_node routing = leaf("routing");
  tqm_node instance = node("routing-instance", {leaf("name", "blue"), leaf("type", host.instance_type)});
  host::Context call({&routing, &instance}, host.request_type);
  Answer answer;
  call.watch = [&](const std::string& line) {
    if (!line.starts_with("should log")) answer.calls.push_back(line);
  };
  call.fail_at = host.fail_at;
  call.fail_status = 77;
  call._debug_ctx.trace_enabled = host.trace;
  tqm_output_tree out;
  answer.status = host::entry_point(host.entry)(&call, &top, &out);
  answer.error = call.error;
  if (call.record.error_tag != nullptr) answer.error_tag = call.record.error_tag;
  return answer;
}

std::vector<std::string> those_with(std::string_view start, const std::vector<std::string>& calls) {
  std::vector<std::string> result;
  std::copy_if(calls.begin(), calls.end(), std::back_inserter(result),
               [&](const std::string& call) { return call.starts_with(start); });
  return result;
}

tqm_node ospf_with_area(std::vector<tqm_node> area) {
  return node("ospf", {node("instance", {leaf("af", "blue"), node("areas", {node("area", std::move(area))})})});
}

// The walk.

TEST(Walk, TellsTheHostEachStepOfAnEdit) {
  tqm_node ospf = node("ospf", {node("instance", {leaf("af", "blue"), leaf("router-id", "192.0.2.1")})});
  const std::vector<std::string> expected = {
      "match ospf ospf",
      "push ospf 1",
      "info /routing/routing-instance type",
      "is delete ospf",
      "add /ospf/processes/process/vrfs",
      "match instance all-instances-inherit",
      "match instance operation-mode",
      "match instance instance",
      "push instance 2",
      "list /rt:routing/rt:routing-instance/rt:routing-protocols/rt:routing-protocol/ospf/instance",
      "is add af",
      "match af af",
      "info /routing/routing-instance type",
      "is delete instance",
      "add entry /ospf/processes/process/vrfs/vrf",
      "match af af",
      "is delete af",
      "info /routing/routing-instance type",
      "add /ospf/processes/process/vrfs/vrf/vrf-name = blue from af",
      "match router-id af",
      "match router-id router-id",
      "info /routing/routing-instance type",
      "is delete router-id",
      "add /ospf/processes/process/vrfs/vrf/router-id = 192.0.2.1 from router-id",
      "pop instance",
      "pop ospf",
      "is delete ospf",
  };
  const Answer answer = ask(ospf);
  EXPECT_EQ(answer.status, 0u);
  EXPECT_EQ(answer.calls, expected);
}

TEST(Walk, TellsTheHostEachStepOfANativeConfiguration) {
  tqm_node ospf = in(native_ns, node("ospf", {node("processes", {node("process", {leaf("nsr", "true")})})}));
  const std::vector<std::string> expected = {
      "push ospf 1",
      "match processes processes",
      "push processes 1",
      "match process process",
      "push process 2",
      "list /ospf/processes/process",
      "is delete process",
      "add entry /routing/routing-instance/routing-protocols/routing-protocol",
      "output process",
      "match nsr snmp",
      "match nsr distribute",
      "match nsr vrfs",
      "match nsr default-vrf",
      "match nsr start",
      "match nsr nsr",
      "add /routing/routing-instance/routing-protocols/routing-protocol/ospf/instance/nsr/enable = true flags 1",
      "pop process",
      "output done process",
      "pop processes",
      "pop ospf",
  };
  const Answer answer = ask(ospf, {.entry = native_entry});
  EXPECT_EQ(answer.status, 0u);
  EXPECT_EQ(answer.calls, expected);
}

// Wherever the host fails, the walk leaves every node that it entered, adds nothing more, and returns what the host
// said.
void expect_to_stop_at_each_failure(tqm_node& top, Host host) {
  const std::vector<std::string> calls = ask(top, host).calls;
  const std::size_t failing = those_with("add", calls).size() + those_with("list", calls).size();
  ASSERT_GT(failing, 5u);
  for (host.fail_at = 1; host.fail_at <= failing; ++host.fail_at) {
    const Answer answer = ask(top, host);
    SCOPED_TRACE(host.fail_at);
    EXPECT_EQ(answer.status, 77u);
    EXPECT_EQ(those_with("add", answer.calls).size() + those_with("list", answer.calls).size(), host.fail_at);
    EXPECT_EQ(those_with("push", answer.calls).size(), those_with("pop", answer.calls).size());
    EXPECT_EQ(those_with("output ", answer.calls).size(), 2 * those_with("output done", answer.calls).size());
  }
}

TEST(Walk, StopsWhereTheHostFails) {
  tqm_node ietf = ospf_with_area({leaf("area-id", "0.0.0.1"), leaf("area-type", "stub"),
                                  node("ranges", {node("range", {leaf("prefix", "10.1.0.0/16")})}),
                                  node("interfaces", {node("interface", {leaf("interface", "Ethernet1")})})});
  expect_to_stop_at_each_failure(ietf, {});

  tqm_node native = in(
      native_ns,
      node("ospf",
           {node("processes",
                 {node("process", {leaf("process-name", "1"), leaf("nsr", "true"),
                                   node("vrfs", {node("vrf", {leaf("vrf-name", "blue"), leaf("router-id", "192.0.2.1"),
                                                              leaf("default-metric", "5")})})})})}));
  expect_to_stop_at_each_failure(native, {.entry = native_entry});
}

TEST(Walk, AddsTheKeysOfAShamLinkTwiceAndKeepsTheLastStatus) {
  tqm_node ospf = ospf_with_area(
      {leaf("area-id", "0.0.0.1"),
       node("sham-links", {node("sham-link", {leaf("local-id", "192.0.2.1"), leaf("remote-id", "192.0.2.2")})})});
  const std::vector<std::string> all = ask(ospf).calls;
  const std::string target =
      "add /ospf/processes/process/vrfs/vrf/area-addresses/area-address/sham-link-scopes/"
      "sham-link-scope/source-address = 192.0.2.1 from local-id";
  EXPECT_EQ(those_with(target, all).size(), 2u);

  const auto first = std::find(all.begin(), all.end(), target);
  const std::vector<std::string> before(all.begin(), first);
  const auto earlier = static_cast<unsigned>(those_with("add", before).size() + those_with("list", before).size());
  EXPECT_EQ(ask(ospf, {.fail_at = earlier + 1}).status, 0u);
  EXPECT_EQ(ask(ospf, {.fail_at = earlier + 2}).status, 77u);
}

TEST(Walk, DeletesWhatStandsBelowADeletedNode) {
  tqm_node ospf = node("ospf", {node("instance", {leaf("af", "blue"), with(leaf("graceful-restart"), 3)})});
  const std::string nsf = "add /ospf/processes/process/vrfs/vrf/nsf";
  const std::vector<std::string> expected = {
      nsf + " from graceful-restart delete",
      nsf + "/ietf from graceful-restart remove",
      nsf + "/ietf-support-role from graceful-restart remove",
      nsf + "/interval from graceful-restart remove",
      nsf + "/ietf-strict-lsa-checking from graceful-restart remove",
  };
  const Answer answer = ask(ospf);
  EXPECT_EQ(answer.status, 0u);
  EXPECT_EQ(those_with(nsf, answer.calls), expected);
  EXPECT_EQ(ospf.children[0].children[1].operation, 3u);
}

TEST(Walk, ReadsTwiceAndLeavesTheRequestWhole) {
  tqm_node ospf =
      ospf_with_area({leaf("area-id", "0.0.0.1"), node("ranges", {node("range", {leaf("prefix", "10.1.0.0/16")})})});
  const std::string range =
      "add /ospf/processes/process/default-vrf/area-addresses/area-address/area-ranges/area-range/";
  const Answer answer = ask(ospf, {.request_type = 10, .instance_type = "default-routing-instance"});
  EXPECT_EQ(answer.status, 0u);
  const std::vector<std::string> expected = {range + "address = 10.1.0.0", range + "netmask = 255.255.0.0",
                                             range + "address = 10.1.0.0", range + "netmask = 255.255.0.0"};
  EXPECT_EQ(those_with(range, answer.calls), expected);
}

TEST(Walk, LeavesWhatBelongsToOthersWhenAnInstanceIsDeleted) {
  tqm_node ospf = with(leaf("ospf"), 3);
  for (const std::string& call : those_with("add", ask(ospf).calls)) {
    EXPECT_FALSE(call.starts_with("add /ospf/processes/process/vrfs from")) << call;
    EXPECT_FALSE(call.starts_with("add /ospf/processes/process/nsr")) << call;
    EXPECT_FALSE(call.starts_with("add /ospf/processes/process/default-vrf")) << call;
  }
  const Answer answer = ask(ospf, {.instance_type = "default-routing-instance"});
  EXPECT_EQ(those_with("add /ospf/processes/process/start", answer.calls).size(), 0u);
  EXPECT_EQ(those_with("add /ospf/processes/process/default-vrf from ospf delete", answer.calls).size(), 1u);
}

// What the module refuses.

TEST(Refusal, SaysWhatIsWrong) {
  const auto in_instance = [](std::vector<tqm_node> children) {
    return node("ospf", {node("instance", std::move(children))});
  };
  tqm_node no_children = node("ospf", {leaf("instance")});
  no_children.children = nullptr;
  tqm_node no_tag = in_instance({leaf("af", "blue"), leaf(nullptr)});
  const tqm_node foreign = in("urn:example:other", leaf("extra", "1"));

  const struct {
    const char* what;
    tqm_node ospf;
    std::uint32_t status;
    const char* error;
    const char* tag;
  } cases[] = {
      {"another top", leaf("isis"), 0xaaf2ec00, "Unsupported tag is specified in the request.", "isis"},
      {"a top without tag", leaf(nullptr), 0xaaf29e00, "Tag name is not available!", ""},
      {"children that aren't there", no_children, 0xaaf29e00, "Failed to get subtrees!", ""},
      {"a child without tag", no_tag, 0xaaf29e00, "Tag name is not available!", ""},
      {"an unknown tag", in_instance({leaf("af", "blue"), leaf("color", "red")}), 0xaaf2ec00,
       "Unsupported tag is specified in the request.", "color"},
      {"a key that isn't first", in_instance({leaf("router-id", "192.0.2.1"), leaf("af", "blue")}), 0xaaf2ee00,
       "List key 'af' expected.", "router-id"},
      {"an empty key", in_instance({leaf("af")}), 0xaaf2ee00, "Empty list key specified.", "af"},
      {"a deleted key", in_instance({with(leaf("af", "blue"), 3)}), 0xaaf2f000,
       "The key node should not have delete operation.", ""},
      {"a node of another model", node("ospf", {foreign}), 0xaaf2f600, "", "extra"},
      {"a node of the augmentation in another's place",
       in_instance({leaf("af", "blue"), in("urn:ietf:params:xml:ns:yang:tavik-ospf", leaf("max-metric"))}), 0xaaf2ec00,
       "Unsupported tag is specified in the request.", "max-metric"},
      {"a leaf without counterpart", node("ospf", {leaf("operation-mode", "ships")}), 54, "", ""},
      {"an area type that the device can't be given",
       ospf_with_area({leaf("area-id", "0.0.0.1"), leaf("area-type", "ospf:nssa")}), 54, "", ""},
  };
  for (const auto& [what, ospf, status, error, tag] : cases) {
    SCOPED_TRACE(what);
    tqm_node top = ospf;
    const Answer answer = ask(top);
    EXPECT_EQ(answer.status, status);
    EXPECT_EQ(answer.error, error);
    EXPECT_EQ(answer.error_tag, tag);
    EXPECT_EQ(those_with("push", answer.calls).size(), those_with("pop", answer.calls).size());
  }
}

TEST(Refusal, NeedsArguments) {
  host::Context call;
  tqm_output_tree out;
  tqm_node ospf = leaf("ospf");
  for (const char* entry : {ietf_entry, native_entry}) {
    EXPECT_EQ(host::entry_point(entry)(&call, nullptr, &out), 0xaaf2a000);
    EXPECT_EQ(host::entry_point(entry)(&call, &ospf, nullptr), 0xaaf2a000);
    EXPECT_DEATH(host::entry_point(entry)(nullptr, &ospf, &out), "NULL != ctx -- assertion failed");
  }
}

// What the module exports beside its entry points.

TEST(Exports, KeepTheGeneratedCallbackBesideTheOneWrittenByHand) {
  const std::string name = "tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_gracefulrestart_enable";
  const std::string generated = "__" + name;
  tqm_node enable = leaf("enable", "true");
  const std::string target = "add /ospf/processes/process/vrfs/vrf/nsf/ietf = ";
  EXPECT_EQ(those_with("add", ask(enable, {.entry = name.c_str()}).calls).at(0), target + "all from enable");
  EXPECT_EQ(those_with("add", ask(enable, {.entry = generated.c_str()}).calls).at(0), target + "true from enable");
}

TEST(Exports, CheckRulesForTheRoutingInstance) {
  void* found = reinterpret_cast<void*>(host::entry_point("vrf_cond_check_callback"));
  auto* check = reinterpret_cast<decltype(&vrf_cond_check_callback)>(found);
  const struct {
    const char* type;
    std::vector<std::uint32_t> enabled;
  } cases[] = {{"vrf-routing-instance", {1, 0}},
               {"default-routing-instance", {0, 1}},
               {"vrf-routing-instance ", {0, 0}},
               {nullptr, {0, 0}}};
  for (const auto& [type, enabled] : cases) {
    tqm_node routing = leaf("routing");
    tqm_node instance = node("routing-instance", {leaf("type", type)});
    host::Context call({&routing, &instance});
    tlat_rule rules[2] = {};
    EXPECT_EQ(check(&call, 2, rules), 0u);
    EXPECT_EQ((std::vector{rules[0].enabled, rules[1].enabled}), enabled);
  }
}

// A trace line names the function that wrote it: a generated callback with two underscores, a walker and a callback
// written by hand without.
TEST(Log, NamesTheFunction) {
  tqm_node ospf = node("ospf", {node("instance", {leaf("af", "blue"), leaf("router-id", "192.0.2.1")})});
  std::string log;
  for (const std::string& line : those_with("trace #", ask(ospf, {.trace = true}).calls)) log += line + "\n";
  for (const char* name :
       {" tlat_iq_ietf_ospf_ietfospf_augment_lvla_routing_protocol:", " tlat_iq_ietf_ospf_ietfospf_lvla_ospf_instance:",
        " __tlat_iq_ietf_ospf_ietfospf_cont_lvla_ospf:", " tlat_iq_ietf_ospf_ietfospf_list_lvla_ospf_instance:",
        " __tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_instance_routerid:", " vrf_cond_check_callback:"}) {
    EXPECT_NE(log.find(name), log.npos) << name;
  }
  EXPECT_NE(log.find(",Processing tag 'ospf'\n"), log.npos);
}

}  // namespace
