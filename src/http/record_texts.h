// Helpers for records whose texts are views into the bytes that a server has sent: cookies and
// challenges. To outlive those bytes, such a record is copied together with its texts.
#pragma once

#include <cstdint>
#include <memory_resource>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace http {

using OptionalText = std::optional<std::string_view>;

// Returns whether `text` can be sent as a part of a header line without ending that line.
inline bool StaysInLine(std::string_view text) {
  return text.find_first_of(std::string_view("\r\n\0", 3)) == text.npos;
}

// Returns how many characters the texts of `record` have together. `members` lists the texts as
// pointers to OptionalText members.
size_t LengthOfTexts(const auto& record, const auto& members) {
  size_t length = 0;
  for (const auto member : members) length += (record.*member).value_or("").size();
  return length;
}

// Copies the texts of `record` into one block, lets `record` refer to the copies, and returns the
// block, which the caller must keep as long as `record`. `members` lists the texts as pointers to
// OptionalText members.
std::pmr::vector<char> KeepTexts(auto& record, const auto& members,
                                 std::pmr::memory_resource* memory) {
  std::pmr::vector<char> block(LengthOfTexts(record, members), memory);
  char* next = block.data();
  for (const auto member : members) {
    OptionalText& text = record.*member;
    if (!text) continue;
    text = std::string_view(next, text->copy(next, text->size()));
    next += text->size();
  }
  return block;
}

}  // namespace http
