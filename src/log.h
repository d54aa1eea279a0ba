// Log lines. Every function of the module reports its steps to the host, each statement with a trace point of its
// own. A line costs two questions to the host; its text is put together only when somebody wants to read it.
#pragma once

#include <source_location>

#include "schema.h"

namespace ospf {

// A line as the host's log gets it, and which of its function's trace points it owns.
struct Message {
  const char* format;
  std::uint8_t point;
};

namespace message {
#define TRACE "TRC: TQM: ctx=%p,"
#define ERROR "ERR: TQM: ctx=%p,"
inline constexpr Message start{TRACE "Start", 0};
inline constexpr Message end{TRACE "End", 1};
inline constexpr Message invalid_arguments{ERROR "Invalid arguments passed!", 2};
// Of a mapping callback. One with several targets has these lines for each of them, two trace points apart.
inline constexpr Message no_subtrees{TRACE "No subtrees", 3};
inline constexpr Message mapping_done{TRACE "Mapping done for this node", 4};
inline constexpr Message no_mapping_done{TRACE "No mapping done for this node", 4};
// Of a when-handler.
inline constexpr Message no_when_input{TRACE "No valid input to validate when statement ", 2};
// Of a walker or an augment entry.
inline constexpr Message no_tag{ERROR "Tag name is not available!", 3};
inline constexpr Message unsupported_tag{ERROR "Unsupported tag is specified in the request.", 4};
inline constexpr Message ignored_tag{TRACE "Unsupported tag. Ignoring.", 4};
inline constexpr Message processing{TRACE "Processing tag '%s'", 5};
inline constexpr Message no_subtree{ERROR "Failed to get subtrees!", 5};
inline constexpr Message no_keys{ERROR "No keys specified with a list node.", 6};
inline constexpr Message key_empty{ERROR "Empty list key specified.", 7};
inline constexpr Message key_deleted{ERROR "The key node should not have delete operation.", 8};
inline constexpr std::uint8_t key_expected = 9;  // of the first key; the lines stand with the keys
#undef TRACE
#undef ERROR
}  // namespace message

// What a function of a node does. Its name in the log follows from that and from the node.
enum class Role : std::uint8_t { walk, map, hook, when };

// Where the trace points of a node's functions begin, in the order of their roles, and where they end. A leaf has
// only its wrapper and its callback.
inline constexpr std::uint32_t first_leaf_point[] = {0, 3, 6};
inline constexpr std::uint32_t first_point[] = {0, 11, 22, 25, 28};

constexpr std::uint32_t trace_points_of(Kind kind) { return kind == Kind::leaf ? first_leaf_point[2] : first_point[4]; }

// The function that logs.
struct Speaker {
  tqm_map_ctx* ctx;
  const Node* node;  // whose function it is
  Role role;
  const char* name = nullptr;       // of a function written by hand,
  std::uint32_t* points = nullptr;  // and its trace points
};

[[noreturn]] void fail_without_context(const std::source_location& at);
void write_line(const Speaker& self, const Message& message, bool logged, const char* text, std::uint32_t line_number);

inline void say(const Speaker& self, const Message& message, const char* text = nullptr,
                std::source_location at = std::source_location::current()) {
  if (self.ctx == nullptr) fail_without_context(at);
  tqm_debug_ctx& debug = self.ctx->_debug_ctx;
  const bool logged = tqm_debug_should_log(&debug, message.format[0] == 'E' ? 0 : 3) != 0;
  if (logged || debug.trace_enabled != 0) write_line(self, message, logged, text, at.line());
}

// Reports a call without node or output tree.
std::uint32_t refuse_arguments(const Speaker& self, std::source_location at = std::source_location::current());

}  // namespace ospf
