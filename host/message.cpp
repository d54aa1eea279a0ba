/*
 * Puts an element's line number, its path and a given text into one line. append_path calls itself
 * for the parent first, so the path reads from the top down. Key values and names unknown to the
 * models pass through append_quote, which escapes them a character at a time and cuts them short.
 */
#include "message.h"

namespace host {
namespace {

constexpr std::size_t longest_quote = 64;  // in bytes

std::string_view first_character(std::string_view utf8) {
  std::size_t size = 1;
  while (size < utf8.size() && (utf8[size] & 0xc0) == 0x80) ++size;
  return utf8.substr(0, size);
}

// Control characters, and those of Unicode that end a line or turn its direction.
bool disturbs_line(std::string_view character) {
  const auto within = [&](std::string_view first, std::string_view last) {
    return first <= character && character <= last;
  };
  // Bytes compare as unsigned, so UTF-8 keeps the order of code points. Stray bytes from \x80 to
  // \xc1 fall into the first range and are escaped too.
  return character < " " || within("\x7f", "\xc2\x9f") || within("\xe2\x80\xa8", "\xe2\x80\xae") ||
         within("\xe2\x81\xa6", "\xe2\x81\xa9");
}

void append_escaped(std::string& line, std::string_view character) {
  constexpr std::string_view digits = "0123456789abcdef";
  if (disturbs_line(character)) {
    for (const unsigned char byte : character) line += {'\\', 'x', digits[byte >> 4], digits[byte & 15]};
  } else {
    if (character == "'" || character == "\\") line += '\\';
    line += character;
  }
}

// Appends a text that the client chose.
void append_quote(std::string& line, std::string_view text) {
  std::size_t done = 0;
  // The limit is looked at between characters, so none is cut in two: with 63 bytes done, one of
  // three bytes still goes in.
  while (done < text.size() && done < longest_quote) {
    const std::string_view character = first_character(text.substr(done));
    append_escaped(line, character);
    done += character.size();
  }
  if (done < text.size()) line += "...";
}

void append_path(std::string& line, const Element& element) {
  if (element.parent == nullptr) return;
  append_path(line, *element.parent);
  line += '/';
  if (element.definition == nullptr) return append_quote(line, element.name);
  line += element.name;
  for (const Element* key : element.keys) {
    // A missing key is null here: check_keys reports it with this very path.
    if (key == nullptr) continue;
    line.append("[").append(key->name).append("='");
    append_quote(line, key->value);
    line += "']";
  }
}

}  // namespace

std::string message_on(const Element& element, std::string_view text) {
  std::string line = "line " + std::to_string(element.line) + ": ";
  append_path(line, element);
  if (element.parent == nullptr) line += '/';
  return line.append(": ").append(text);
}

}  // namespace host
