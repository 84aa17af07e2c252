// The table behind user_service.h: 16 slots for registered users, then 4 for guests. Safe from any
// thread. Results: user_service.h.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <memory>
#include <span>

#include "base/mutex.h"
#include "common_lib/frame/instance.h"
#include "system/user_service/user_info.h"
#include "system/user_service/user_service.h"

constexpr bool IsRegisteredUser(int32_t user_id) { return user_id >> 28 == 1; }
constexpr bool IsGuestUser(int32_t user_id) { return user_id >> 28 == 2; }

class KroUserService {
 public:
  static constexpr size_t kRegisteredSlots = 16;

  // Null while the service is not started.
  static std::shared_ptr<KroUserService> GetInstance();

  // Loads the registered users from the settings.
  KroUserService();
  void Terminate() {}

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

  int32_t CountRegisteredUsers();
  // The number of a slot, counted from 0 among the registered users' or the guests'.
  int32_t FindEmptySlot();
  int32_t FindSlot(int32_t user_id);

  // Writes a registered user's settings. This process may not, so it gives the registry's refusal.
  int32_t SaveUserRegistry(int32_t user_id);
  // Reads the neighbourhood of a registered user anew; guests have none in the settings.
  static int32_t UpdateNeighborhoodRegistry(KroUserServiceUserInfo& user, size_t slot);

  static void GetHomeDirectory(int32_t user_id, std::span<char> path);
  static void GetSecureHomeDirectory(int32_t user_id, std::span<char> path);

 private:
  static constexpr size_t kSlots = std::size(KroUserServiceRegisteredUserIdList{}.user_ids);

  static int32_t LoadUserRegistry(KroUserServiceUserInfo& user, size_t slot);

  base::Mutex mutex_;
  // An empty slot has an id below 1.
  KroUserServiceUserInfo users_[kSlots] GUARDED_BY(mutex_) = {};
};

using TheUserService =
    frame::Instance<KroUserService,
                    frame::Refusals{
                        .not_initialized = KRO_USER_SERVICE_ERROR_NOT_INITIALIZED,
                        .already_initialized = KRO_USER_SERVICE_ERROR_ALREADY_INITIALIZED,
                        .null_pointer = KRO_USER_SERVICE_ERROR_ARGUMENT,
                        .no_memory = KRO_USER_SERVICE_ERROR_CREATE}>;
