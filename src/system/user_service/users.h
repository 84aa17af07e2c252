// The state of the user service: a table with 16 slots for registered users, followed by 4 for
// guests. Nothing in this process adds a guest.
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

// May be used from any thread. The results of its functions are those of user_service.h.
//
// Nothing in this process calls GetInstance, CountRegisteredUsers, FindEmptySlot, FindSlot or
// SaveUserRegistry.
class KroUserService {
 public:
  static constexpr size_t kRegisteredSlots = 16;

  // Loads the registered users from the settings.
  KroUserService();
  void Terminate() {}

  // Finds a user, calls `access(user, slot)` under the lock, and returns its result.
  template <typename Access>
  int32_t WithUser(int32_t user_id, Access access) {
    base::Lock lock(mutex_);
    const auto user = std::ranges::find(users_, user_id, &KroUserServiceUserInfo::user_id);
    if (user == std::end(users_)) return KRO_USER_SERVICE_ERROR_NO_USER;
    return access(*user, user - std::begin(users_));
  }

  int32_t FindByAccountId(uint64_t account_id, int32_t* user_id);
  void ListUsers(KroUserServiceRegisteredUserIdList& list);

  // Reads the user's neighbourhood from the settings again. Does nothing for guests, because the
  // settings have none for them.
  static int32_t UpdateNeighborhoodRegistry(KroUserServiceUserInfo& user, size_t slot);

  static void GetHomeDirectory(int32_t user_id, std::span<char> path);
  static void GetSecureHomeDirectory(int32_t user_id, std::span<char> path);

  // Returns the service, or null if it isn't started.
  static std::shared_ptr<KroUserService> GetInstance();
  int32_t CountRegisteredUsers();
  // Returns the first slot that a registered user could get, or KRO_USER_SERVICE_ERROR_NO_SLOT.
  int32_t FindEmptySlot();
  // Returns the user's slot. The slots of guests are counted separately, from 0 again.
  int32_t FindSlot(int32_t user_id);
  // Writes a registered user to the settings. This process may only read the settings, so the call
  // returns their error.
  int32_t SaveUserRegistry(int32_t user_id);

 private:
  static constexpr size_t kSlots = std::size(KroUserServiceRegisteredUserIdList{}.user_ids);

  static int32_t LoadUserRegistry(KroUserServiceUserInfo& user, size_t slot);

  base::Mutex mutex_;
  // A slot whose user id is below 1 is empty.
  KroUserServiceUserInfo users_[kSlots] GUARDED_BY(mutex_) = {};
};

using TheUserService =
    frame::Instance<KroUserService,
                    frame::Refusals{
                        .not_initialized = KRO_USER_SERVICE_ERROR_NOT_INITIALIZED,
                        .already_initialized = KRO_USER_SERVICE_ERROR_ALREADY_INITIALIZED,
                        .null_pointer = KRO_USER_SERVICE_ERROR_ARGUMENT,
                        .no_memory = KRO_USER_SERVICE_ERROR_CREATE}>;
