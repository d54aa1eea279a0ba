/*
 * Turns log statements into what the host takes. The inline say passes on a line that is wanted,
 * and write_line serves two outputs independently: the host's log gets the bare format with a
 * trace point, the trace buffer a finished text. For the second, the speaking function's name is
 * put together from its node and role unless the speaker brings one.
 */
#include "log.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace ospf {
namespace {

constexpr std::size_t line_size = 1024;
// 17 characters. Every message format has to begin with a prefix of this length, as "ERR: TQM:
// ctx=%p," does too.
constexpr std::size_t prefix_length = sizeof "TRC: TQM: ctx=%p," - 1;

// Writes the name under which the function is defined. A generated callback or hook is defined with two leading
// underscores; its plain name is an alias.
void write_name(const Speaker& speaker, char (&name)[256]) {
  if (speaker.name != nullptr) {
    std::snprintf(name, sizeof name, "%s", speaker.name);
    return;
  }
  const Node& node = *speaker.node;
  const Module& module = modules[node.module];
  const bool generated = speaker.role == Role::map || speaker.role == Role::hook;
  const bool walks = speaker.role == Role::walk || speaker.role == Role::hook;
  // A list with letter a and words ospf_instance gives "..._list_lvla_ospf_instance" as a
  // callback; its hook leaves "list_" out and ends in "_parse_augments".
  const char* kind = node.kind == Kind::entry  ? (speaker.role == Role::walk ? "augment_" : "")
                     : walks                   ? ""
                     : node.kind == Kind::leaf ? "leaf_"
                     : node.kind == Kind::list ? "list_"
                                               : "cont_";
  const char* suffix = speaker.role == Role::hook   ? "_parse_augments"
                       : speaker.role == Role::when ? "_handle_when"
                                                    : "";
  std::snprintf(name, sizeof name, "%stlat_%s_ietf_ospf_%s_%slvl%c_%s%s", generated ? "__" : "", module.direction,
                module.token, kind, node.letter, node.words, suffix);
}

void write_trace(const Speaker& speaker, const char* format, const char* text, std::uint32_t line_number) {
  char name[256];
  write_name(speaker, name);
  char line[line_size];
  const int length = std::snprintf(line, sizeof line, "#%u: %.3s: %s:%u ctx=%p,", ret_nc_tqm_trace_index_incr(), format,
                                   name, line_number, static_cast<void*>(speaker.ctx));
  // snprintf returns the length the text would have had. Held to 1023, it leaves the second call
  // room for at least the terminator.
  const std::size_t used = std::min<std::size_t>(length, sizeof line - 1);
  std::snprintf(line + used, sizeof line - used, format + prefix_length, text);
  _kbulog(speaker.ctx->_debug_ctx.trace_buffer, 0x10101000000, line);
}

// A list's callback starts 11 points after the node's first, so its End line owns point 12. A leaf
// may speak only as walk or map, with three points for each.
std::uint32_t* trace_points_of(const Speaker& speaker) {
  if (speaker.points != nullptr) return speaker.points;
  const std::uint32_t* first = speaker.node->kind == Kind::leaf ? first_leaf_point : first_point;
  return trace_points + speaker.node->trace_points + first[static_cast<int>(speaker.role)];
}

}  // namespace

void fail_without_context(const std::source_location& at) {
  // The lock is never released, since the process ends here.
  flockfile(stderr);
  std::fprintf(stderr, "%s: %d %s -- assertion failed\n", at.file_name(), static_cast<int>(at.line()), "NULL != ctx");
  std::abort();
}

void write_line(const Speaker& self, const Message& message, bool logged, const char* text, std::uint32_t line_number) {
  const tqm_debug_ctx& debug = self.ctx->_debug_ctx;
  void* log = message.format[0] == 'E' ? debug.error_log : debug.trace_log;
  std::uint32_t* point = trace_points_of(self) + message.point;
  if (logged && text != nullptr) {
    _kvo_dt_log_filter_adv(log, 0, 0, 0, 0, 0, point, message.format, self.ctx, text);
  } else if (logged) {
    _kvo_dt_log_filter_adv(log, 0, 0, 0, 0, 0, point, message.format, self.ctx);
  }
  if (debug.trace_enabled != 0) write_trace(self, message.format, text, line_number);
}

std::uint32_t refuse_arguments(const Speaker& self, std::source_location at) {
  // Passing on the caller's position makes the trace show the line that refused.
  say(self, message::invalid_arguments, nullptr, at);
  tqm_oc_error_path(self.ctx);
  return status::invalid_arguments;
}

}  // namespace ospf
