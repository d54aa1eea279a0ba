// Calls the module with a request and notes what it says to its host.
#pragma once

#include <gmock/gmock.h>
#include <tlat_ietf_ospf.h>

#include <cstring>
#include <deque>

#include "host.h"

inline constexpr const char* ietf_ns = "urn:ietf:params:xml:ns:yang:ietf-ospf";
inline constexpr const char* routing_ns = "urn:ietf:params:xml:ns:yang:ietf-routing";
inline constexpr const char* augmentation_ns = "urn:ietf:params:xml:ns:yang:tavik-ospf";
inline constexpr const char* native_ns = "http://tavik.example/ns/yang/Tavik-VUN-QD-ipv4-ospf-cfg";
inline constexpr const char* ietf_entry = "tlat_iq_ietf_ospf_ietfospf_augment_lvla_routing_protocol";
inline constexpr const char* native_entry = "tlat_qi_ietf_ospf_tavikvunqdipv4ospfcfg_lvla_ospf";

// Requests, written as they are nested. Their texts and children live as long as the test program.

inline tqm_node leaf(const char* tag, const char* value = nullptr) {
  tqm_node node{};
  node.tag = tag;
  node.value = value;
  node.ns = ietf_ns;
  if (value != nullptr) node.flags |= tqm_has_value;
  return node;
}

inline tqm_node node(const char* tag, std::vector<tqm_node> children) {
  static std::deque<std::vector<tqm_node>> arrays;
  tqm_node node = leaf(tag);
  std::vector<tqm_node>& kept = arrays.emplace_back(std::move(children));
  node.children = kept.data();
  node.child_count = static_cast<std::uint32_t>(kept.size());
  node.flags |= tqm_children_present;
  return node;
}

inline tqm_node with(tqm_node node, std::uint32_t operation) {
  node.operation = operation;
  node.flags |= tqm_operation_set;
  return node;
}

inline tqm_node in(const char* ns, tqm_node node) {
  node.ns = ns;
  for (std::uint32_t i = 0; i < node.child_count; ++i) node.children[i] = in(ns, node.children[i]);
  return node;
}

inline tqm_node deleted(tqm_node node) { return with(node, tqm_operation_delete); }

using Lines = std::vector<std::string>;

// How the module is called.
struct Host {
  const char* entry = ietf_entry;
  std::uint32_t request_type = 1;
  const char* instance_type = "vrf-routing-instance";
  unsigned fail_at = 0;
  bool trace = false;
};

struct Answer {
  std::uint32_t status;
  Lines calls;  // but for the questions whether a line is wanted
  std::string error;
  std::string error_tag;
};

inline Answer ask(tqm_node& top, const Host& host = {}) {
  tqm_node routing = leaf("routing");
  tqm_node instance = node("routing-instance", {leaf("name", "blue"), leaf("type", host.instance_type)});
  host::Context context({&routing, &instance}, host.request_type);
  Answer answer;
  context.watch = [&](const std::string& line) {
    if (!line.starts_with("should log")) answer.calls.push_back(line);
  };
  context.fail_at = host.fail_at;
  context.fail_status = 77;
  context._debug_ctx.trace_enabled = host.trace;
  tqm_output_tree out;
  answer.status = host::entry_point(host.entry)(&context, &top, &out);
  answer.error = context.error;
  if (context.record.error_tag != nullptr) answer.error_tag = context.record.error_tag;
  return answer;
}

inline Lines those_with(std::string_view start, const Lines& calls) {
  Lines result;
  std::copy_if(calls.begin(), calls.end(), std::back_inserter(result),
               [&](const std::string& call) { return call.starts_with(start); });
  return result;
}

// Whether the lines stand among the calls, one directly after another.
inline bool holds(const Lines& calls, const Lines& lines) {
  return std::search(calls.begin(), calls.end(), lines.begin(), lines.end()) != calls.end();
}

// The adds below a place, each without the path to it.
inline Lines adds_below(const std::string& place, const Lines& calls) {
  Lines result;
  for (std::string add : those_with("add ", calls)) {
    const std::size_t at = add.find(place);
    if (at != add.npos) result.push_back(add.erase(at, place.size()).substr(std::strlen("add ")));
  }
  return result;
}

// Wherever the host fails, the walk leaves every node that it entered, adds nothing more, and returns what the host
// said.
inline void expect_to_stop_at_each_failure(tqm_node& top, Host host) {
  const Lines calls = ask(top, host).calls;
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
