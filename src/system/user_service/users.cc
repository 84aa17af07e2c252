#include "system/user_service/users.h"

#include <cstdio>

#include "platform/log.h"
#include "system/regmgr/regmgr.h"

namespace {

static_assert(KroUserService::kRegisteredSlots == setting::kUserId.size());

bool IsEmpty(const KroUserServiceUserInfo& user) { return user.user_id < 1; }

}  // namespace

KroUserService::KroUserService() {
  for (KroUserServiceUserInfo& user : users_) user.user_id = kNoUser;
  int32_t result = 0;
  for (size_t slot = 0; slot < kRegisteredSlots; ++slot) {
    const int32_t slot_result = LoadUserRegistry(users_[slot], slot);
    if (slot_result >= 0) continue;
    platform::Log("LoadUserRegistry: 0x%x\n", slot_result);
    result = slot_result;
  }
  if (result < 0) platform::Log("LoadUserInfoFromRegistry: 0x%x\n", result);
}

int32_t KroUserService::LoadUserRegistry(KroUserServiceUserInfo& user, size_t slot) {
  user.user_id = 0;
  const int32_t result = kroRegMgrGetInt(setting::kUserId[slot], &user.user_id);
  if (IsEmpty(user)) return result;
  kroRegMgrGetStr(setting::kUserName[slot], user.user_name, sizeof user.user_name);
  kroRegMgrGetBin(setting::kUserAccountId[slot], &user.account_id, sizeof user.account_id);
  return UpdateNeighborhoodRegistry(user, slot);
}

int32_t KroUserService::UpdateNeighborhoodRegistry(KroUserServiceUserInfo& user, size_t slot) {
  if (slot >= kRegisteredSlots) return 0;
  user.neighbourhood = 0;
  return kroRegMgrGetInt(setting::kUserNeighbourhood[slot], &user.neighbourhood);
}

int32_t KroUserService::FindByAccountId(uint64_t account_id, int32_t* user_id) {
  base::Lock lock(mutex_);
  for (const KroUserServiceUserInfo& user : users_) {
    if (IsEmpty(user) || user.account_id != account_id) continue;
    *user_id = user.user_id;
    return 0;
  }
  return KRO_USER_SERVICE_ERROR_NO_USER;
}

void KroUserService::ListUsers(KroUserServiceRegisteredUserIdList& list) {
  base::Lock lock(mutex_);
  std::ranges::fill(list.user_ids, kNoUser);
  int32_t* end = list.user_ids;
  for (size_t slot = 0; slot < kSlots; ++slot) {
    const int32_t user_id = users_[slot].user_id;
    if (slot < kRegisteredSlots ? IsRegisteredUser(user_id) : IsGuestUser(user_id)) {
      *end++ = user_id;
    }
  }
  std::sort(list.user_ids, end);
}

void KroUserService::GetHomeDirectory(int32_t user_id, std::span<char> path) {
  snprintf(path.data(), path.size(), "/user/home/%08x", user_id);
}

void KroUserService::GetSecureHomeDirectory(int32_t user_id, std::span<char> path) {
  snprintf(path.data(), path.size(), "/system_data/priv/home/%08x", user_id);
}

std::shared_ptr<KroUserService> KroUserService::GetInstance() { return TheUserService::Get(); }

int32_t KroUserService::CountRegisteredUsers() {
  base::Lock lock(mutex_);
  return kRegisteredSlots - std::count_if(users_, users_ + kRegisteredSlots, IsEmpty);
}

int32_t KroUserService::FindEmptySlot() {
  base::Lock lock(mutex_);
  const size_t slot = std::ranges::find_if(users_, IsEmpty) - users_;
  return slot < kRegisteredSlots ? static_cast<int32_t>(slot) : KRO_USER_SERVICE_ERROR_NO_SLOT;
}

int32_t KroUserService::FindSlot(int32_t user_id) {
  return WithUser(user_id, [](const KroUserServiceUserInfo&, size_t slot) {
    return static_cast<int32_t>(slot % kRegisteredSlots);
  });
}

int32_t KroUserService::SaveUserRegistry(int32_t user_id) {
  return WithUser(user_id, [](const KroUserServiceUserInfo& user, size_t slot) {
    if (slot >= kRegisteredSlots) return KRO_USER_SERVICE_ERROR_NO_USER;
    return std::min(
        {kroRegMgrSetInt(setting::kUserId[slot], user.user_id),
         kroRegMgrSetStr(setting::kUserName[slot], user.user_name, sizeof user.user_name),
         kroRegMgrSetBin(setting::kUserAccountId[slot], &user.account_id, sizeof user.account_id),
         kroRegMgrSetInt(setting::kUserNeighbourhood[slot], user.neighbourhood)});
  });
}
