// Translates an OSPF configuration between the IETF model and the device's native one.
#include <exception>
#include <fstream>
#include <iostream>
#include <sstream>
#include <stdexcept>

#include "translation.h"

namespace {

std::string read(std::istream& in, const std::string& name) {
  std::ostringstream text;
  if (in.peek() != EOF) text << in.rdbuf();
  if (in.bad() || !text) throw std::runtime_error("can't read " + name);
  return text.str();
}

std::string read_file(const std::string& name) {
  std::ifstream file(name);
  if (!file) throw std::runtime_error("can't read " + name);
  return read(file, name);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc > 2 || (argc == 2 && argv[1][0] == '-')) {
    std::cerr << "usage: translate [FILE]\n"
                 "Translates an OSPF configuration, XML in a file or on standard input, between the IETF model\n"
                 "and the device's native one.\n";
    return 2;
  }
  try {
    const host::Translation translation =
        host::translate(argc == 2 ? read_file(argv[1]) : read(std::cin, "standard input"));
    for (const std::string& loss : translation.losses) std::cerr << loss << '\n';
    std::cout << translation.xml << std::flush;
    if (!std::cout) throw std::runtime_error("can't write the result");
  } catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
  }
}
