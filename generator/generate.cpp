// Writes the module's tables and exported functions.
//
//   generate MODELS OUTPUT
//
// reads the YANG models in the folder MODELS and writes tables.cpp, exports.cpp and rows.h into the folder OUTPUT.
#include <exception>
#include <fstream>
#include <iostream>

#include "schema.h"

using namespace generator;

namespace {

// Gives every node its row: the roots come first, and children stand next to each other.
std::vector<const Node*> lay_out(const Schema& schema) {
  // The copy of the roots grows while the loop runs over it, so the walk goes level by level. With
  // roots A and B, where A has the children a1 and a2, the rows are A 0, B 1, a1 2 and a2 3. The
  // size is read anew on each pass, or the added children would get no row.
  std::vector<Node*> rows = schema.roots;
  for (std::size_t i = 0; i < rows.size(); ++i) {
    rows[i]->row = static_cast<int>(i);
    // This refers to the node's own list and not into rows, so it stays valid when the insert
    // moves the storage of rows.
    const std::vector<Node*>& children = rows[i]->children;
    rows.insert(rows.end(), children.begin(), children.end());
  }
  return {rows.begin(), rows.end()};
}

// Empty text becomes a null pointer in the table, not an empty string.
std::string quoted(const std::string& text) { return text.empty() ? "nullptr" : '"' + text + '"'; }

bool has_hook(const Node& node) { return node.kind != Kind::leaf && node.kind != Kind::by_hand; }

void write_declarations(const std::vector<const Node*>& rows, std::ostream& out) {
  for (const Node* node : rows) {
    const char* type = node->kind == Kind::container ? "ContainerCallback " : "Callback ";
    if (node->kind != Kind::entry) out << "EXPORTED ospf::" << type << node->callback << ";\n";
    if (has_hook(*node)) out << "EXPORTED ospf::Callback " << node->walker << "_parse_augments;\n";
  }
}

// first_target and first_point are what the rows before this one have used up, as write_tables
// sums them. The designated initialisers must come in the order in which the engine declares the
// members, so a new one can't go just anywhere.
void write_node(const Node& node, std::size_t first_target, std::size_t first_point, bool native, std::ostream& out) {
  out << "    {.tag = " << quoted(node.tag) << ", .words = " << quoted(node.words)
      << (node.kind == Kind::container ? ", .container_callback = " : ", .callback = ")
      << (node.kind == Kind::entry ? "nullptr" : node.callback);
  if (has_hook(node)) out << ", .augment_hook = " << node.walker << "_parse_augments";
  if (!node.targets.empty()) out << ", .targets = targets + " << first_target;
  // A row gets either the message or the path. The key of a module that isn't native has the
  // message, with its tag filled in now and %p left for later formatting.
  if (node.key && !native) {
    out << ", .key_expected = \"ERR: TQM: ctx=%p,List key '" << node.tag << "' expected.\"";
  } else {
    out << ", .list_path = " << quoted(node.list_path);
  }
  // Row 0 belongs to a root, so as a first child it can stand for none. Otherwise the first
  // child's row and the count are enough, since lay_out puts siblings side by side.
  out << ", .trace_points = " << first_point
      << ", .first_child = " << (node.children.empty() ? 0 : node.children.front()->row)
      << ", .child_count = " << node.children.size() << ", .target_count = " << node.targets.size()
      << ", .key_count = " << node.key_count << ", .module = " << node.module << ", .kind = Kind("
      << static_cast<int>(node.kind) << "), .letter = '" << node.letter << "'";
  if (node.choice_member) out << ", .choice_member = true";
  if (node.key) out << ", .key = true";
  if (node.inverted) out << ", .inverted = true";
  if (node.accepted) out << ", .accepted = true";
  if (node.gives_true) out << ", .gives_true = true";
  if (node.guarded) out << ", .guarded = true";
  out << "},\n";
}

void write_tables(const Schema& schema, const std::vector<const Node*>& rows, std::ostream& out) {
  out << "#include \"log.h\"\n\n#include <array>\n\n";
  write_declarations(rows, out);
  out << "\nnamespace ospf {\n\nconstinit const Module modules[] = {\n";
  for (const Module& module : schema.modules) {
    out << "    {" << quoted(module.ns) << ", " << (module.native ? "\"qi\"" : "\"iq\"") << ", " << quoted(module.token)
        << ", " << module.native << "},\n";
  }
  out << "};\n\nstatic constinit const Target targets[] = {\n";
  for (const Node* node : rows) {
    for (const Target& target : node->targets) {
      out << "    {" << quoted(target.path) << ", " << quoted(target.ns) << ", " << target.flags << ", "
          << target.shared << "},\n";
    }
  }
  out << "};\n\nconstinit const Node nodes[] = {\n";
  // Both sums grow after a row is written. Rows with 2, 0 and 1 targets start at 0, 2 and 2, which
  // holds as long as the loop above writes the targets in the same order of rows.
  std::size_t targets = 0, points = 0;
  for (const Node* node : rows) {
    write_node(*node, targets, points, schema.modules[node->module].native, out);
    targets += node->targets.size();
    points += ospf::trace_points_of(node->kind);
  }
  out << "};\n\nstatic constinit auto points = [] {\n  std::array<std::uint32_t, " << points
      << "> all{};\n  all.fill(~0u);\n  return all;\n}();\nconstinit std::uint32_t* const trace_points = points.data();\n"
      << "\n}  // namespace ospf\n";
}

void write_exports(const Schema& schema, const std::vector<const Node*>& rows, std::ostream& out) {
  // Indexed by the value of Kind. There is no entry for by_hand, so those rows must be skipped
  // before the lookup.
  constexpr const char* macros[] = {"LEAF", "CONTAINER", "LIST", "ENTRY"};
  out << "#include \"exports.h\"\n\n";
  for (const Node* node : rows) {
    if (node->kind == Kind::by_hand) continue;
    out << macros[static_cast<int>(node->kind)] << '(' << node->callback << ", " << node->row << ")\n";
    if (has_hook(*node)) out << "HOOK(" << node->walker << "_parse_augments, " << node->row << ")\n";
    if (node->guarded) out << "WHEN(" << node->callback << "_handle_when, " << node->row << ")\n";
  }
  for (const Node* root : schema.roots) {
    if (root->kind != Kind::entry) out << "WALKER(" << root->walker << ", " << root->row << ")\n";
  }
}

void write_rows(const std::vector<const Node*>& rows, std::ostream& out) {
  out << "// The rows of the nodes, by the names of their callbacks.\n#pragma once\n\nnamespace ospf::row {\n\nenum {\n";
  for (const Node* node : rows) {
    if (node->kind <= Kind::list) out << "  " << node->callback << " = " << node->row << ",\n";
  }
  out << "};\n\n}  // namespace ospf::row\n";
}

}  // namespace

int main(int argc, char** argv) try {
  if (argc != 3) throw std::runtime_error("usage: generate MODELS OUTPUT");
  const Schema schema = read_schema(argv[1]);
  // lay_out has to run before the writers, because it sets the row numbers that they read from the
  // nodes. The rows point into schema, which has to outlive them.
  const std::vector<const Node*> rows = lay_out(schema);
  const std::string folder = argv[2];
  // The files are opened once the models have been read, so a mistake in the models leaves earlier
  // output as it was.
  std::ofstream tables(folder + "/tables.cpp"), exports(folder + "/exports.cpp"), names(folder + "/rows.h");
  tables << std::boolalpha;
  write_tables(schema, rows, tables);
  write_exports(schema, rows, exports);
  write_rows(rows, names);
  // A file that couldn't be opened shows up here too, since its stream stays in the failed state.
  if (!tables.flush() || !exports.flush() || !names.flush()) throw std::runtime_error("can't write into " + folder);
  return 0;
} catch (const std::exception& error) {
  std::cerr << "generate: " << error.what() << '\n';
  return 1;
}
