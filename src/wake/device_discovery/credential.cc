#include "wake/device_discovery/credential.h"

#include <algorithm>

#include "base/number.h"
#include "base/text.h"
#include "system/regmgr/regmgr.h"
#include "system/user_service/user_service.h"
#include "yn_manager/service/yn_manager_hul.h"

namespace device_discovery {
namespace {

// Returns the number at the beginning of a text. Returns 0 if there is none, or if it has more than
// 32 bits.
uint32_t NumberIn(std::string_view text) {
  text = base::SkipWhiteSpace(text);
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  const uint32_t number = base::TakeNumber<uint32_t>(&text).value_or(0);
  return negative ? -number : number;
}

bool HasAccount(int32_t user, std::string_view account) {
  KroYnOnlineId online_id;
  KroYnMAccountId own;
  return user != kNoUser && kroYnManagerHulGetOnlineIdInternal(user, &online_id) >= 0 &&
         kroYnManagerHulGetMAccountId(&online_id, &own) >= 0 &&
         base::FieldText(own.text) == account;
}

}  // namespace

std::optional<int32_t> UserByNumber(std::string_view credential) {
  const auto number = static_cast<int32_t>(NumberIn(credential));
  if (number == 0) return std::nullopt;
  for (size_t slot = 0; slot < setting::kCompanionCredential.size(); ++slot) {
    int32_t stored, user;
    if (kroRegMgrGetInt(setting::kCompanionCredential[slot], &stored) < 0 || stored != number) {
      continue;
    }
    if (kroRegMgrGetInt(setting::kCompanionUserId[slot], &user) < 0) break;
    return user;
  }
  return std::nullopt;
}

std::optional<int32_t> UserByAccount(std::string_view credential) {
  KroUserServiceRegisteredUserIdList list;
  if (credential.empty() || kroUserServiceGetRegisteredUserIdList(&list) < 0) return std::nullopt;
  const auto user = std::ranges::find_if(
      list.user_ids, [credential](int32_t id) { return HasAccount(id, credential); });
  if (user == std::end(list.user_ids)) return std::nullopt;
  return *user;
}

bool IsPaired(const KroNetEtherAddr& device) {
  return device != KroNetEtherAddr() &&
         std::ranges::any_of(setting::kCompanionAddress, [&](uint32_t id) {
           KroNetEtherAddr paired;
           return kroRegMgrGetBin(id, &paired, sizeof paired) >= 0 && paired == device;
         });
}

}  // namespace device_discovery
