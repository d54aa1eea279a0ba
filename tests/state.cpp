// What sets a request for operational state apart.
#include "requests.h"

namespace {

// Each entry point starts the walk at another place in the model: the top node is ospf for the
// first, topologies for the next two, and a leaf such as tag for the last.
constexpr const char* protocol_entry = "tlat_iq_ietf_ospf_ietfospf_augment_lvlb_routing_protocol";
constexpr const char* instance_entry = "tlat_iq_ietf_ospf_ietfospf_augment_lvlb_instance";
constexpr const char* interface_entry = "tlat_iq_ietf_ospf_ietfospf_augment_lvlb_interface";
constexpr const char* route_entry = "tlat_iq_ietf_ospf_ietfospf_augment_lvla_route";

// Each tag holds the next.
tqm_node nested(std::vector<const char*> tags) {
  // Built from the inside out: the last tag becomes a leaf, and each tag before it wraps what
  // there is. The list mustn't be empty, since back() is called at once.
  tqm_node inner = leaf(tags.back());
  for (tags.pop_back(); !tags.empty(); tags.pop_back()) inner = node(tags.back(), {inner});
  return inner;
}

TEST(State, IsTestedAndNeverTranslated) {
  const std::string instance =
      "list /rt:routing-state/rt:routing-instance/rt:routing-protocols/rt:routing-protocol/ospf/instance";
  const tqm_node mode = nested({"ospf", "operation-mode"});
  // The tag fits at the first call, yet the walk goes on to the next tag and compares namespaces.
  // The same three calls end in tlat_ok under type 0 and in tlat_unsupported_tag under type 1.
  const Lines passed_over = {"match operation-mode operation-mode", "match operation-mode instance",
                             std::string("match ") + ietf_ns + " " + ietf_ns};
  // calls is an excerpt: its lines must follow directly on one another somewhere in the answer,
  // and what comes before or after them isn't compared.
  const struct {
    const char* what;
    const char* entry;
    std::uint32_t type;
    tqm_node request;
    std::uint32_t status;
    Lines calls;
  } cases[] = {
      {"the first leaf ends the walk, and no key is asked for",
       protocol_entry,
       10,
       node("ospf", {node("instance", {leaf("router-id"), leaf("af")})}),
       tlat_unsupported_leaf,
       {"push instance 2", instance, "match router-id af", "match router-id router-id", "pop instance", "pop ospf"}},
      {"no leaf is reached: the walk goes down by itself, twice",
       protocol_entry,
       10,
       leaf("ospf"),
       tlat_ok,
       {"is add ospf", "pop ospf", "is delete ospf", "push ospf 1", "push ospf 2", instance}},
      {"type 0 passes over what it knows", protocol_entry, 0, mode, tlat_ok, passed_over},
      {"type 0 doesn't go down", protocol_entry, 0, leaf("ospf"), tlat_ok, {"push ospf 1", "is add ospf"}},
      {"a change is refused", protocol_entry, 1, mode, tlat_unsupported_tag, passed_over},
      {"a deleted node isn't gone into",
       protocol_entry,
       1,
       deleted(leaf("ospf")),
       tlat_ok,
       {"push ospf 1", "pop ospf", "is delete ospf", "is delete ospf", "is add ospf"}},
      {"a member of a choice is tested with its own tag first",
       protocol_entry,
       10,
       nested({"ospf", "instance", "areas", "area", "interfaces", "interface", "authentication", "key-chain"}),
       tlat_unsupported_leaf,
       {"push authentication 1", "match sa key-chain", "match key-chain key-chain"}},
      {"a list without keys, in a choice",
       protocol_entry,
       10,
       nested({"ospf", "instance", "database", "as-scope-lsa-type", "as-scope-lsas", "as-scope-lsa", "ospfv2", "body",
               "router", "links", "link"}),
       tlat_ok,
       {"match link link", "push link 2",
        instance +
            "/database/as-scope-lsa-type/as-scope-lsas/as-scope-lsa/version/ospfv2/ospfv2/body/router/links/link"}},
      {"the topologies of an instance aren't entered",
       instance_entry,
       10,
       nested({"topologies", "topology", "name"}),
       tlat_ok,
       {"match topologies topologies", "is delete topologies", "is add topologies"}},
      {"nor those of an interface",
       interface_entry,
       1,
       leaf("topologies"),
       tlat_ok,
       {"match topologies topologies", "is delete topologies"}},
      {"an entry point takes its node under any type",
       route_entry,
       1,
       leaf("tag"),
       tlat_unsupported_leaf,
       {"match tag metric", "match tag tag"}},
  };
  // Copied and not bound by reference, since the array is const and ask() needs a request that it
  // may write to.
  for (auto [what, entry, type, request, status, calls] : cases) {
    SCOPED_TRACE(what);
    const Answer answer = ask(request, {.entry = entry, .request_type = type});
    EXPECT_EQ(answer.status, status);
    EXPECT_PRED2(holds, answer.calls, calls);
    // Tested whatever the status: a walk that ends in tlat_ok must add as little as one that is
    // refused.
    EXPECT_THAT(those_with("add", answer.calls), testing::IsEmpty());
    EXPECT_EQ(those_with("push", answer.calls).size(), those_with("pop", answer.calls).size());
  }
}

TEST(State, HasItsOwnStubAndOnlyMarksADeletedNode) {
  for (const char* entry : {instance_entry, interface_entry}) {
    tqm_node topologies = leaf("topologies");
    // Sets the operation without its flag, which deleted() would have set too, so the flag found
    // at the end can only come from the module.
    topologies.operation = tqm_operation_delete;
    const Lines calls = ask(topologies, {.entry = entry, .request_type = 10, .trace = true}).calls;
    // The stub of the state side must write the trace lines, four of them in a single call, and
    // the name between space and colon rules out a function with a longer name.
    EXPECT_THAT(calls, testing::Contains(testing::HasSubstr(" tlat_iq_ietf_ospf_ietfospf_lvlb_topologies:")).Times(4));
    EXPECT_EQ(topologies.operation, tqm_operation_delete);
    // The node began without flags, so the exact comparison shows that the mark is all that the
    // walk added.
    EXPECT_EQ(topologies.flags, tqm_operation_set);
  }
}

}  // namespace
