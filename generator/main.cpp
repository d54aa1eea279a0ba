// Turns the YANG models into the module's tables and exported functions.
#include <iostream>
#include <stdexcept>

#include "rows.h"

int main(int argc, char** argv) try {
  if (argc != 3) throw std::runtime_error("usage: generate MODELS_FOLDER OUTPUT_FOLDER");
  generator::write_rows(generator::read_rows(argv[1]), argv[2]);
  return 0;
} catch (const std::exception& error) {
  std::cerr << "generate: " << error.what() << '\n';
  return 1;
}
