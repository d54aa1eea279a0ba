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

// The output tree. An add names a node by its path, without keys: it belongs to the entries that the walk is in. The
// texts last only for the call. Any status but 0 is a failure.
//   source   The node of the request whose operation holds for the target, or none. A deletion travels in no other way:
//            it is an add whose source has the operation delete or remove. Read that during the call, for the module
//            may have set it for this add alone.
//   is_list  1 if the target is the list entry that the walked node becomes. Its keys follow in adds of their own.
//   flags    1 for the IETF model's nodes from "ospf" down, but for a source of routes that a native "protocol-name"
//            adds; otherwise 0. The module counts on no effect of them.
// Most keys of the IETF model are added twice, in the namespace of the routing model and then in their own, and so are
// the keys of a native sham link. The two adds mean one leaf.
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
// Sets the text to the value of a leaf of the entry at that path, which the walk is in. The module asks for "type" of
// the routing instance, and for "netmask" and "as-xx" beside the native key that it maps, also where they stand behind
// it. Unanswered, a range or summary prefix loses its key and AS 65546 becomes 10, with status 0.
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
