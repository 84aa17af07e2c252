#include "support/code.h"

#include <filesystem>
#include <optional>
#include <set>
#include <sstream>
#include <string>

#include "base/number.h"
#include "base/result.h"
#include "support/files.h"

namespace {

// Returns the constant that a header defines as `value`, for example "kNoMemory in
// http/http_error.h", or an empty text.
std::string ConstantIn(const std::string& header, const std::string& value) {
  const std::string text = ReadFile(SOURCES + header);
  const size_t found = text.find(value);
  if (found == text.npos) return "";
  const size_t end = text.rfind(" =", found);
  const size_t begin = text.rfind(' ', end - 1) + 1;
  return text.substr(begin, end - begin) + " in " + header;
}

std::string Hexadecimal(Code code) {
  std::ostringstream text;
  text << "0x" << std::hex << uint32_t{code};
  return text.str();
}

// Reads the sources again for each code, because only a test that fails has to wait for it.
std::string NameOf(Code code) {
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
    name = ConstantIn(std::filesystem::relative(file, SOURCES),
                      "ErrorCode(" + Hexadecimal(code) + ")");
  }
  return name;
}

}  // namespace

void PrintTo(Code code, std::ostream* out) {
  *out << Hexadecimal(code);
  if (const std::string name = NameOf(code); !name.empty()) *out << ", " << name;
}

std::string NamesOfCodesIn(std::string_view message) {
  std::string lines;
  std::set<int32_t> seen;
  for (size_t minus; (minus = message.find('-')) != message.npos;) {
    message.remove_prefix(minus);
    const std::optional<int32_t> number = base::TakeNumber<int32_t>(&message);
    if (!number) message.remove_prefix(1);
    // All codes begin with the hexadecimal digit 8. Small negative numbers needn't be looked up.
    if (number.value_or(0) > base::ErrorCode(0x8fffffff) || !seen.insert(*number).second) continue;
    const std::string name = NameOf(Code(*number));
    if (name.empty()) continue;
    lines += std::to_string(*number) + " is " + Hexadecimal(Code(*number)) + ", " + name + "\n";
  }
  return lines;
}
