#include "yn/auth/exchange/json_members.h"

#include <cstdlib>
#include <utility>

#include "base/number.h"
#include "base/text.h"

namespace kro::yn::auth {
namespace {

constexpr JsonDefEntry kRoot[] = {{kJsonMember, nullptr, 1}, kJsonDefEnd};
constexpr JsonDefEntry kOuter[] = {{kJsonMember, "error", 1},
                                   {kJsonMember, "parentalControl", 1},
                                   {kJsonMember, nullptr, 0},
                                   kJsonDefEnd};
constexpr JsonDefEntry kInner[] = {{kJsonMember, nullptr, 0}, kJsonDefEnd};
constexpr const JsonDefEntry* kLevels[] = {kRoot, kOuter, kInner};

}  // namespace

const JsonDef kMemberFilter = {kLevels, 3};

uint64_t Member::Unsigned() const {
  std::string_view digits = base::SkipWhiteSpace(text);
  return base::TakeNumber<uint64_t>(&digits).value_or(0);
}

int32_t LeadingNumber(std::string_view text, int radix) {
  char terminated[32];
  base::CopyTerminated(terminated, text);
  const long long number = strtoll(terminated, nullptr, radix);
  return std::in_range<int32_t>(number) ? static_cast<int32_t>(number) : INT32_MAX;
}

}  // namespace kro::yn::auth
