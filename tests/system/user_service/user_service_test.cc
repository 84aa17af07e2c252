#include "system/user_service/user_service.h"

#include <gmock/gmock.h>

#include <cstring>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "support/device_settings.h"
#include "system/regmgr/regmgr.h"
#include "system/user_service/users.h"

namespace {

using testing::Each;
using testing::ElementsAre;

constexpr int32_t kAnna = 0x10000005;
constexpr int32_t kBen = 0x10000002;
constexpr int32_t kNobody = 0x10000009;

// A console with two users. The other slots are empty.
class UserService : public DeviceTest {
 protected:
  UserService() {
    WriteSettings(device_,
                  "UserId[0] = 0x10000005\n"
                  "UserName[0] = Anna\n"
                  "UserAccountId[0] = 0x1122334455667788\n"
                  "UserNeighbourhood[0] = 7\n"
                  "UserId[1] = 0x10000002\n"
                  "UserName[1] = Sixteen letters.\n"
                  "UserAccountId[1] = 0x1122334455667788\n"
                  "UserId[2] = 0\n");
    kroRegMgrModuleStart();
    EXPECT_EQ(kroUserServiceInitialize(nullptr), 0);
  }
};

TEST_F(UserService, ListsItsUsers) {
  KroUserServiceRegisteredUserIdList list;
  ASSERT_EQ(kroUserServiceGetRegisteredUserIdList(&list), 0);
  EXPECT_THAT(std::span(list.user_ids).first(2), ElementsAre(kBen, kAnna));
  EXPECT_THAT(std::span(list.user_ids).subspan(2), Each(-1));
  EXPECT_EQ(kroUserServiceGetRegisteredUserIdList(nullptr), KRO_USER_SERVICE_ERROR_ARGUMENT);
}

TEST_F(UserService, FindsAUserByAccount) {
  int32_t user = 0;
  EXPECT_EQ(kroUserServiceGetUserIdByYnAccountId(0x1122334455667788, &user), 0);
  EXPECT_EQ(user, kAnna);  // the first of two
  // Empty slots have the account 0 too, but they don't count as users.
  EXPECT_EQ(kroUserServiceGetUserIdByYnAccountId(0, &user), KRO_USER_SERVICE_ERROR_NO_USER);
  EXPECT_EQ(kroUserServiceSetYnAccountId(kBen, 0), 0);
  EXPECT_EQ(kroUserServiceGetUserIdByYnAccountId(0, &user), 0);
  EXPECT_EQ(user, kBen);
}

TEST_F(UserService, GivesTexts) {
  char buffer[64];
  memset(buffer, '#', sizeof buffer);
  EXPECT_EQ(kroUserServiceGetUserName(kAnna, buffer, 16), KRO_USER_SERVICE_ERROR_BUFFER_TOO_SMALL);
  EXPECT_EQ(kroUserServiceGetUserName(kAnna, buffer, 63), 0);
  EXPECT_EQ(std::string(buffer, 64), "Anna" + std::string(59, '\0') + "#");
  EXPECT_EQ(kroUserServiceGetUserName(kBen, buffer, 17), 0);
  EXPECT_STREQ(buffer, "Sixteen letters.");

  // A login id can fill the smallest buffer that is allowed. In that case, no zero byte follows it.
  EXPECT_EQ(kroUserServiceSetYnLoginId(kAnna, std::string(70, 'x').c_str()), 0);
  EXPECT_EQ(kroUserServiceGetYnLoginId(kAnna, buffer, 63), KRO_USER_SERVICE_ERROR_BUFFER_TOO_SMALL);
  EXPECT_EQ(kroUserServiceGetYnLoginId(kAnna, buffer, 64), 0);
  EXPECT_EQ(std::string(buffer, 64), std::string(64, 'x'));

  EXPECT_EQ(kroUserServiceGetUserName(kNobody, buffer, 64), KRO_USER_SERVICE_ERROR_NO_USER);
  EXPECT_EQ(kroUserServiceGetUserName(kAnna, nullptr, 64), KRO_USER_SERVICE_ERROR_ARGUMENT);
  EXPECT_EQ(kroUserServiceSetUserName(kAnna, nullptr), KRO_USER_SERVICE_ERROR_ARGUMENT);
}

std::vector<int32_t> Numbers(std::initializer_list<std::pair<int32_t, int32_t>> runs) {
  std::vector<int32_t> numbers;
  for (auto [first, last] : runs) {
    for (int32_t number = first; number <= last; ++number) numbers.push_back(number);
  }
  return numbers;
}

// Sets each item to its own number before any is read. If two items had the same memory, one of
// them would be wrong.
TEST_F(UserService, KeepsItemsApart) {
  std::vector<int32_t> texts, int32s, int64s;
  for (int32_t number = -1; number < 2000; ++number) {
    const KroUserServiceInfoType type{number};
    const std::string text = std::to_string(number);
    if (kroUserServiceSetUserInfoString(kAnna, type, text.c_str()) == 0) texts.push_back(number);
    if (kroUserServiceSetUserInfoInt32(kAnna, type, number) == 0) int32s.push_back(number);
    if (kroUserServiceSetUserInfoUInt64(kAnna, type, number) == 0) int64s.push_back(number);
  }
  EXPECT_THAT(texts, ElementsAre(0, 1, 7, 257, 1542, 1546, 1547));
  EXPECT_THAT(int64s, ElementsAre(3, 4, 5, 8, 9, 256, 513));
  EXPECT_EQ(int32s, Numbers({{6, 6},
                             {258, 259},
                             {512, 512},
                             {514, 517},
                             {768, 790},
                             {1024, 1027},
                             {1280, 1284},
                             {1536, 1541},
                             {1543, 1545},
                             {1548, 1548}}));
  for (int32_t number : texts) {
    char text[65];
    EXPECT_EQ(kroUserServiceGetUserInfoString(kAnna, KroUserServiceInfoType{number}, text, 65), 0);
    EXPECT_EQ(text, std::to_string(number));
  }
  for (int32_t number : int32s) {
    int32_t value = 0;
    EXPECT_EQ(kroUserServiceGetUserInfoInt32(kAnna, KroUserServiceInfoType{number}, &value), 0);
    // The neighbourhood is read from the settings each time.
    EXPECT_EQ(value, number == KRO_USER_SERVICE_NEIGHBOURHOOD ? 7 : number);
  }
  for (int32_t number : int64s) {
    uint64_t value = 0;
    EXPECT_EQ(kroUserServiceGetUserInfoUInt64(kAnna, KroUserServiceInfoType{number}, &value), 0);
    EXPECT_EQ(value, number);
  }
}

TEST_F(UserService, WidensNumbers) {
  constexpr struct {
    int32_t type;
    uint64_t set, get;
  } kCases[] = {
      {3, 0x12345678ffffffff, 0x00000000ffffffff},
      {513, 0x12345678fffffffe, 0xfffffffffffffffe},
      {256, 0x12345678fffffffe, 0x12345678fffffffe},
  };
  for (const auto& [type, set, get] : kCases) {
    uint64_t value = 0;
    EXPECT_EQ(kroUserServiceSetUserInfoUInt64(kAnna, KroUserServiceInfoType{type}, set), 0);
    EXPECT_EQ(kroUserServiceGetUserInfoUInt64(kAnna, KroUserServiceInfoType{type}, &value), 0);
    EXPECT_EQ(value, get) << type;
  }
}

TEST_F(UserService, NeverGivesAutoLogin) {
  int32_t enabled;
  EXPECT_EQ(kroUserServiceGetAutoLoginEnabled(kAnna, &enabled),
            KRO_USER_SERVICE_ERROR_NOT_AVAILABLE);
  EXPECT_EQ(kroUserServiceSetAutoLoginEnabled(kAnna, 1), KRO_USER_SERVICE_ERROR_NOT_AVAILABLE);
  EXPECT_EQ(kroUserServiceSetAutoLoginEnabled(kNobody, 1), KRO_USER_SERVICE_ERROR_NO_USER);
}

TEST_F(UserService, FindsAnEmptyGuestSlotForNoUser) {
  uint64_t account = 1;
  EXPECT_EQ(kroUserServiceGetYnAccountId(-1, &account), 0);
  EXPECT_EQ(account, 0);
}

TEST_F(UserService, NamesHomeDirectories) {
  char path[64];
  EXPECT_EQ(kroUserServiceGetHomeDirectory(0x1000000a, path, sizeof path), 0);
  EXPECT_STREQ(path, "/user/home/1000000a");
  EXPECT_EQ(kroUserServiceGetSecureHomeDirectory(0x1000000a, path, sizeof path), 0);
  EXPECT_STREQ(path, "/system_data/priv/home/1000000a");
  EXPECT_EQ(kroUserServiceGetHomeDirectory(0x1000000a, path, 8), 0);
  EXPECT_STREQ(path, "/user/h");
}

TEST_F(UserService, KnowsItsSlotsAndCannotSaveThem) {
  const auto service = KroUserService::GetInstance();
  EXPECT_EQ(service->CountRegisteredUsers(), 2);
  EXPECT_EQ(service->FindEmptySlot(), 2);
  EXPECT_EQ(service->FindSlot(kBen), 1);
  EXPECT_EQ(service->FindSlot(kNobody), KRO_USER_SERVICE_ERROR_NO_USER);
  EXPECT_EQ(service->SaveUserRegistry(kAnna), kroRegMgrSetInt(setting::kUserId[0], kAnna));
}

TEST_F(UserService, ComesAndGoes) {
  int32_t user;
  EXPECT_EQ(kroUserServiceInitialize(nullptr), KRO_USER_SERVICE_ERROR_ALREADY_INITIALIZED);
  EXPECT_EQ(kroUserServiceGetUserIdByYnAccountId(0x1122334455667788, &user), 0);
  EXPECT_EQ(kroUserServiceTerminate(), 0);
  EXPECT_EQ(kroUserServiceTerminate(), KRO_USER_SERVICE_ERROR_NOT_INITIALIZED);
  EXPECT_EQ(kroUserServiceGetUserIdByYnAccountId(0x1122334455667788, &user),
            KRO_USER_SERVICE_ERROR_NOT_INITIALIZED);
  EXPECT_EQ(kroUserServiceInitialize(nullptr), 0);
}

TEST(UserServiceWithoutSettings, HasNoUsers) {
  EXPECT_EQ(kroUserServiceInitialize(nullptr), 0);
  KroUserServiceRegisteredUserIdList list;
  EXPECT_EQ(kroUserServiceGetRegisteredUserIdList(&list), 0);
  EXPECT_THAT(list.user_ids, Each(-1));
}

TEST(UserServiceWithoutSettings, KnowsGuests) {
  EXPECT_EQ(kroUserServiceIsGuestUser(0x1fffffff), 0);
  EXPECT_EQ(kroUserServiceIsGuestUser(0x20000000), 1);
  EXPECT_EQ(kroUserServiceIsGuestUser(0x2fffffff), 1);
  EXPECT_EQ(kroUserServiceIsGuestUser(0x30000000), 0);
  EXPECT_EQ(kroUserServiceIsGuestUser(-1), 0);
}

}  // namespace
