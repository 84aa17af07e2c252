// The members of a JSON answer, one by one as its bytes arrive.
#pragma once

#include <cstdint>
#include <string_view>

#include "yn/ynext/json/json_parse.h"

namespace kro::yn::auth {

// A scalar of the root object, or of the objects "error" and "parentalControl" in it. A member that
// is null counts as absent.
struct Member {
  // The number that the text begins with; 0 without one, and for one beyond 64 bits.
  uint64_t Unsigned() const;

  bool in_root;
  std::string_view name;
  std::string_view text;  // empty for true and false
  bool is_true;
};

// The number that a server's text begins with: 0 without one, INT32_MAX for one out of range.
int32_t LeadingNumber(std::string_view text, int radix = 10);

extern const JsonDef kMemberFilter;

// `take(const Member&)` ends the parse with a negative result.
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
