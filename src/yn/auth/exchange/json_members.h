// Reads the members of a JSON answer one by one, as its bytes arrive.
#pragma once

#include <cstdint>
#include <string_view>

#include "yn/ynext/json/json_parse.h"

namespace kro::yn::auth {

// A member that is a text, a number, true or false. It is in the root object, or in the object
// "error" or "parentalControl" of the root. A member that is null counts as absent.
struct Member {
  // Returns the number that the text begins with. Returns 0 if there is none, or if it has more
  // than 64 bits.
  uint64_t Unsigned() const;

  bool in_root;
  std::string_view name;
  std::string_view text;  // empty for true and false
  bool is_true;
};

// Returns the number that a text begins with. Returns 0 if there is none, and INT32_MAX if it is
// too large.
int32_t LeadingNumber(std::string_view text, int radix = 10);

// The parser's filter. It lets through only the objects that a Member can be in.
extern const JsonDef kMemberFilter;

// Calls `take(const Member&)` for each member of a text that comes in chunks. A negative result of
// `take` ends the parse.
template <typename Take>
class MemberParser {
 public:
  explicit MemberParser(Take take) : take_(take) {
    kroYnJsonParse2Init(&info_, &kMemberFilter, OnEvent, this);
  }
  MemberParser(const MemberParser&) = delete;
  MemberParser& operator=(const MemberParser&) = delete;

  int32_t Feed(std::string_view chunk) {
    return kroYnJsonParse2(&info_, chunk.data(), static_cast<int32_t>(chunk.size()));
  }

 private:
  static int32_t OnEvent(JsonParseInfo*, int32_t event, uint32_t depth, uint32_t, const char* name,
                         const JsonValueElm* value, int32_t index, void* self) {
    if (event != kJsonValue || name == nullptr || index >= 0 || value->type == kJsonNull) return 0;
    return static_cast<MemberParser*>(self)->take_(
        Member{depth == 1, name, value->text, value->type == kJsonTrue});
  }

  Take take_;
  JsonParseInfo info_;
};

}  // namespace kro::yn::auth
