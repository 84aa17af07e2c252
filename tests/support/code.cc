#include "support/code.h"

#include <filesystem>
#include <sstream>
#include <string>

#include "support/files.h"

namespace {

// The constant that a header defines as `value`, as "kNoMemory in http/http_error.h", or nothing.
std::string ConstantIn(const std::string& header, const std::string& value) {
  const std::string text = ReadFile(SOURCES + header);
  const size_t found = text.find(value);
  if (found == text.npos) return "";
  const size_t end = text.rfind(" =", found);
  const size_t begin = text.rfind(' ', end - 1) + 1;
  return text.substr(begin, end - begin) + " in " + header;
}

// Reads the sources anew for each code: only a test that fails waits for it.
std::string NameOf(uint32_t code, const std::string& hexadecimal) {
  const std::string number = std::to_string(code & 0xff);
  const uint32_t prefix = code & 0xffffff00;
  std::string name;
  if (prefix == 0x80410100) {
    name = ConstantIn("net/libnet/net_error.h", "ResultOfError(" + number + ")");
  }
  if (name.empty() && (prefix == 0x80410100 || prefix == 0x80020000)) {
    name = ConstantIn("platform/errors.h", "= " + number + ",");
  }
  for (const auto& file : std::filesystem::recursive_directory_iterator(SOURCES)) {
    if (!name.empty()) break;
    if (file.path().extension() != ".h") continue;
    name = ConstantIn(std::filesystem::relative(file, SOURCES), "ErrorCode(" + hexadecimal + ")");
  }
  return name;
}

}  // namespace

void PrintTo(Code code, std::ostream* out) {
  std::ostringstream hexadecimal;
  hexadecimal << "0x" << std::hex << uint32_t{code};
  *out << hexadecimal.str();
  if (const std::string name = NameOf(code, hexadecimal.str()); !name.empty()) *out << ", " << name;
}
