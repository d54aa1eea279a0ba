// From rows to the module's tables, its exported functions, and the list of their names.
#include <algorithm>
#include <fstream>
#include <map>
#include <set>
#include <stdexcept>

#include "rows.h"

namespace generator {
namespace {

// The rows as they stand in the table: the roots come first, and children stand next to each other.
struct Table {
  std::vector<const Row*> rows;
  std::map<const Row*, std::size_t> index;
};

Table lay_out(const Rows& rows) {
  Table table{{rows.roots.begin(), rows.roots.end()}, {}};
  // Children are appended while the loop runs, which gives an order level by level. With 2 roots
  // and 3 children of the first, these get 2, 3 and 4. Roots keep the indexes below
  // rows.roots.size(), and write_exports tells a root by that.
  for (std::size_t i = 0; i < table.rows.size(); ++i) {
    // The pointer is copied out, since the insert below may move the storage that a reference
    // would point into.
    const Row* row = table.rows[i];
    table.index[row] = i;
    table.rows.insert(table.rows.end(), row->children.begin(), row->children.end());
  }
  return table;
}

bool has_hook(const Row& row) { return row.kind != Kind::leaf && row.kind != Kind::stub; }
bool has_callback(const Row& row) { return row.kind != Kind::augment && row.kind != Kind::stub; }

// Tables.

std::string quoted(const std::string& text) { return '"' + text + '"'; }

void write_declarations(const Table& table, std::ostream& out) {
  for (const Row* row : table.rows) {
    const char* type = row->kind == Kind::container ? "ContainerCallback " : "Callback ";
    if (row->kind != Kind::augment) out << "EXPORTED " << type << row->name() << ";\n";
    if (has_hook(*row)) out << "EXPORTED Callback " << row->hook_name() << ";\n";
  }
}

void write_targets(const Table& table, std::ostream& out) {
  out << "\nstatic constinit const Target targets[] = {\n";
  for (const Row* row : table.rows) {
    // A row's further targets follow its own without a gap, so write_node gets by with one pointer
    // and two counts.
    for (const std::vector<Target>* targets : {&row->targets, &row->further_targets}) {
      for (const auto& [path, ns, flags, shared] : *targets) {
        out << "    {" << quoted(path) << ", " << quoted(ns) << ", " << flags << ", " << shared << "},\n";
      }
    }
  }
  out << "};\n";
}

void write_node(const Table& table, const Row& row, std::size_t first_target, std::ostream& out) {
  // Indexed by enum value, so both lists must keep the order of Tree and Kind in rows.h.
  static constexpr const char* trees[] = {"configuration", "augmentation", "state", "native"};
  static constexpr const char* kinds[] = {"leaf", "container", "list", "augment", "stub"};
  out << "    {.tag = " << quoted(row.tag) << ", .ns = " << quoted(row.ns);
  out << (row.kind == Kind::container ? ", .container_callback = " : ", .callback = ")
      << (row.kind == Kind::augment ? "nullptr" : row.name());
  if (has_hook(row)) out << ", .augment_hook = " << row.hook_name();
  if (!row.children.empty()) out << ", .children = nodes + " << table.index.at(row.children.front());
  if (!row.targets.empty() || !row.further_targets.empty()) out << ", .targets = targets + " << first_target;
  // A key takes the count from its list. In a checked list that gives it the message; in a native
  // list the count is 0, and the key falls through to the path of its list.
  if (row.kind == Kind::leaf && row.key_count != 0) {
    out << ", .key_expected = ERROR_FORMAT(\"List key '" << row.tag << "' expected.\")";
  } else {
    out << ", .list_path = " << (row.list_path.empty() ? "nullptr" : quoted(row.list_path));
  }
  out << ", .child_count = " << row.children.size() << ", .target_count = " << row.targets.size()
      << ", .also_count = " << row.further_targets.size() << ", .key_count = " << row.key_count
      << ", .tree = Tree::" << trees[static_cast<int>(row.tree)]
      << ", .kind = Kind::" << kinds[static_cast<int>(row.kind)] << ", .choice_member = " << row.choice_member
      << ", .guarded = " << row.guarded << "},\n";
}

void write_nodes(const Table& table, std::ostream& out) {
  out << "\nconstinit const Node nodes[" << table.rows.size() << "] = {\n";
  std::size_t targets = 0;
  for (const Row* row : table.rows) {
    write_node(table, *row, targets, out);
    // Both kinds count, as in write_targets. After a row with 2 targets and 1 further one, the
    // next row starts 3 later.
    targets += row->targets.size() + row->further_targets.size();
  }
  out << "};\n";
}

// How many trace points a row needs is the engine's to know.
void write_labels(const Table& table, std::ostream& out) {
  out << "\nconstinit const Label labels[] = {\n";
  std::size_t leaves = 0, parents = 0, container_targets = 0;
  int keys = 0;
  for (const Row* row : table.rows) {
    // The two lengths mark where the word for the kind begins and ends in the name. With a prefix
    // of 40 characters and leaf_ they are 40 and 45.
    out << "    {" << quoted(row->name()) << ", " << row->prefix.size() << ", "
        << row->prefix.size() + row->kind_word.size() << ", points_for(" << leaves << ", " << parents << ")},\n";
    // Counted after the label is written, as a row's points start behind those of the rows before
    // it. Augments and stubs count as parents here.
    ++(row->kind == Kind::leaf ? leaves : parents);
    keys = std::max(keys, row->key_count);
    if (row->kind == Kind::container) container_targets = std::max(container_targets, row->targets.size());
  }
  // The engine's limits are compared with these models when the tables are compiled, so a list
  // with too many keys stops the build.
  out << "};\n\nstatic_assert(most_keys >= " << keys << " && most_container_targets >= " << container_targets << ");\n"
      << "static constinit auto points = fresh_points<points_for(" << leaves << ", " << parents << ")>();\n"
      << "constinit std::uint32_t* const trace_points = points.data();\n";
}

void write_tables(const Table& table, std::ostream& out) {
  // boolalpha stays set on the stream, and the writers below rely on it to print their flags as
  // true and false.
  out << std::boolalpha << "#include \"engine/log.h\"\n\nnamespace ospf {\n\n";
  write_declarations(table, out);
  write_targets(table, out);
  write_nodes(table, out);
  write_labels(table, out);
  out << "\n}  // namespace ospf\n";
}

// Exported functions. Each hands its arguments and its row to the engine.

struct Function {
  std::string name;
  const char* parameters;
  std::string body;
  std::string default_body;  // of a function that is generated under its name with two underscores as well
};

constexpr const char* parameters = "tqm_map_ctx* ctx, tqm_node* data, tqm_output_tree* out";
constexpr const char* container_parameters = "tqm_map_ctx* ctx, tqm_node* data, uint32_t count, tqm_output_tree* out";

std::vector<Function> functions_of(const Table& table, const Row& row, bool root) {
  const auto node = [&](const Row* of) { return "nodes[" + std::to_string(table.index.at(of)) + "]"; };
  const std::string arguments = "ctx, data, out, " + node(&row);
  std::vector<Function> functions;
  if (has_callback(row)) {
    const bool container = row.kind == Kind::container;
    // A list at index 7 may give frame::list<form::entry_in_place, Role::callback>(ctx, data, out,
    // nodes[7]). A container passes count as well, to match its longer parameter list.
    const auto call = [&](const Recipe& recipe, const char* role) {
      return "frame::" + recipe.frame + "<" + recipe.body + ", Role::" + role + ">(" +
             (container ? "ctx, data, count, out, " + node(&row) : arguments) + ")";
    };
    // With a replacement the plain name runs that, and the generated callback stays reachable
    // under the two underscores. Otherwise the plain name is left to the alias.
    functions.push_back({row.name(), container ? container_parameters : parameters,
                         row.replacement ? call(*row.replacement, "mapping") : "", call(row.generated, "callback")});
    // The walker's name lacks the word for the kind, which keeps it apart from the callback of the
    // same row.
    if (root) functions.push_back({row.prefix + row.suffix, parameters, "walk(" + arguments + ")", ""});
  } else if (row.kind == Kind::augment) {
    functions.push_back({row.name(), parameters, "enter(" + arguments + ")", ""});
  } else {
    functions.push_back(
        {row.name(), "tqm_map_ctx* ctx, tqm_node*, tqm_output_tree*", "accept(ctx, " + node(&row) + ")", ""});
  }
  if (has_hook(row)) {
    // With an augment attached the hook goes on to that augment's row. Without one the empty body
    // leaves the name weak, so a function from elsewhere can take it.
    functions.push_back({row.hook_name(), parameters,
                         row.augmentation ? "hand_over(" + arguments + ", " + node(row.augmentation) + ")" : "",
                         "meet_foreign_node(" + arguments + ")"});
  }
  if (row.guarded) {
    functions.push_back(
        {row.when_name(), "tqm_map_ctx* ctx, tqm_node* data", "handle_when(ctx, data, " + node(&row) + ")", ""});
  }
  return functions;
}

// Without a body of its own the plain name is a weak alias of the default, so that a function defined under it
// elsewhere takes the default's place when the library is linked.
void write_function(const Function& function, std::ostream& out) {
  const auto head = [&](const char* underscores) {
    return "EXPORTED uint32_t " + (underscores + function.name) + "(" + function.parameters + ")";
  };
  // An alias needs its target in the same translation unit, so the default is written out along
  // with it. functions_of must set at least one of the two bodies, as with neither the alias would
  // have no target.
  if (!function.default_body.empty()) out << head("__") << " { return " << function.default_body << "; }\n";
  if (function.body.empty()) {
    out << head("") << " __attribute__((weak, alias(\"__" << function.name << "\")));\n";
  } else {
    out << head("") << " { return " << function.body << "; }\n";
  }
}

// Being hidden, a mapping that nobody has written fails the link.
void declare_mappings(const Rows& rows, std::ostream& out) {
  // Several rows may name the same mapping. The set declares it once and keeps the declarations in
  // a fixed order.
  std::set<std::string> bodies;
  for (const Row& row : rows.all) {
    bodies.insert(row.generated.body);
    if (row.replacement) bodies.insert(row.replacement->body);
  }
  out << "namespace mapping {\n";
  for (const std::string& body : bodies) {
    if (!body.starts_with(mapping_scope)) continue;
    out << "[[gnu::visibility(\"hidden\")]] Body " << body.substr(mapping_scope.size()) << ";\n";
  }
  out << "}  // namespace mapping\n\n";
}

// The list has a line for each plain name: the name, "+" if it is exported with two underscores too, and the node.
void write_exports(const Rows& rows, const Table& table, std::ostream& code, std::ostream& list) {
  code << "#include \"engine/callbacks.h\"\n#include \"engine/walk.h\"\n\nnamespace ospf {\n\nusing std::uint32_t;\n\n";
  declare_mappings(rows, code);
  std::set<std::string> stubs;
  for (const Row& row : rows.all) {
    // Stubs of different augments can share a name, which can be defined only once. The first row
    // gives the function its node; the later ones stay in the table but get no function of their
    // own.
    if (row.kind == Kind::stub && !stubs.insert(row.name()).second) continue;
    for (const Function& function : functions_of(table, row, table.index.at(&row) < rows.roots.size())) {
      write_function(function, code);
      list << function.name << (function.default_body.empty() ? " - " : " + ") << row.path << '\n';
    }
  }
  code << "\n}  // namespace ospf\n";
}

}  // namespace

void write_rows(const Rows& rows, const std::string& folder) {
  // The numbers in nodes[7] and the like match the positions in tables.cpp because both files are
  // written from this one table. It points into rows, which has to outlive it.
  const Table table = lay_out(rows);
  std::ofstream tables(folder + "/tables.cpp"), exports(folder + "/exports.cpp"), list(folder + "/exports.txt");
  write_tables(table, tables);
  write_exports(rows, table, exports, list);
  // Output is buffered, so a failed write may not show before the flush. A file that couldn't be
  // opened is caught here as well.
  if (!tables.flush() || !exports.flush() || !list.flush()) throw std::runtime_error("can't write into " + folder);
}

}  // namespace generator
