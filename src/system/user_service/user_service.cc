#include "system/user_service/user_service.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <memory>
#include <new>

#include "base/mutex.h"
#include "common_lib/qam/thread/mutex.h"
#include "system/regmgr/regmgr.h"
#include "system/user_service/user_info.h"

namespace {

constexpr int32_t kNoUser = -1;

constexpr bool IsRegisteredUser(int32_t user_id) { return user_id >> 28 == 1; }
constexpr bool IsGuestUser(int32_t user_id) { return user_id >> 28 == 2; }

class KroUserService {
 public:
  KroUserService();

  // Calls `access` with the user's record and its slot, under the lock, and returns its result.
  template <typename Access>
  int32_t WithUser(int32_t user_id, Access access) {
    base::Lock lock(mutex_);
    const auto user = std::ranges::find(users_, user_id, &KroUserServiceUserInfo::user_id);
    if (user == std::end(users_)) return KRO_USER_SERVICE_ERROR_NO_USER;
    return access(*user, user - std::begin(users_));
  }

  int32_t FindByAccountId(uint64_t account_id, int32_t* user_id);
  void ListUsers(KroUserServiceRegisteredUserIdList& list);

  // Reads the neighbourhood of a registered user anew; guests have none in the settings.
  static int32_t UpdateNeighborhoodRegistry(KroUserServiceUserInfo& user, size_t slot);

 private:
  static constexpr size_t kRegisteredSlots = setting::kUserId.size();
  static constexpr size_t kSlots = std::size(KroUserServiceRegisteredUserIdList{}.user_ids);

  static int32_t LoadUserRegistry(KroUserServiceUserInfo& user, size_t slot);

