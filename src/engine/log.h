// Log lines. Every function of the module reports its steps to the host, each statement with a trace point of its
// own. A line costs one question to the host; its text is put together only when somebody wants to read it.
#pragma once

#include <array>

#include "tables.h"

namespace ospf {

enum class Level : std::uint8_t { error = 0, trace = 3 };

// A line as the host's log gets it, and which of its function's trace points it owns.
struct Message {
  Level level;
  const char* format;
  std::uint8_t point;
};

#define TRACE_FORMAT(text) "TRC: TQM: ctx=%p," text
#define ERROR_FORMAT(text) "ERR: TQM: ctx=%p," text

namespace message {
// Of any function.
inline constexpr Message start{Level::trace, TRACE_FORMAT("Start"), 0};
inline constexpr Message end{Level::trace, TRACE_FORMAT("End"), 1};
inline constexpr Message invalid_arguments{Level::error, ERROR_FORMAT("Invalid arguments passed!"), 2};
// Of a walker, an augment or the callback of a list, before it has done anything.
inline constexpr Message early_end{Level::trace, TRACE_FORMAT("End"), 3};
// Of a container's callback, which has a pair of these lines for each of its targets.
inline constexpr Message no_subtrees{Level::trace, TRACE_FORMAT("No subtrees"), 4};
inline constexpr Message mapping_done{Level::trace, TRACE_FORMAT("Mapping done for this node"), 5};
inline constexpr Message no_mapping_done{Level::trace, TRACE_FORMAT("No mapping done for this node"), 5};
// Of a when-handler.
inline constexpr Message no_when_input{Level::trace, TRACE_FORMAT("No valid input to validate when statement "), 2};
// Of a walker or an augment.
inline constexpr Message no_tag{Level::error, ERROR_FORMAT("Tag name is not available!"), 4};
inline constexpr Message unsupported_tag{Level::error, ERROR_FORMAT("Unsupported tag is specified in the request."), 5};
inline constexpr Message ignored_tag{Level::trace, TRACE_FORMAT("Unsupported tag. Ignoring."), 5};
inline constexpr Message processing{Level::trace, TRACE_FORMAT("Processing tag '%s'"), 6};
inline constexpr Message no_subtree{Level::error, ERROR_FORMAT("Failed to get subtrees!"), 6};
inline constexpr Message no_keys{Level::error, ERROR_FORMAT("No keys specified with a list node."), 7};
inline constexpr Message key_empty{Level::error, ERROR_FORMAT("Empty list key specified."), 8};
inline constexpr Message key_deleted{Level::error, ERROR_FORMAT("The key node should not have delete operation."), 9};
// Of the walker of a list, for each of its keys.
constexpr Message key_expected(const Node& key, std::uint32_t index) {
  return {Level::error, key.key_expected, static_cast<std::uint8_t>(10 + index)};
}
}  // namespace message

// Which of a node's functions speaks. Its name in the log and its trace points follow from that.
enum class Role : std::uint8_t {
  walker,
  callback,   // the generated one
  mapping,    // the callback that takes its place
  hook,       // the generated one
  hand_over,  // the hook that takes its place
  when_handler,
  instance_check,  // belongs to no node
};

// Where the trace points of a node's functions begin, in the order of the roles, and where they end.
inline constexpr std::uint32_t points_of_leaf[] = {0, 3, 6, 9};
inline constexpr std::uint32_t points_of_parent[] = {0, 12, 24, 36, 39, 42, 45};
inline constexpr int most_keys = 2, most_container_targets = 4;  // that these leave room for

constexpr std::uint32_t points_for(std::uint32_t leaves, std::uint32_t parents) {
  return leaves * std::span(points_of_leaf).back() + parents * std::span(points_of_parent).back();
}

// The host finds a trace point with all bits set.
template <std::size_t count>
constexpr std::array<std::uint32_t, count> fresh_points() {
  std::array<std::uint32_t, count> points{};
  points.fill(~0u);
  return points;
}

// The function that logs.
struct Speaker {
  tqm_map_ctx* ctx;
  const Node* node;
  Role role;
};

// Where a statement stands in the source; by default, where the function is called that takes it.
struct Site {
  Site(const char* file = __builtin_FILE(), std::uint32_t line = __builtin_LINE()) : file(file), line(line) {}
  const char* file;
  std::uint32_t line;
};

[[noreturn, gnu::cold]] void fail_without_context(Site site);
void write_line(Speaker self, Message message, bool logged, const char* text, Site site);

// A logging statement. The text fills the "%s" of a message that has one.
[[gnu::always_inline]] inline void say(const Speaker& self, const Message& message, const char* text = nullptr,
                                       Site site = {}) {
  if (self.ctx == nullptr) fail_without_context(site);
  tqm_debug_ctx& debug = self.ctx->_debug_ctx;
  const std::uint32_t logged = tqm_debug_should_log(&debug, static_cast<std::uint32_t>(message.level));
  if (__builtin_expect((logged | debug.trace_enabled) != 0, false)) write_line(self, message, logged != 0, text, site);
}

}  // namespace ospf
