// Translates an OSPF configuration between the IETF model and the device's native one.
#include <exception>
#include <fstream>
#include <iostream>
#include <iterator>

#include "translation.h"

// Reads all input before translating it, and keeps standard output for the result, with losses and
// errors going to standard error. Exits with 2 on wrong usage, 1 on a caught exception.
int main(int argc, char** argv) {
  if (argc > 2 || (argc == 2 && argv[1][0] == '-')) {
    std::cerr << "usage: translate [FILE]\n"
                 "Translates an OSPF configuration, XML in a file or on standard input, between the IETF model\n"
                 "and the device's native one.\n";
    return 2;
  }
  try {
    std::ifstream file;
    if (argc == 2) file.open(argv[1]);
    std::istream& in = argc == 2 ? file : std::cin;
    const std::string xml(std::istreambuf_iterator<char>(in), {});
    // Catches a file that didn't open: the buffer iterators leave the stream's state alone.
    if (!in) throw std::runtime_error("can't read the file");
    const host::Translation translation = host::translate(xml);
    for (const std::string& loss : translation.losses) std::cerr << loss << '\n';
    // Without the flush, a failed write could go unnoticed by the test below.
    std::cout << translation.xml << std::flush;
    if (!std::cout) throw std::runtime_error("can't write the result");
  } catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
  }
}
