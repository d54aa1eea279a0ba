// What the maker's augmentation adds, where an example can't show it: order, sources, and requests that the command
// never makes.
#include "requests.h"

namespace {

const std::string vrf = "/ospf/processes/process/vrfs/vrf/";

tqm_node augmenting(const tqm_node& node) { return in(augmentation_ns, node); }
// The af leaf comes first and holds the name of the VRF, which is why the expected paths lead to a
// VRF and adds_for finds a vrf-name to drop.
tqm_node ospf_with(const tqm_node& child) { return node("ospf", {node("instance", {leaf("af", "blue"), child})}); }
tqm_node redistributing(const tqm_node& protocol) { return augmenting(node("redistribution", {protocol})); }
tqm_node bgp(const char* number) { return node("bgp", {node("bgp-protocol", {leaf("as-number", number)})}); }

// The adds below the VRF, but for its name.
Lines adds_for(const tqm_node& child, const std::string& below = vrf, const Host& host = {}) {
  tqm_node ospf = ospf_with(child);
  Lines adds = adds_below(below, ask(ospf, host).calls);
  // This line comes with each request that ospf_with builds, so the expected lists would only
  // repeat it.
  std::erase(adds, "vrf-name = blue from af");
  return adds;
}

TEST(Augmentation, ConvertsValues) {
  const auto metric_type = [](const char* value) {
    return augmenting(node("default-information", {node("originate", {leaf("metric-type", value)})}));
  };
  const auto warning_only = [](const char* value) {
    return node("database-control", {augmenting(node("max-lsa-options", {leaf("warning-only", value)}))});
  };
  const auto external = [](const char* value) {
    const tqm_node match = node("match", {node("external", {leaf("external-routes", value)})});
    return redistributing(node("ospf", {node("ospf", {leaf("id-or-name", "2"), match})}));
  };
  const auto summary = [](const char* prefix) {
    return augmenting(node("summary-prefixes", {node("summary-prefix", {leaf("prefix", prefix)})}));
  };
  // These are 254 digits and two more characters, 256 in all. The add is expected to end in 111/8,
  // so a text of this length goes through without being split at the slash.
  const std::string overlong = std::string(254, '1') + "/8";
  const struct {
    tqm_node request;
    std::uint32_t type;
    const char* add;
  } cases[] = {
      {metric_type("1"), 1, "/metric-type = type1 from metric-type"},
      {metric_type("1000000000000"), 1, "/metric-type = type2 from metric-type"},
      {metric_type(nullptr), 1, "/metric-type = type2 from metric-type"},
      {metric_type("1"), 10, "/metric-type = 1"},
      {external("anything"), 1, "/ospf-external = type1-and2 from external-routes"},
      {warning_only(nullptr), 1, "/max-lsa-warning-only = true from warning-only"},
      {warning_only("false"), 1, "/max-lsa-warning-only from warning-only remove"},
      {summary("0.0.0.0/0"), 1, "/netmask = 0.0.0.0 from prefix"},
      {summary("192.0.2.1/32"), 1, "/netmask = 255.255.255.255 from prefix"},
      {summary("192.0.2.1/33"), 1, "/netmask = 33 from prefix"},
      {summary(overlong.c_str()), 1, "111/8 from prefix"},
  };
  // Only the end of an add is compared, and other adds may stand around it, so a case needs
  // neither the path nor the entries on the way.
  for (const auto& [request, type, add] : cases) {
    EXPECT_THAT(adds_for(request, vrf, {.request_type = type}), testing::Contains(testing::EndsWith(add)));
  }
}

// Here whole lists are compared, so the order of the adds counts as much as their values.
TEST(Augmentation, FillsInTheRedistributeEntry) {
  const std::string options = "connected-or-static-or-pold-or-subscriber-or-mobile-or-rip";
  // The number is split into halves of 16 bits, and the lower one is added first. 65546 is 1 *
  // 65536 + 10, hence 10 and 1. 4294967296 doesn't fit into 32 bits: its whole text goes into the
  // lower half, with 0 as the upper.
  const auto bgp_adds = [](const std::string& lower, const std::string& upper) {
    return Lines{"entry bgp", "bgp/as-yy = " + lower + " from as-number", "protocol-name = bgp from as-number",
                 "bgp/as-xx = " + upper + " from as-number", "bgp/instance-name = bgp from as-number"};
  };
  const struct {
    tqm_node protocol;
    Lines adds;
  } cases[] = {
      {bgp("65535"), bgp_adds("65535", "0")},
      {bgp("65536"), bgp_adds("0", "1")},
      {bgp("65546"), bgp_adds("10", "1")},
      {bgp("4294967295"), bgp_adds("65535", "65535")},
      {bgp("4294967296"), bgp_adds("4294967296", "0")},
      {leaf("static"), {"protocol-name = static from static", options}},
      {node("applications", {node("application", {leaf("application-name", "a")})}),
       {"entry application-or-isis-or-ospf", "protocol-name = application",
        "application-or-isis-or-ospf/instance-name = a from application-name"}},
  };
  for (const auto& [protocol, adds] : cases) {
    EXPECT_EQ(adds_for(redistributing(protocol), vrf + "redistribution/redistributes/redistribute/"), adds);
  }
}

// The protocol's name must be added before the entry that it identifies is deleted. For
// applications the name differs from the tag.
TEST(Augmentation, DeletesAProtocolByItsName) {
  const std::string entry = "redistribution/redistributes/redistribute";
  for (const auto& [tag, name] : {std::pair{"static", "static"}, {"isis", "isis"}, {"applications", "application"}}) {
    const Lines adds = adds_for(redistributing(deleted(leaf(tag))));
    EXPECT_EQ(adds.at(1), entry + "/protocol-name = " + name);
    EXPECT_EQ(adds.at(2), "entry " + entry + " from " + tag + " delete");
  }
  // With all of redistribution no protocol is meant in particular.
  EXPECT_THAT(adds_for(augmenting(deleted(leaf("redistribution")))),
              testing::Each(testing::Not(testing::HasSubstr("protocol-name"))));
}

// The removal is expected twice: the node first reaches its own walker and is then offered to all
// walkers of the augment, as enter does. The siblings must stay silent in that second pass.
TEST(Augmentation, DeletesNoSiblingOfADeletedNode) {
  const std::string removal = "default-metric from default-metric remove";
  EXPECT_EQ(adds_for(augmenting(deleted(leaf("default-metric")))), (Lines{removal, removal}));
  // Reading, in contrast, goes to every walker of the augment.
  EXPECT_THAT(adds_for(augmenting(leaf("default-metric")), vrf, {.request_type = 10}), testing::Contains("microloop"));
}

TEST(Augmentation, GoesWithTheContainerThatItExtends) {
  const struct {
    const char* tag;
    const char* removal;
  } cases[] = {{"stub-router", "max-metric from stub-router remove"},
               {"spf-control", "timers/spf-timer from spf-control remove"},
               {"database-control", "ignore-mospf from database-control remove"}};
  for (const auto& [tag, removal] : cases) {
    // A container's removal has to reach the nodes that the augmentation put below it, but exactly
    // once, however many walkers see the deleted node.
    EXPECT_THAT(adds_for(deleted(leaf(tag))), testing::Contains(removal).Times(1));
  }
  // The counterexamples: a container that is neither read nor deleted adds nothing, a reading
  // doesn't remove anything although the node is marked as deleted, and admin-distance leaves the
  // ip-distances alone.
  EXPECT_THAT(adds_for(leaf("stub-router")), testing::IsEmpty());
  EXPECT_THAT(adds_for(deleted(leaf("stub-router")), vrf + "max-metric", {.request_type = 10}), testing::IsEmpty());
  EXPECT_THAT(adds_for(deleted(leaf("admin-distance")), vrf + "distance/ip-distances"), testing::IsEmpty());
}

// In a choice the schema's tag is the first argument of the match. The node is max-metric-options,
// so wait-for-bgp and time are tried in vain before the third member claims it and ends the
// search.
TEST(Augmentation, TestsTheMembersOfAChoiceInTheirPlace) {
  tqm_node ospf = ospf_with(
      node("stub-router", {augmenting(node("max-metric", {node("on-startup", {leaf("max-metric-options")})}))}));
  const Lines tests = {"match wait-for-bgp max-metric-options", "match time max-metric-options",
                       "match max-metric-options max-metric-options"};
  EXPECT_PRED2(holds, ask(ospf).calls, tests);
}

// The same tree is asked about twice. A value or leaf that can't be translated fails a change with
// unsupported_leaf, but a reading goes on and ends in ok.
TEST(Augmentation, FailsAChangeButNoReading) {
  const tqm_node cases[] = {node("log-adjacency-changes", {leaf("adjacency-changes", "loud")}),
                            node("graceful-shutdown", {leaf("initial-delay", "5")})};
  for (const tqm_node& request : cases) {
    tqm_node ospf = ospf_with(augmenting(request));
    EXPECT_EQ(ask(ospf).status, tlat_unsupported_leaf) << request.tag;
    EXPECT_EQ(ask(ospf, {.request_type = 10}).status, tlat_ok) << request.tag;
  }
}

TEST(Augmentation, StopsWhereTheHostFails) {
  const tqm_node eigrp = node("eigrp", {node("eigrp-protocol", {leaf("as-number", "1")})});
  const tqm_node isis = node("isis", {node("isis-protocol", {leaf("process-name", "1")})});
  const tqm_node connected = deleted(node("connected", {leaf("redist-option")}));
  // The protocols differ in shape, with numbers, a name, a bare leaf and a deleted container that
  // still has a child, so that one request passes through many kinds of calls that can fail.
  tqm_node ospf = ospf_with(augmenting(node("redistribution", {bgp("1"), eigrp, isis, leaf("rip"), connected})));
  expect_to_stop_at_each_failure(ospf, {});
}

}  // namespace
