#include "yn_manager/bearer/ids.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "base/text.h"
#include "yn_manager/service/yn_manager_int.h"

namespace kro::yn {
namespace {

constexpr uint32_t kCommIdLength = 12;

}  // namespace

int32_t User::GetUser(int32_t user_id, User* user) {
  KroUserServiceRegisteredUserIdList list;
  if (const int32_t result = kroUserServiceGetRegisteredUserIdList(&list); result < 0)
    return result;
  // The empty entries of the list are kNoUser, so a search for kNoUser would find one.
  if (user_id == kNoUser || std::ranges::count(list.user_ids, user_id) == 0) {
    return KRO_YN_EXT_ERROR_USER_NOT_FOUND;
  }
  user->user_id_ = user_id;
  return 0;
}

int32_t User::GetAccountIdFromRegistory(uint64_t* account_id) const {
  return std::min(kroUserServiceGetYnAccountId(user_id_, account_id), 0);
}

int32_t User::GetAccountId(uint64_t* account_id) const {
  *account_id = 0;
  const int32_t result = GetAccountIdFromRegistory(account_id);
  return result == 0 && *account_id == 0 ? KRO_YN_EXT_ERROR_NO_ACCOUNT_ID : result;
}

int32_t User::HasAccountId(bool* has) const {
  uint64_t account_id = 0;
  const int32_t result = GetAccountIdFromRegistory(&account_id);
  if (result == 0) *has = account_id != 0;
  return result;
}

int32_t YnOnlineId::GetYnOnlineId(const User& user, KroYnOnlineId* id) {
  return std::min(kroYnManagerIntGetOnlineId(user.GetUserId(), id), 0);
}

int32_t YnOnlineId::GetYnOnlineId(const User& user, YnOnlineId* id) {
  KroYnOnlineId found = {};
  const int32_t result = GetYnOnlineId(user, &found);
  if (result == 0) id->id_ = found;
  return result;
}

int32_t YnOnlineId::SetYnOnlineIdStr(const char* text) {
  const size_t length = strnlen(text, sizeof id_.data + 1);
  if (length > sizeof id_.data) return KRO_YN_EXT_ERROR_INVALID_ARGUMENT;
  KroYnOnlineId id = {};  // `text` may be in this object
  memcpy(id.data, text, length);
  id_ = id;
  return 0;
}

int32_t YnCommId::Parse(YnCommId* id, const char* text) {
  return Parse(id, text, strnlen(text, kCommIdLength + 1));
}

int32_t YnCommId::Parse(YnCommId* id, const char* text, uint32_t length) {
  if (length != kCommIdLength || text[sizeof id->id_.data] != '_') {
    return KRO_YN_EXT_ERROR_INVALID_ARGUMENT;
  }
  char terminated[kCommIdLength + 1];
  base::CopyTerminated(terminated, {text, length});
  KroYnCommunicationId parsed = {};
  if (const int32_t result = kroYnUtilParseTitleId(&parsed, terminated); result < 0) return result;
  id->id_ = parsed;
  return 0;
}

int32_t YnCommId::Build(const YnCommId& id, char* text, uint32_t size) {
  std::fill_n(text, size, '\0');
  return std::min(kroYnUtilBuildTitleId(&id.id_, text, size), 0);
}

bool YnCommId::operator==(const YnCommId& other) const {
  return base::FieldText(id_.data) == base::FieldText(other.id_.data) && id_.num == other.id_.num;
}

int32_t YnEnv::GetYnEnv(YnEnv* env) { return std::min(kroYnUtilGetEnv(env->name), 0); }

}  // namespace kro::yn
