// What the module says to its host, step by step. The host relies on every call, its arguments and its order.
#include "requests.h"

namespace {

using namespace testing;

// Puts the area's children under a full path from ospf down. The key af comes first in the
// instance, since the walk refuses an instance that begins with another leaf: "List key 'af'
// expected."
tqm_node ospf_with_area(std::vector<tqm_node> area) {
  return node("ospf", {node("instance", {leaf("af", "blue"), node("areas", {node("area", std::move(area))})})});
}

// The walk.

TEST(Walk, TellsTheHostEachStepOfAnEdit) {
  tqm_node ospf = node("ospf", {node("instance", {leaf("af", "blue"), leaf("router-id", "192.0.2.1")})});
  // Containers are pushed with 1 and list entries with 2. The leaf af is matched twice: once as
  // the key, before the entry is added, and once as a child that gives vrf-name. The nodes are
  // popped from the inside out. The whole sequence is compared, so a call that merely changes its
  // place fails the test.
  const Lines expected = {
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
  // The default Host asks with type 1 and a VRF routing instance, which is why the adds go below
  // vrfs/vrf.
  const Answer answer = ask(ospf);
  EXPECT_EQ(answer.status, 0u);
  EXPECT_EQ(answer.calls, expected);
}

TEST(Walk, TellsTheHostEachStepOfANativeConfiguration) {
  // leaf() gives a node the IETF namespace, so in() has to rewrite it through the whole tree
  // before the native entry point gets the request.
  tqm_node ospf = in(native_ns, node("ospf", {node("processes", {node("process", {leaf("nsr", "true")})})}));
  // Tags are tried in a fixed order until one fits, so nsr is held against five others before its
  // own. The adds for the children of the list entry stand between "output process" and "output
  // done process", and the pop comes before the latter.
  const Lines expected = {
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

TEST(Walk, StopsWhereTheHostFails) {
  // Lists at several depths let the failure strike while different numbers of nodes are still
  // pushed, so the pops are tested from more than one depth.
  tqm_node ietf = ospf_with_area({leaf("area-id", "0.0.0.1"), leaf("area-type", "stub"),
                                  node("ranges", {node("range", {leaf("prefix", "10.1.0.0/16")})}),
                                  node("interfaces", {node("interface", {leaf("interface", "Ethernet1")})})});
  expect_to_stop_at_each_failure(ietf, {});

  // This direction also opens output nodes, so here the helper's last check has something to
  // count: the prefix "output " takes in the "output done" lines too, hence twice their number.
  tqm_node native = in(
      native_ns,
      node("ospf",
           {node("processes",
                 {node("process", {leaf("process-name", "1"), leaf("nsr", "true"),
                                   node("vrfs", {node("vrf", {leaf("vrf-name", "blue"), leaf("router-id", "192.0.2.1"),
                                                              leaf("auto-cost"), leaf("default-metric", "5")})})})})}));
  expect_to_stop_at_each_failure(native, {.entry = native_entry});
}

// An exception to stopping at the first failure: what the host answers to the first add of
// source-address is lost, while a failure of the next counted call is returned.
TEST(Walk, AddsTheKeysOfAShamLinkTwiceAndKeepsTheLastStatus) {
  tqm_node ospf = ospf_with_area(
      {leaf("area-id", "0.0.0.1"),
       node("sham-links", {node("sham-link", {leaf("local-id", "192.0.2.1"), leaf("remote-id", "192.0.2.2")})})});
  const Lines all = ask(ospf).calls;
  const std::string target =
      "add /ospf/processes/process/vrfs/vrf/area-addresses/area-address/sham-link-scopes/"
      "sham-link-scope/source-address = 192.0.2.1 from local-id";
  EXPECT_EQ(those_with(target, all).size(), 2u);

  const auto first = std::find(all.begin(), all.end(), target);
  const Lines before(all.begin(), first);
  // fail_at counts adds and lists alike, so both kinds are summed, while questions such as "is
  // add" start otherwise and stay out. With 7 counted calls before the target, the 8th is the
  // first add of source-address and the 9th is the one after it.
  const auto earlier = static_cast<unsigned>(those_with("add", before).size() + those_with("list", before).size());
  EXPECT_EQ(ask(ospf, {.fail_at = earlier + 1}).status, 0u);
  EXPECT_EQ(ask(ospf, {.fail_at = earlier + 2}).status, 77u);
}

TEST(Walk, DeletesWhatStandsBelowADeletedNode) {
  // The deleted leaf has no children, so the four lines below nsf come from the mapping and not
  // from the request.
  tqm_node ospf = node("ospf", {node("instance", {leaf("af", "blue"), deleted(leaf("graceful-restart"))})});
  const std::string nsf = "add /ospf/processes/process/vrfs/vrf/nsf";
  // Just the node itself gets delete, and what stands below it gets remove. In NETCONF a delete of
  // missing data is an error and a remove isn't, so the parts that were never configured do no
  // harm.
  const Lines expected = {
      nsf + " from graceful-restart delete",
      nsf + "/ietf from graceful-restart remove",
      nsf + "/ietf-support-role from graceful-restart remove",
      nsf + "/interval from graceful-restart remove",
      nsf + "/ietf-strict-lsa-checking from graceful-restart remove",
  };
  const Answer answer = ask(ospf);
  EXPECT_EQ(answer.status, 0u);
  EXPECT_EQ(those_with(nsf, answer.calls), expected);
  // ask() takes the request by reference and node() keeps the children in shared storage, so
  // whatever the walk wrote into the leaf can be seen here.
  EXPECT_EQ(ospf.children[0].children[1].operation, 3u);
}

TEST(Walk, LeavesTheRequestAsItWasAfterTurningASwitchOff) {
  tqm_node ospf = node("ospf", {node("instance", {leaf("af", "blue"), leaf("enable", "false")})});
  // The request carries no operation at all: the remove follows from the value false.
  EXPECT_THAT(ask(ospf).calls, Contains("add /ospf/processes/process/vrfs/vrf/vrf-start from enable remove"));
  const tqm_node& enable = ospf.children[0].children[1];
  EXPECT_EQ(enable.operation, 0u);
  // An exact comparison, not a test of one bit: a tqm_operation_set left over from the remove
  // would fail here.
  EXPECT_EQ(enable.flags, tqm_has_value);
}

TEST(Walk, ChoosesNoPlaceForAnUnknownRoutingInstance) {
  tqm_node edit = ospf_with_area({leaf("area-id", "0.0.0.1"), leaf("area-type", "stub"), leaf("default-cost", "1")});
  // The prefix counts, so rt:vrf-routing-instance isn't taken for vrf-routing-instance. The cast
  // gives both members of the list the type const char*, without which the loop wouldn't compile.
  for (const char* type : {"rt:vrf-routing-instance", static_cast<const char*>(nullptr)}) {
    const Answer answer = ask(edit, {.instance_type = type});
    // An unknown type isn't an error: the walk runs to its end and merely adds nothing.
    EXPECT_EQ(answer.status, 0u);
    EXPECT_THAT(those_with("add", answer.calls), IsEmpty());
  }
}

TEST(Walk, SeesNoChildrenWithoutTheirFlag) {
  tqm_node ospf = node("ospf", {leaf("color")});
  // The child array and its count stay, and the flags alone go. If the walk looked at color all
  // the same, the calls would differ from those for a leaf that has no children.
  ospf.flags = 0;
  tqm_node childless = leaf("ospf");
  EXPECT_EQ(ask(ospf).calls, ask(childless).calls);
}

TEST(Walk, ReadsTwiceAndLeavesTheRequestWhole) {
  tqm_node ospf =
      ospf_with_area({leaf("area-id", "0.0.0.1"), node("ranges", {node("range", {leaf("prefix", "10.1.0.0/16")})})});
  const std::string range =
      "add /ospf/processes/process/default-vrf/area-addresses/area-address/area-ranges/area-range/";
  // Under type 10 the range is translated in both passes, so its two adds come twice. The default
  // instance sends them below default-vrf instead of vrfs/vrf.
  const Answer answer = ask(ospf, {.request_type = 10, .instance_type = "default-routing-instance"});
  EXPECT_EQ(answer.status, 0u);
  const Lines expected = {range + "address = 10.1.0.0", range + "netmask = 255.255.0.0", range + "address = 10.1.0.0",
                          range + "netmask = 255.255.0.0"};
  EXPECT_EQ(those_with(range, answer.calls), expected);
}

TEST(Walk, LeavesWhatBelongsToOthersWhenAnInstanceIsDeleted) {
  const auto above = [](const char* tag) { return in(routing_ns, deleted(leaf(tag))); };
  // Takes a copy, since ask() wants a request that may be changed. For example, "add entry
  // /ospf/processes/process/vrfs/vrf from instance" is cut to "entry vrfs/vrf from instance".
  const auto adds = [](tqm_node request, const char* instance_type) {
    return adds_below("/ospf/processes/process/", ask(request, {.instance_type = instance_type}).calls);
  };
  // The delete stands on a different node each time, from the instance up to routing, and must
  // have the same reach from all of them.
  for (const tqm_node& request :
       {node("ospf", {deleted(leaf("instance"))}), deleted(leaf("ospf")), above("routing-protocol"),
        above("routing-protocols"), above("routing-instance"), above("routing")}) {
    SCOPED_TRACE(request.tag);
    // MatchesRegex has to fit the whole line, so an add to a neighbour of vrfs, such as
    // default-vrf or nsr, fails the test.
    EXPECT_THAT(adds(request, "vrf-routing-instance"),
                AllOf(Contains(StartsWith("entry vrfs/vrf from ")), Each(MatchesRegex("vrfs|(entry )?vrfs/vrf.*"))));
    // start and nsr stand directly below the process, beside default-vrf and vrfs, so the end of
    // one instance mustn't touch them.
    EXPECT_THAT(adds(request, "default-routing-instance"),
                AllOf(Contains(StartsWith("default-vrf from ")), Each(Not(ContainsRegex("^(start|nsr)")))));
  }
  // The walk makes two passes over a change, and this catches a second delete of default-vrf.
  EXPECT_THAT(adds(deleted(leaf("ospf")), "default-routing-instance"),
              Contains("default-vrf from ospf delete").Times(1));
}

TEST(Walk, DeletesNothingWithANodeBesideOspf) {
  for (const char* tag : {"static-routes", "description"}) {
    // Built just like the nodes above ospf in the test before, with the same namespace and
    // operation, so the tag alone tells the walk to leave OSPF as it is.
    tqm_node beside = in(routing_ns, deleted(leaf(tag)));
    const Answer answer = ask(beside);
    EXPECT_EQ(answer.status, 0u);
    EXPECT_THAT(those_with("add", answer.calls), IsEmpty());
    EXPECT_EQ(those_with("is add", answer.calls).size(), 2u) << "the hook sees it in both passes";
    // Under type 10 the delete on the node doesn't hold the walk back, and the same request does
    // lead to an add.
    EXPECT_THAT(ask(beside, {.request_type = 10}).calls, Contains("add /ospf/processes/process/vrfs"));
  }
}

TEST(Walk, OpensNoInstanceForTheDefaultVrf) {
  const auto adds = [](tqm_node default_vrf) {
    tqm_node ospf = in(native_ns, node("ospf", {node("processes", {node("process", {default_vrf})})}));
    const std::string below_protocol = "/routing/routing-instance/routing-protocols/routing-protocol/";
    return adds_below(below_protocol, ask(ospf, {.entry = native_entry}).calls);
  };
  EXPECT_THAT(adds(leaf("default-vrf")), ElementsAre("ospf flags 1"));
  const tqm_node sham_links = node("sham-link-scopes", {node("sham-link-scope", {leaf("cost", "1")})});
  // router-id is added straight below ospf/instance, with no "entry ospf/instance" before it. The
  // area gets its entry though it has no area-id, and the sham link, which has just a cost, adds
  // nothing.
  EXPECT_THAT(adds(node("default-vrf", {leaf("router-id", "192.0.2.1"),
                                        node("area-addresses", {node("area-address", {sham_links})})})),
              ElementsAre("ospf/instance/router-id = 192.0.2.1 flags 1", "entry ospf/instance/areas/area flags 1"));
}

// What the module refuses.

TEST(Refusal, SaysWhatIsWrong) {
  const auto in_instance = [](std::vector<tqm_node> children) {
    return node("ospf", {node("instance", std::move(children))});
  };
  // The flag and child_count still promise one child and only the pointer is null, so the walk has
  // to test the pointer itself.
  tqm_node no_children = node("ospf", {leaf("instance")});
  no_children.children = nullptr;
  tqm_node no_tag = in_instance({leaf("af", "blue"), leaf(nullptr)});
  const tqm_node foreign = in("urn:example:other", leaf("extra", "1"));

  // error is the text left in the context, and tag is the error_tag of its record. ask() turns a
  // null tag into an empty string, so the two look alike here. Status 54 comes without a text.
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
      {"a deleted key", in_instance({deleted(leaf("af", "blue"))}), 0xaaf2f000,
       "The key node should not have delete operation.", ""},
      {"a node of another model", node("ospf", {foreign}), 0xaaf2f600, "", "extra"},
      {"a node of the augmentation in another's place",
       in_instance({leaf("af", "blue"), in(augmentation_ns, leaf("max-metric"))}), 0xaaf2ec00,
       "Unsupported tag is specified in the request.", "max-metric"},
      {"a leaf without counterpart", node("ospf", {leaf("operation-mode", "ships")}), 54, "", ""},
      {"an area type that the device can't be given",
       ospf_with_area({leaf("area-id", "0.0.0.1"), leaf("area-type", "ospf:nssa")}), 54, "", ""},
  };
  for (const auto& [what, ospf, status, error, tag] : cases) {
    SCOPED_TRACE(what);
    // The cases are const and ask() needs a request that it may write to.
    tqm_node top = ospf;
    const Answer answer = ask(top);
    EXPECT_EQ(answer.status, status);
    EXPECT_EQ(answer.error, error);
    EXPECT_EQ(answer.error_tag, tag);
    // A refusal below the top has to unwind as well: a node that was pushed before the error is
    // still popped.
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
    // A null request or output is answered with a status, but a null context ends the process.
    // EXPECT_DEATH therefore makes the call in a child process and looks for the message in its
    // error output.
    EXPECT_DEATH(host::entry_point(entry)(nullptr, &ospf, &out), "NULL != ctx -- assertion failed");
  }
  EXPECT_DEATH(host::entry_point("tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_area_areaid")(nullptr, &ospf, &out),
               "NULL != ctx -- assertion failed");
}

// What the module exports beside its entry points.

TEST(Exports, KeepTheGeneratedCallbackBesideTheOneWrittenByHand) {
  const std::string name = "tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_gracefulrestart_enable";
  const std::string generated = "__" + name;
  tqm_node enable = leaf("enable", "true");
  const std::string target = "add /ospf/processes/process/vrfs/vrf/nsf/ietf = ";
  // For the value true, the callback written by hand gives the word all, while the generated one
  // copies true. at(0) throws if there was no add, so a callback that does nothing fails too.
  EXPECT_EQ(those_with("add", ask(enable, {.entry = name.c_str()}).calls).at(0), target + "all from enable");
  EXPECT_EQ(those_with("add", ask(enable, {.entry = generated.c_str()}).calls).at(0), target + "true from enable");
}

TEST(Exports, CheckRulesForTheRoutingInstance) {
  // entry_point() hands out functions under one signature and this callback has another, so the
  // pointer goes through void* to the declared type before the call.
  void* found = reinterpret_cast<void*>(host::entry_point("vrf_cond_check_callback"));
  auto* check = reinterpret_cast<decltype(&vrf_cond_check_callback)>(found);
  // Rule 0 stands for a VRF instance and rule 1 for the default one. The type must fit exactly: a
  // trailing space or a missing value enables neither.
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
    // The nodes above the call, outermost first. The check finds the type in the leaf below
    // routing-instance.
    host::Context call({&routing, &instance});
    tlat_rule rules[2] = {};
    EXPECT_EQ(check(&call, 2, rules), 0u);
    EXPECT_EQ((std::vector{rules[0].enabled, rules[1].enabled}), enabled);
  }
}

TEST(Exports, AreOneFunctionUnderBothNamesUnlessAMappingHasThePlainOne) {
  for (const std::string name : {"tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_instance_routerid",
                                 "tlat_iq_ietf_ospf_tavikospf_cont_lvla_redistribution_bgp"}) {
    // Compares addresses, so two separate functions that behave alike wouldn't pass.
    EXPECT_EQ(host::entry_point(name.c_str()), host::entry_point(("__" + name).c_str())) << name;
  }
}

// A trace line names the function that wrote it: a generated callback with two underscores, a walker and a callback
// written by hand without.
TEST(Log, NamesTheFunction) {
  tqm_node ospf = node("ospf", {node("instance", {leaf("af", "blue"), leaf("router-id", "192.0.2.1")})});
  std::string log;
  for (const std::string& line : those_with("trace #", ask(ospf, {.trace = true}).calls)) log += line + "\n";
  // The space before each name and the colon after it make the match exact. Without the space, a
  // plain name would also be found inside its form with two underscores.
  for (const char* name :
       {" tlat_iq_ietf_ospf_ietfospf_augment_lvla_routing_protocol:", " tlat_iq_ietf_ospf_ietfospf_lvla_ospf_instance:",
        " __tlat_iq_ietf_ospf_ietfospf_cont_lvla_ospf:", " tlat_iq_ietf_ospf_ietfospf_list_lvla_ospf_instance:",
        " __tlat_iq_ietf_ospf_ietfospf_leaf_lvla_ospf_instance_routerid:", " vrf_cond_check_callback:"}) {
    EXPECT_NE(log.find(name), log.npos) << name;
  }
  EXPECT_NE(log.find(",Processing tag 'ospf'\n"), log.npos);
}

TEST(Log, CutsALongTraceLine) {
  // Longer than a whole trace line may be, so the cut falls within the tag.
  const std::string tag(2000, 'x');
  tqm_node top = leaf(tag.c_str());
  const std::string line = those_with("trace #", ask(top, {.trace = true}).calls).at(1);
  // The pattern ends in x, without the closing quote, because the cut has taken it.
  EXPECT_THAT(line, MatchesRegex("trace #[0-9]+: TRC: tlat_[a-z_]+:[0-9]+ ctx=0x[0-9a-f]+,Processing tag 'x+"));
  // The module's text ends at 1023 characters, what a buffer of 1024 holds beside the terminating
  // zero. The host's "trace " adds 6, which makes 1029.
  EXPECT_EQ(line.size(), std::strlen("trace ") + 1023);
}

}  // namespace
