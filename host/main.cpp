// The command: translates an OSPF configuration between the IETF model and the device's native one.
#include <fstream>
#include <iostream>

#include "translation.h"

namespace {

std::string read_all(std::istream& in, const std::string& name) {
  std::string text;
  char piece[1 << 16];
  while (in.read(piece, sizeof piece).gcount() != 0) text.append(piece, static_cast<std::size_t>(in.gcount()));
  if (!in.eof()) throw std::runtime_error("can't read " + name);
  return text;
}

std::string read_file(const std::string& name) {
  std::ifstream file(name);
  return read_all(file, name);
}

}  // namespace

int main(int argc, char** argv) {
  std::ios::sync_with_stdio(false);  // or every line of notes would be a system call
  if (argc > 2 || (argc == 2 && argv[1][0] == '-')) {
    std::cerr << "usage: translate [FILE]\n"
                 "Translates an OSPF configuration, XML in a file or on standard input, between the IETF model\n"
                 "and the device's native one.\n";
    return 2;
  }
  try {
    host::translate(argc == 2 ? read_file(argv[1]) : read_all(std::cin, "standard input"), std::cout, std::clog);
    if (!std::cout.flush()) throw std::runtime_error("can't write the result");
  } catch (const std::exception& error) {
    std::clog << error.what() << '\n';
    return 1;
  }
}
