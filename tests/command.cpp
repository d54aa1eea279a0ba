// The rules by which the command decides, where one line shows a case. Whole configurations are in the examples.
#include <gtest/gtest.h>

#include <algorithm>
#include <regex>
#include <sstream>

#include "message.h"
#include "translation.h"

namespace {

using Text = const std::string&;

// The leading space lets this be appended straight after a tag name or another attribute.
const std::string netconf = " xmlns:nc='urn:ietf:params:xml:ns:netconf:base:1.0'";

// The type is only the first part of the identity: vrf or default, completed by -routing-instance.
// The process is called 1 throughout, which matches the default name in process.
std::string routing(Text ospf, Text type = "vrf", Text name = "blue") {
  return "<routing xmlns='urn:ietf:params:xml:ns:yang:ietf-routing'" + netconf + "><routing-instance><name>" + name +
         "</name><type>" + type + "-routing-instance</type><routing-protocols><routing-protocol>" +
         "<type>ospfv2</type><name>1</name><ospf xmlns='urn:ietf:params:xml:ns:yang:ietf-ospf'>" + ospf +
         "</ospf></routing-protocol></routing-protocols></routing-instance></routing>";
}
std::string instance(Text body, Text type = "vrf") {
  return routing("<instance><af>ipv4</af>" + body + "</instance>", type);
}
std::string area(Text body, Text type = "vrf") {
  return instance("<areas><area><area-id>0.0.0.1</area-id>" + body + "</area></areas>", type);
}

// The body is pasted in as it is, so a case may close the process in it and open a second one.
std::string process(Text body, Text name = "1") {
  return "<ospf xmlns='http://tavik.example/ns/yang/Tavik-VUN-QD-ipv4-ospf-cfg'" + netconf +
         "><processes><process><process-name>" + name + "</process-name>" + body + "</process></processes></ospf>";
}
std::string vrf(Text body, Text name = "blue") {
  return process("<vrfs><vrf><vrf-name>" + name + "</vrf-name>" + body + "</vrf></vrfs>");
}

struct Answer {
  std::string result;  // without layout
  std::string messages;
};

// An error becomes one more line among the messages, so that expect can treat failures and mere
// warnings alike. What was written to the result before the error is kept, which lets a case prove
// that nothing was.
Answer translate(Text request) {
  std::ostringstream result, messages;
  try {
    host::translate(request, result, messages);
  } catch (const host::Error& error) {
    messages << error.what() << '\n';
  }
  // This takes out each line break together with the spaces after it, also inside a value, so an
  // expected result must be written without them.
  return {std::regex_replace(result.str(), std::regex("\n *"), ""), messages.str()};
}

// The result holds the one text, and the only message ends in the other. An empty text says that there is none.
struct Case {
  std::string request;
  std::string result;
  // Compared from its end, so the path in front may be left out.
  std::string message;
};

void expect(std::initializer_list<Case> cases) {
  for (const auto& [request, result, message] : cases) {
    // Some requests hold keys of 100,000 characters, which would drown the trace.
    SCOPED_TRACE(request.substr(0, 1000));
    const Answer answer = translate(request);
    EXPECT_TRUE(result.empty() ? answer.result.empty() : answer.result.find(result) != result.npos) << answer.result;
    EXPECT_TRUE(message.empty() || answer.messages.ends_with(message + '\n')) << answer.messages;
    // Counting line breaks catches a second message, which a look at the end alone would miss.
    EXPECT_EQ(std::count(answer.messages.begin(), answer.messages.end(), '\n'), message.empty() ? 0 : 1)
        << answer.messages;
  }
}

TEST(Command, ReadsXmlAsClientsWriteIt) {
  const std::string ospf = "xmlns:o='urn:ietf:params:xml:ns:yang:ietf-ospf'";
  // Space around a router-id is dropped. A prefix declared on one element doesn't reach its
  // sibling, so the second o: is unbound. An unknown element stops a request in the IETF model,
  // while in the native one it costs a message and the rest is still translated. Two entries with
  // the same key count as the same node standing there twice.
  expect({
      {"<config>" + instance("") + "</config>", "<vrf-name>blue</vrf-name>", ""},
      {"<nc:data" + netconf + ">" + vrf("") + "</nc:data>", "<name>blue</name>", ""},
      {"<config xmlns='urn:other'>" + instance("") + "</config>", "", "nor the native OSPF configuration"},
      {instance("<o:router-id " + ospf + ">\n a&amp;&lt;b\n</o:router-id>"), "<router-id>a&amp;&lt;b</router-id>", ""},
      {instance("<nsr " + ospf + "/><o:router-id/>"), "", "not XML: unbound prefix"},
      {instance("<router-id xmlns='urn:other'/>"), "", "/router-id: unknown element"},
      {vrf("<router-id xmlns='urn:other'>1</router-id>"), "rt:ipv4</af></instance>", "/router-id: not translated"},
      {instance("<router-id operation='delete'/>"), "", "has an attribute other than NETCONF's operation"},
      {instance("<router-id nc:operation='delte'/>"), "", "/router-id: has an unknown operation"},
      {instance("<router-id/><router-id/>"), "", "/router-id: stands there twice"},
      {process("<nsr>true</nsr></process><process><process-name>1</process-name><nsr>false</nsr>"), "",
       "/process[process-name='1']: stands there twice"},
      {"<!DOCTYPE a [<!ENTITY b 'c'>]>" + vrf(""), "", "a document type isn't accepted"},
  });
}

TEST(Command, HoldsIetfValuesToTheirTypes) {
  // A key is free text, so its two spaces must survive, unlike the space around a number.
  const auto password = [](Text key) {
    return area("<interfaces><interface><interface>e</interface><authentication><key>" + key +
                "</key></authentication></interface></interfaces>");
  };
  // Numbers come out in plain form: +07 becomes 7. The identity area-type itself is no value of
  // its type, though stub is. A value can also be valid and still fail, as ipv6 does for want of a
  // counterpart. From the native side, a value outside the IETF range is left out with a message
  // and the translation goes on.
  expect({
      {area("<default-cost>abc</default-cost>"), "", "/default-cost: its type, uint32, doesn't allow this value"},
      {area("<default-cost> +07 </default-cost>"), "<default-cost>7</default-cost>", ""},
      {area("<area-type>any:stub</area-type>"), "<stub>true</stub>", ""},
      {area("<area-type>area-type</area-type>"), "", "its type, identityref, doesn't allow this value"},
      {routing("<instance><af>ipv6</af></instance>"), "", "/af: this value has no counterpart in the native model"},
      {password("  "), "<key>  </key>", ""},
      {vrf("", " \t"), "", "has no vrf-name"},
      {vrf("<maximum-paths>65536</maximum-paths>"), "rt:ipv4</af></instance>",
       "/maximum-paths: not translated: the IETF model doesn't allow this value"},
  });
}

TEST(Command, JoinsValuesWholeOrNotAtAll) {
  const auto summary = [](Text address, Text netmask = "255.255.255.0") {
    return vrf("<summary-prefixes><prefix-and-netmask><prefix>" + address + "</prefix><netmask>" + netmask +
               "</netmask></prefix-and-netmask></summary-prefixes>");
  };
  // The upper half counts 65536 times: 1 and 10 give 65546. If the upper half is zero, the lower
  // may hold the whole number, so 00 and 65546 give 65546 too; with 1 above it, 65536 is already
  // too much. The operation of the pair must end up on the one joined leaf.
  const auto bgp = [](Text upper, Text lower, Text operation = "merge") {
    return vrf("<redistribution><redistributes><redistribute><protocol-name>bgp</protocol-name><bgp nc:operation='" +
               operation + "'><as-xx>" + upper + "</as-xx><as-yy>" + lower +
               "</as-yy></bgp></redistribute></redistributes></redistribution>");
  };
  const std::string too_long = "its address and netmask are too long for a prefix";
  const std::string no_half = ": is no half of a BGP number";
  // An address of 95 characters still fits with its /24, one of 97 doesn't. It is then refused
  // whole, as a shortened prefix would be a different one.
  expect({
      {summary("0.0.0.0", "0.0.0.0"), ">0.0.0.0/0<", ""},
      {summary("192.0.2.1", "255.255.255.255"), ">192.0.2.1/32<", ""},
      {summary("10.0.1.0", "255.0.255.0"), ">10.0.1.0/255.0.255.0<", ""},
      {summary(std::string(95, '1')), "1/24</prefix>", ""},
      {summary(std::string(97, '1')), "", too_long},
      {summary(std::string(98, '1') + "ü"), "", too_long},
      {bgp(" 1", "+10 "), "<as-number>65546<", ""},
      {bgp(" 1", "10", "delete"), "\"delete\"><as-number>65546<", ""},
      {bgp("1", "0"), "<as-number>65536<", ""},
      {bgp("65535", "65535"), "<as-number>4294967295<", ""},
      {bgp("00", "65546"), "<as-number>65546<", ""},
      {bgp("one", "10"), "", "/as-xx" + no_half},
      {bgp("65536", "10", "delete"), "", "/as-xx" + no_half},
      {bgp("1", "65536"), "", "/as-yy" + no_half},
      {bgp("1", "ten"), "", "/as-yy" + no_half},
  });
}

TEST(Command, RefusesAnOperationThatWouldBeLost) {
  const std::string no_entry = " isn't possible: the other model has no such entry";
  const std::string no_node = " isn't possible: the other model has no such node";
  // An operation needs a node of its own on the other side. A VRF's instance has an entry to carry
  // it, the default instance hasn't. The same goes for sham-links, which have a counterpart only
  // in a VRF. The case with two instances deletes one and sets a router-id in the other; both mean
  // the default instance, so the request contradicts itself.
  expect({
      {routing("<instance nc:operation='create'><af>ipv4</af></instance>"), "<vrf nc:operation=\"create\">", ""},
      {routing("<instance nc:operation='create'><af>ipv4</af></instance>", "default"), "", "create" + no_entry},
      {instance("<areas nc:operation='replace'/>"), "", "replace isn't possible here"},
      {instance("<fast-reroute nc:operation='delete'/>"), "", "delete" + no_node},
      {area("<sham-links nc:operation='delete'/>"), "<sham-link-scopes nc:operation=\"delete\"/>", ""},
      {area("<sham-links nc:operation='remove'/>", "default"), "", "remove" + no_node},
      {routing("<instance nc:operation='delete'><af>ipv4</af></instance>"
               "<instance><af>ipv4</af><router-id>a</router-id></instance>",
               "default"),
       "", "/router-id: belongs to something that the request deletes elsewhere"},
      {process("<vrfs><vrf nc:operation='replace'><vrf-name>blue</vrf-name></vrf></vrfs>"),
       "<instance nc:operation=\"replace\">", ""},
      {process("<default-vrf nc:operation='delete'/>"), "", "delete isn't possible here"},
  });
}

TEST(Command, GivesTheDefaultVrfOneInstanceInAnyOrder) {
  // The parts stand in alphabetical order, which next_permutation needs as its start: only then
  // does the loop below run through all 24 orders before it returns false.
  std::string parts[] = {"<default-vrf><router-id>a</router-id></default-vrf>", "<nsr>true</nsr>", "<start/>",
                         "<vrfs><vrf><vrf-name>blue</vrf-name></vrf></vrfs>"};
  const auto result = [&] { return translate(process(parts[0] + parts[1] + parts[2] + parts[3])).result; };
  const std::string first = result();
  // The three neighbours show that settings of the process and of default-vrf end up in one
  // instance, in a fixed order, with start turned into enable.
  EXPECT_NE(first.find("<router-id>a</router-id><nsr><enable>true</enable></nsr><enable>true</enable>"), first.npos);
  while (std::next_permutation(std::begin(parts), std::end(parts))) EXPECT_EQ(result(), first);

  // An empty default-vrf still gives an instance. A VRF that merely bears the name default remains
  // a VRF.
  expect({
      {process("<default-vrf/>"), "rt:ipv4</af></instance>", ""},
      {vrf("", "default"), "rt:vrf-routing-instance", ""},
      {area("<sham-links><sham-link><local-id>a</local-id><remote-id>b</remote-id></sham-link></sham-links>",
            "default"),
       "", "/sham-links: has no counterpart outside VRFs"},
  });
}

TEST(Command, PrintsALargeResultWhole) {
  std::string interfaces, scopes;
  for (int i = 0; i < 2000; ++i) {
    // Both texts count through the same 2000 names, so an entry that is lost, doubled or out of
    // place shows up in the comparison.
    interfaces += "<interface><interface>" + std::to_string(i) + "</interface></interface>";
    scopes += "<name-scope><interface-name>" + std::to_string(i) + "</interface-name></name-scope>";
  }
  // The frame around the entries comes from a translation without any, so that this test depends
  // only on the list itself.
  const std::string expected = std::regex_replace(translate(area("<interfaces/>")).result, std::regex("<name-scopes/>"),
                                                  "<name-scopes>" + scopes + "</name-scopes>");
  EXPECT_EQ(translate(area("<interfaces>" + interfaces + "</interfaces>")).result, expected);
}

TEST(Command, SaysWhyAQuestionHasNoAnswer) {
  const auto state = [](Text ospf) {
    // Only tags called exactly routing are renamed, since a space or a bracket must follow:
    // routing-instance and routing-protocols go on with a hyphen and stay.
    return std::regex_replace(routing(ospf), std::regex("(</?routing)([ >])"), "$1-state$2");
  };
  // The first case has its router-id twice, yet the message is about operational state. An unknown
  // element is still reported as such, and so is an operation, which a question can't have.
  expect({
      {state("<instance/><instance><areas/><router-id/><router-id/></instance>"), "",
       "/instance/router-id: operational state isn't supported"},
      {state("<instance><areas/></instance>"), "", "/ospf: no operational state is available"},
      {state("<instance nc:operation='merge'/>"), "", "/instance: operational state takes no operation"},
      {state("<instance><color/></instance>"), "", "/color: unknown element"},
      {"<routing-state xmlns='urn:ietf:params:xml:ns:yang:ietf-routing'/>", "", "/routing-state: has no ospf"},
  });
}

TEST(Command, SaysLittleOfLongAndOddKeys) {
  // Long enough to show that a name is copied whole into the result but cut to 64 characters in a
  // message.
  const std::string long_name(100'000, 'x');
  const std::string two_vrfs = "<vrfs><vrf><vrf-name>a</vrf-name></vrf><vrf><vrf-name>b</vrf-name></vrf></vrfs>";
  const std::string too_long = "is longer than 1024 bytes and would have to be repeated";
  // In a message a line break is written as \x0a and U+2028 as its three UTF-8 bytes, while quotes
  // and backslashes get a backslash and ü stays readable. So a key can't break the message into
  // two lines. A long name passes as long as it is written once; with two VRFs or two instances it
  // would be needed twice and is refused.
  expect({
      {vrf("<new/>", "grün&#10;line 1: '\\&#x2028;."), "<name>grün",
       R"([vrf-name='grün\x0aline 1: \'\\\xe2\x80\xa8.']/new: not translated)"},
      {vrf("<" + long_name + "/>", long_name), long_name,
       "[vrf-name='" + long_name.substr(0, 64) + "...']/" + long_name.substr(0, 64) + "...: not translated"},
      {process(two_vrfs, long_name), "", too_long},
      {routing("<instance><af>ipv4</af></instance><instance><af>ipv4</af></instance>", "vrf", long_name), "", too_long},
  });
}

}  // namespace
