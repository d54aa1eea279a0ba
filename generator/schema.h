// The schema as the generator hands it on: everything that a row of the module's tables needs.
#pragma once

#include <deque>
#include <string>
#include <vector>

#include "../src/log.h"

namespace generator {

using ospf::Kind;

struct Module {
  std::string ns;
  std::string token;  // its name in function names
  bool native;
};

struct Target {
  std::string path;
  std::string ns;
  int flags;
  bool shared;
};

struct Node {
  int module;
  Kind kind;
  std::string tag;
  std::string words;
  char letter;
  std::string callback;   // the plain name of what maps the node; of an entry, the entry itself
  std::string walker;     // the name of what walks it, with "_parse_augments" that of its hook
  std::string list_path;  // of a list, and of its keys
  std::vector<Target> targets;
  std::vector<Node*> children;  // in the order in which the walker tests them
  int key_count = 0;
  int row = 0;
  bool choice_member = false, key = false, inverted = false, accepted = false, gives_true = false, guarded = false;
};

struct Schema {
  std::vector<Module> modules;
  std::deque<Node> nodes;
  std::vector<Node*> roots;  // the entries, and the containers that the host walks by name
};

// Throws what is wrong with the models.
Schema read_schema(const char* folder);

}  // namespace generator