  qam::thread::RMutex mutex_{"KroUserService"};
  // The registered users' slots, then the guests'. An empty one has an id below 1.
  KroUserServiceUserInfo users_[kSlots] GUARDED_BY(mutex_) = {};
};

KroUserService::KroUserService() {
  for (KroUserServiceUserInfo& user : users_) user.user_id = kNoUser;
  int32_t result = 0;
  for (size_t slot = 0; slot < kRegisteredSlots; ++slot) {
    const int32_t slot_result = LoadUserRegistry(users_[slot], slot);
    if (slot_result >= 0) continue;
    printf("LoadUserRegistry: 0x%x\n", slot_result);
    result = slot_result;
  }
  if (result < 0) printf("LoadUserInfoFromRegistry: 0x%x\n", result);
}

int32_t KroUserService::LoadUserRegistry(KroUserServiceUserInfo& user, size_t slot) {
  user.user_id = 0;
  const int32_t result = kroRegMgrGetInt(setting::kUserId[slot], &user.user_id);
  if (user.user_id < 1) return result;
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
    if (user.user_id < 1 || user.account_id != account_id) continue;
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

std::unique_ptr<KroUserService> g_service;

int32_t CheckService() { return g_service ? 0 : KRO_USER_SERVICE_ERROR_NOT_INITIALIZED; }

// What a call that takes a pointer checks first.
int32_t CheckArgument(const void* argument) {
  if (int32_t result = CheckService(); result != 0) return result;
  return argument != nullptr ? 0 : KRO_USER_SERVICE_ERROR_ARGUMENT;
}

int32_t WriteHomeDirectory(const char* parent, int32_t user_id, char* buffer, uint32_t size) {
  if (int32_t result = CheckArgument(buffer); result != 0) return result;
  snprintf(buffer, size, "%s/%08x", parent, user_id);
  return 0;
}

}  // namespace

int32_t kroUserServiceInitialize(const void*) {
  if (g_service) return KRO_USER_SERVICE_ERROR_ALREADY_INITIALIZED;
  g_service.reset(new (std::nothrow) KroUserService);
  return g_service ? 0 : KRO_USER_SERVICE_ERROR_CREATE;
}

int32_t kroUserServiceTerminate() {
  if (int32_t result = CheckService(); result != 0) return result;
  g_service.reset();
  return 0;
}

int32_t kroUserServiceGetUserInfoString(int32_t user_id, KroUserServiceInfoType type, char* buffer,
                                        uint32_t size) {
  if (int32_t result = CheckArgument(buffer); result != 0) return result;
  return g_service->WithUser(user_id, [&](const KroUserServiceUserInfo& user, size_t) {
    return GetText(user, type, {buffer, size});
  });
}

int32_t kroUserServiceSetUserInfoString(int32_t user_id, KroUserServiceInfoType type,
                                        const char* text) {
  if (int32_t result = CheckArgument(text); result != 0) return result;
  return g_service->WithUser(
      user_id, [&](KroUserServiceUserInfo& user, size_t) { return SetText(user, type, text); });
}

int32_t kroUserServiceGetUserInfoInt32(int32_t user_id, KroUserServiceInfoType type,
                                       int32_t* value) {
  if (int32_t result = CheckArgument(value); result != 0) return result;
  return g_service->WithUser(user_id, [&](KroUserServiceUserInfo& user, size_t slot) {
    KroUserService::UpdateNeighborhoodRegistry(user, slot);
    return GetInt32(user, type, value);
  });
}

int32_t kroUserServiceSetUserInfoInt32(int32_t user_id, KroUserServiceInfoType type,
                                       int32_t value) {
  if (int32_t result = CheckService(); result != 0) return result;
  return g_service->WithUser(
      user_id, [&](KroUserServiceUserInfo& user, size_t) { return SetInt32(user, type, value); });
}

int32_t kroUserServiceGetUserInfoUInt64(int32_t user_id, KroUserServiceInfoType type,
                                        uint64_t* value) {
  if (int32_t result = CheckArgument(value); result != 0) return result;
  return g_service->WithUser(user_id, [&](const KroUserServiceUserInfo& user, size_t) {
    return GetUInt64(user, type, value);
  });
}

int32_t kroUserServiceSetUserInfoUInt64(int32_t user_id, KroUserServiceInfoType type,
                                        uint64_t value) {
  if (int32_t result = CheckService(); result != 0) return result;
  return g_service->WithUser(
      user_id, [&](KroUserServiceUserInfo& user, size_t) { return SetUInt64(user, type, value); });
}

int32_t kroUserServiceGetUserName(int32_t user_id, char* buffer, uint32_t size) {
  return kroUserServiceGetUserInfoString(user_id, KRO_USER_SERVICE_USER_NAME, buffer, size);
}

int32_t kroUserServiceSetUserName(int32_t user_id, const char* name) {
  return kroUserServiceSetUserInfoString(user_id, KRO_USER_SERVICE_USER_NAME, name);
}

int32_t kroUserServiceGetPasscode(int32_t user_id, char* buffer, uint32_t size) {
  return kroUserServiceGetUserInfoString(user_id, KRO_USER_SERVICE_PASSCODE, buffer, size);
}

int32_t kroUserServiceSetPasscode(int32_t user_id, const char* passcode) {
  return kroUserServiceSetUserInfoString(user_id, KRO_USER_SERVICE_PASSCODE, passcode);
}

int32_t kroUserServiceGetAccountRemarks(int32_t user_id, char* buffer, uint32_t size) {
  return kroUserServiceGetUserInfoString(user_id, KRO_USER_SERVICE_ACCOUNT_REMARKS, buffer, size);
}

int32_t kroUserServiceSetAccountRemarks(int32_t user_id, const char* remarks) {
  return kroUserServiceSetUserInfoString(user_id, KRO_USER_SERVICE_ACCOUNT_REMARKS, remarks);
}

int32_t kroUserServiceGetYnLoginId(int32_t user_id, char* buffer, uint32_t size) {
  return kroUserServiceGetUserInfoString(user_id, KRO_USER_SERVICE_YN_LOGIN_ID, buffer, size);
}

int32_t kroUserServiceSetYnLoginId(int32_t user_id, const char* login_id) {
  return kroUserServiceSetUserInfoString(user_id, KRO_USER_SERVICE_YN_LOGIN_ID, login_id);
}

int32_t kroUserServiceGetAutoLoginEnabled(int32_t user_id, int32_t* enabled) {
  return kroUserServiceGetUserInfoInt32(user_id, KRO_USER_SERVICE_AUTO_LOGIN, enabled);
}

int32_t kroUserServiceSetAutoLoginEnabled(int32_t user_id, int32_t enabled) {
  return kroUserServiceSetUserInfoInt32(user_id, KRO_USER_SERVICE_AUTO_LOGIN, enabled);
}

int32_t kroUserServiceGetYnAccountId(int32_t user_id, uint64_t* account_id) {
  return kroUserServiceGetUserInfoUInt64(user_id, KRO_USER_SERVICE_YN_ACCOUNT_ID, account_id);
}

int32_t kroUserServiceSetYnAccountId(int32_t user_id, uint64_t account_id) {
  return kroUserServiceSetUserInfoUInt64(user_id, KRO_USER_SERVICE_YN_ACCOUNT_ID, account_id);
}

int32_t kroUserServiceGetUserIdByYnAccountId(uint64_t account_id, int32_t* user_id) {
  if (int32_t result = CheckArgument(user_id); result != 0) return result;
  return g_service->FindByAccountId(account_id, user_id);
}

int32_t kroUserServiceGetRegisteredUserIdList(KroUserServiceRegisteredUserIdList* list) {
  if (int32_t result = CheckArgument(list); result != 0) return result;
  g_service->ListUsers(*list);
  return 0;
}

int32_t kroUserServiceGetHomeDirectory(int32_t user_id, char* buffer, uint32_t size) {
  return WriteHomeDirectory("/user/home", user_id, buffer, size);
}

int32_t kroUserServiceGetSecureHomeDirectory(int32_t user_id, char* buffer, uint32_t size) {
  return WriteHomeDirectory("/system_data/priv/home", user_id, buffer, size);
}

int32_t kroUserServiceIsGuestUser(int32_t user_id) { return IsGuestUser(user_id) ? 1 : 0; }
