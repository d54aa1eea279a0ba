// The host's interface, as far as the module uses it: the records that the host lays out and the functions
// that it supplies. Members named reserved belong to the host; the module neither reads nor writes them.
#pragma once

#include <cstddef>
#include <cstdint>

extern "C" {

// One node of a request tree.
struct tqm_node {
  const char* tag;
  const char* value;
  const char* ns;  // the URI of its namespace
  std::uint32_t reserved1;
  std::uint32_t operation;
  std::uint64_t reserved2[2];
  tqm_node* children;  // one after another
  std::uint32_t child_count;
  std::uint8_t reserved3[133];
  std::uint8_t flags;
  std::uint8_t reserved4[6];
};

// The flags of a node. Without children_present, neither the children nor their count say anything.
enum : std::uint8_t {
  tqm_has_value = 0x02,
  tqm_operation_set = 0x10,
  tqm_children_present = 0x40,
};

enum : std::uint32_t {
  tqm_operation_delete = 3,
  tqm_operation_remove = 4,  // a delete that doesn't mind if nothing is there
};

// The kinds of node that a walk enters.
enum : std::uint32_t {
  tqm_container = 1,
  tqm_list_entry = 2,
};

struct tqm_request_info {
  std::uint32_t type;
};

struct tqm_request {
  const tqm_request_info* info;
  std::uint64_t reserved[5];
  char* error_tag;  // a copy made by tqm_strdup, the host's from then on
};

struct tqm_debug_ctx {
  std::uint64_t reserved1[2];
  void* error_log;
  void* trace_log;
  void* trace_buffer;
  std::uint32_t trace_enabled;
  std::uint32_t reserved2;
};

struct tqm_map_ctx {
  std::uint64_t reserved1;
  tqm_request* request;
  tqm_debug_ctx _debug_ctx;
  std::uint8_t reserved2[788];
  std::uint32_t current_list_operation;
};

struct tqm_output_tree;

static_assert(sizeof(void*) == 8);
static_assert(sizeof(tqm_node) == 200);
static_assert(offsetof(tqm_node, tag) == 0 && offsetof(tqm_node, value) == 8 && offsetof(tqm_node, ns) == 16);
static_assert(offsetof(tqm_node, operation) == 28 && offsetof(tqm_node, children) == 48);
static_assert(offsetof(tqm_node, child_count) == 56 && offsetof(tqm_node, flags) == 193);
static_assert(offsetof(tqm_request, info) == 0 && offsetof(tqm_request, error_tag) == 48);
static_assert(offsetof(tqm_map_ctx, request) == 8 && offsetof(tqm_map_ctx, _debug_ctx) == 16);
static_assert(offsetof(tqm_map_ctx, _debug_ctx.error_log) == 32 && offsetof(tqm_map_ctx, _debug_ctx.trace_log) == 40);
static_assert(offsetof(tqm_map_ctx, _debug_ctx.trace_buffer) == 48);
static_assert(offsetof(tqm_map_ctx, _debug_ctx.trace_enabled) == 56);
static_assert(offsetof(tqm_map_ctx, current_list_operation) == 852);

// The output tree.
std::uint32_t tqm_map_datatree_add_path_flagged(tqm_map_ctx* ctx, tqm_output_tree* out, const char* path,
                                                const char* ns, const char* value, tqm_node* source, std::uint32_t zero,
                                                std::uint32_t is_list, std::uint32_t flags);
void tqm_add_to_output_list_ctx(tqm_map_ctx* ctx, tqm_node* node, tqm_output_tree* out);
void tqm_remove_from_output_list_ctx(tqm_map_ctx* ctx, tqm_node* node, tqm_output_tree* out);

// Where the walk stands.
void tqm_map_add_to_node_hierarchy(tqm_map_ctx* ctx, tqm_node* node, std::uint32_t kind);
void tqm_map_remove_from_node_hierarchy(tqm_map_ctx* ctx, tqm_node* node);
std::uint32_t tqm_map_update_current_list_node(tqm_map_ctx* ctx, const char* list_path);

// Questions about the request.
std::uint32_t tqm_map_do_these_match(const char* a, const char* b);
std::uint32_t tqm_map_is_request_add(tqm_node* node);
std::uint32_t tqm_map_is_request_delete(tqm_node* node);
void tqm_map_get_node_info(tqm_map_ctx* ctx, const char* path, const char* leaf, const char** text);

// Errors and texts.
void tqm_oc_error_path(tqm_map_ctx* ctx);
char* tqm_strdup(const char* text, const char* owner);
void tqm_strcpy_s(const char* function, char* destination, std::size_t size, const char* source);
void __strcat_to_buf(std::size_t size, char* destination, const char* source);

// Logs. The level is 3 for a trace line and 0 for an error line.
std::uint32_t tqm_debug_should_log(tqm_debug_ctx* debug, std::uint32_t level);
void _kvo_dt_log_filter_adv(void* log, int, int, int, int, int, std::uint32_t* trace_point, const char* format, ...);
std::uint32_t ret_nc_tqm_trace_index_incr();
void _kbulog(void* trace_buffer, std::uint64_t word, const char* line);
void qd_syslog(int severity, const char* format, ...);
}
