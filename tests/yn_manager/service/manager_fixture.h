// The account manager for tests, with its servers, and with users called Alice_00, Alice_01 and so
// on.
#pragma once

#include <future>
#include <optional>

#include "account_server.h"
#include "support/code.h"
#include "support/inbox.h"
#include "support/running_manager.h"
#include "yn_manager/requests/core.h"
#include "yn_manager/service/operation.h"

using States = std::pair<KroYnSigninState, KroYnActiveSigninState>;
inline constexpr States kSignedIn = {KRO_YN_SIGNIN_STATE_SIGNED_IN,
                                     KRO_YN_ACTIVE_SIGNIN_STATE_BACKGROUND};
inline constexpr States kSignedOut = {KRO_YN_SIGNIN_STATE_SIGNED_OUT,
                                      KRO_YN_ACTIVE_SIGNIN_STATE_SIGNED_OUT};
inline constexpr States kNotSignedUp = {KRO_YN_SIGNIN_STATE_NOT_SIGNED_UP,
                                        KRO_YN_ACTIVE_SIGNIN_STATE_NOT_SIGNED_UP};
inline constexpr States kLoggedIn = {KRO_YN_SIGNIN_STATE_SIGNED_IN,
                                     KRO_YN_ACTIVE_SIGNIN_STATE_ACTIVE};

class ManagerTest : public testing::Test {
 protected:
  struct Fetched {
    uint32_t result;
    std::string token;
    bool operator==(const Fetched&) const = default;
    friend void PrintTo(const Fetched& fetched, std::ostream* out) {
      *out << std::hex << fetched.result << " " << fetched.token;
    }
  };
  static Fetched TokenOf(int user) { return {0, AccessToken(user)}; }
  static Fetched Failure(uint32_t code) { return {code, "untouched"}; }

  void MakeUsers(int count, const SettingChanges& changes = {}) {
    std::vector<lab::Account> accounts;
    for (int number = 0; number < count; ++number) accounts.push_back(Account(number));
    MakeSignedInDevice(device_, accounts, changes);
  }
  void Rewrite(int user, const lab::Account& account) {
    constexpr uint8_t kKey[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
    lab::WriteAccountFiles(HomeOf(device_, kFirstUserId + user), account, kKey);
  }
  void Start(int users = 1) {
    MakeUsers(users);
    manager_.emplace();
  }

  static KroYnOnlineId Id(int user) { return OnlineId(Account(user).online_id); }

  static States StatesOf(int user) {
    KroYnSigninState state = {};
    KroYnActiveSigninState active = {};
    EXPECT_EQ(kroYnManagerHulGetSigninState(kFirstUserId + user, &state), 0);
    EXPECT_EQ(kroYnManagerHulGetActiveSigninState(kFirstUserId + user, &active), 0);
    return {state, active};
  }

  static Fetched FetchOn(int32_t request, int user,
                         decltype(kroYnManagerHulGetHulToken) get = kroYnManagerHulGetHulToken) {
    const KroYnOnlineId id = Id(user);
    KroYnAccessToken token = {"untouched", {}};
    KroYnIdToken id_token;
    const int32_t result = get(request, &id, &token, &id_token);
    return {Code(result), token.text};
  }
  static Fetched Fetch(int user) {
    const int32_t request = kroYnManagerHulCreateRequest();
    const Fetched fetched = FetchOn(request, user);
    EXPECT_EQ(kroYnManagerHulDeleteRequest(request), 0);
    return fetched;
  }
  static Fetched Cached(int user) {
    return FetchOn(0, user, [](int32_t, auto* id, auto* token, auto* id_token) {
      return kroYnManagerHulGetHulTokenNB(id, token, id_token);
    });
  }
  static std::future<Fetched> FetchMeanwhile(int32_t request, int user) {
    return std::async(std::launch::async, [=] { return FetchOn(request, user); });
  }

  // Waits until a command for the request has been accepted.
  static bool AwaitQueued(int32_t request) {
    return Eventually([&] {
      int32_t user_id = -1;
      return _kroYnManagerRequestGetLocalUserId(request, &user_id) == 0 && user_id != -1;
    });
  }

  // Returns an operation whose callback puts its outcome into `outcomes_`. If `request` is 0, it
  // creates a new request.
  KroYnManager::Operation NewOperation(int32_t request = 0) {
    KroYnManager::LoginSvc& login = *KroYnManager::LoginSvc::GetInstance();
    const auto note = [](int32_t, int32_t outcome, void* outcomes) {
      static_cast<Inbox<uint32_t>*>(outcomes)->Put(Code(outcome));
    };
    return {login, request != 0 ? request : login.CreateRequest(), {note, &outcomes_}};
  }
  uint32_t NextOutcome() { return outcomes_.Next(1).at(0); }

  AccountServer server_;
  TestDevice device_{server_.DeviceConf()};
  Inbox<uint32_t> outcomes_;
  std::optional<RunningManager> manager_;
};
