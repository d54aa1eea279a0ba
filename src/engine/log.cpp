/*
 * Writes a line that say() has found wanted, to the host's log, to its trace buffer or to both.
 * The log gets the format, its arguments and the statement's own trace point; the buffer gets
 * finished text, built on the stack, with the function's name and source line. Name and trace
 * point both follow from the speaker's role and its node's label.
 */
#include "log.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "text.h"

namespace ospf {
namespace {

using Line = Text<1024>;

// Hosts know the module's lines in the trace buffer by this word.
constexpr std::uint64_t trace_word = 0x10101000000;

// The name under which the function is defined. A generated callback or hook is defined with two leading underscores;
// its plain name is an alias.
void write_name(Line& line, const Speaker& self) {
  if (self.role == Role::instance_check) {
    line << "vrf_cond_check_callback";
    return;
  }
  const Label& label = label_of(*self.node);
  const bool hook = self.role == Role::hook || self.role == Role::hand_over;
  if (self.role == Role::callback || self.role == Role::hook) line << "__";
  if (hook || (self.role == Role::walker && self.node->kind != Kind::augment)) {
    line << std::string_view(label.name, label.kind_begin) << label.name + label.kind_end;
  } else {
    line << label.name;
  }
  if (hook) line << "_parse_augments";
  if (self.role == Role::when_handler) line << "_handle_when";
}

void write_trace(const Speaker& self, const Message& message, const char* text, Site site) {
  Line line;
  line << "#" << ret_nc_tqm_trace_index_incr() << (message.level == Level::error ? ": ERR: " : ": TRC: ");
  write_name(line, self);
  line << ":" << site.line << " ctx=" << self.ctx << ",";
  // The context is already written, so the format's prefix is skipped. "TRC" and "ERR" are equally
  // long, so one length serves both levels.
  const char* wording = message.format + std::strlen(TRACE_FORMAT(""));
  if (text == nullptr) {
    line << wording;
  } else {
    // A text may only come with a format that holds "%s": without one, gap would be null here.
    const char* gap = std::strstr(wording, "%s");
    line << std::string_view(wording, gap) << text << gap + 2;
  }
  _kbulog(self.ctx->_debug_ctx.trace_buffer, trace_word, line.c_str());
}

std::uint32_t* trace_points_of(const Speaker& self) {
  static constinit auto of_instance_check = fresh_points<2>();
  // Must come before the node is touched, as this role has none. Two points leave room for start
  // and end only.
  if (self.role == Role::instance_check) return of_instance_check.data();
  const std::uint32_t* of_role = self.node->kind == Kind::leaf ? points_of_leaf : points_of_parent;
  // For a container's callback, mapping_done lands on first_point + 12 + 5. A leaf has room for
  // the first three roles only.
  return trace_points + label_of(*self.node).first_point + of_role[static_cast<int>(self.role)];
}

void write_log(const Speaker& self, const Message& message, const char* text) {
  const tqm_debug_ctx& debug = self.ctx->_debug_ctx;
  void* log = message.level == Level::error ? debug.error_log : debug.trace_log;
  std::uint32_t* point = trace_points_of(self) + message.point;
  if (text == nullptr) {
    _kvo_dt_log_filter_adv(log, 0, 0, 0, 0, 0, point, message.format, self.ctx);
  } else {
    _kvo_dt_log_filter_adv(log, 0, 0, 0, 0, 0, point, message.format, self.ctx, text);
  }
}

}  // namespace

void fail_without_context(Site site) {
  flockfile(stderr);
  std::fprintf(stderr, "%s: %d %s -- assertion failed\n", site.file, static_cast<int>(site.line), "NULL != ctx");
  std::abort();
}

void write_line(Speaker self, Message message, bool logged, const char* text, Site site) {
  if (logged) write_log(self, message, text);
  if (self.ctx->_debug_ctx.trace_enabled != 0) write_trace(self, message, text, site);
}

}  // namespace ospf
