// What the generator reads from the models and writes out: everything that a row of the module's tables needs.
#pragma once

#include <deque>
#include <optional>
#include <string>
#include <vector>

namespace generator {

// These three are the engine's, see its tables.h. The values of the first two go into the tables by name.
enum class Tree { configuration, augmentation, state, native };
enum class Kind { leaf, container, list, augment, stub };
struct Target {
  std::string path;
  std::string ns;
  int flags;
  bool shared;
};

// What a callback is made of, by the engine's names.
struct Recipe {
  std::string frame;
  std::string body;  // a form, or with this scope a mapping
};
inline const std::string mapping_scope = "mapping::";

struct Row {
  Tree tree;
  Kind kind;
  std::string tag, ns;
  std::string path;  // in its model, for those who read about it

  // A function's name is made of these; the walker's lacks the word for its kind.
  std::string prefix, kind_word, suffix;
  std::string name() const { return prefix + kind_word + suffix; }
  std::string hook_name() const { return prefix + suffix + "_parse_augments"; }
  std::string when_name() const { return name() + "_handle_when"; }

  Recipe generated;
  std::optional<Recipe> replacement;  // what has the plain name instead
  std::vector<Target> targets, further_targets;

  std::vector<Row*> children;         // in the order in which the walker tests them
  const Row* augmentation = nullptr;  // the augment to which its hook hands over
  std::string list_path;              // of a list, and of a native key
  int key_count = 0;                  // of a list whose keys are checked, and of each of them
  bool choice_member = false, guarded = false;
};

struct Rows {
  std::deque<Row> all;      // in the order of the models
  std::vector<Row*> roots;  // the augments, and the containers that the host walks by name
};

// Throws what is wrong with the models.
Rows read_rows(const std::string& models);

// Writes tables.cpp, exports.cpp and exports.txt.
void write_rows(const Rows& rows, const std::string& folder);

}  // namespace generator
