// Translates a whole configuration into the other model.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace host {

struct Translation {
  std::string xml;
  std::vector<std::string> losses;  // what the other model can't say, a line each
};

// The answer is whole, or it is an Error that says where and why.
Translation translate(std::string_view xml);

}  // namespace host
