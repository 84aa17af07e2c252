#include "yn_manager/data/user_data.h"

#include "lab/account_files.h"
#include "platform/clock.h"
#include "support/code.h"
#include "support/sample_settings.h"
#include "system/kernel/process.h"
#include "system/power_control/power_control.h"
#include "system/rtc/rtc.h"
#include "system/user_service/user_service.h"
#include "yn_manager/data/memory.h"
#include "yn_manager/data/util.h"

namespace KroYnManager {
namespace {

using namespace std::chrono_literals;

constexpr int32_t kUser = 0x10000001;
constexpr uint8_t kKey[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
constexpr char kConf[] =
    "account_file_key = 000102030405060708090a0b0c0d0e0f\nservice_domain = online.lab\n";
const lab::Account kAlice = {81985529216486895, "Alice_01", "m-0001",
                             "00000000-1111-2222-3333-444444444444"};

class UserDataTest : public testing::Test {
 protected:
  void Start(const std::string& conf = kConf, SettingChanges changes = {}) {
    device_.emplace(conf);
    changes.try_emplace("UserAccountId[0]", std::to_string(kAlice.id));
    MakeSampleDevice(*device_, changes);
    lab::WriteAccountFiles(home(), kAlice, kKey);
    kroKernelRyxInit();
    kroUserServiceInitialize(nullptr);
    ASSERT_EQ(store_.Init(kUser), 0);
    ASSERT_EQ(data_.Init(kUser), 0);
  }
  std::filesystem::path home() const { return device_->user_partition() / "home/10000001"; }

  std::optional<TestDevice> device_;
  UserDataStore store_;
  UserData data_;
  KroYnFixedAccountInfo info_ = {};
  KroYnLanguageCode language_ = {};
};

TEST_F(UserDataTest, ReadsTheFilesOfTheMainSystem) {
  Start();
  EXPECT_EQ(ReadFile(home() / "yn/account.dat").substr(192), "5B03F3911592981701813CE1BC801392");
  EXPECT_EQ(ReadFile(home() / "yn/token.dat").substr(336), "A653EF09358AA2D37C5B44BDBD3C16C7");

  const KroYnFixedAccountInfo& account = data_.fixed_account_info();
  EXPECT_EQ(uint64_t{account.account_id}, kAlice.id);
  EXPECT_STREQ(account.m_account_id.text, "m-0001");
  EXPECT_STREQ(account.yn_id.handle.data, "Alice_01");
  EXPECT_STREQ(account.country.text, "gb");
  EXPECT_EQ(int{account.date_of_birth.year}, 1990);
  EXPECT_EQ(account.date_of_birth.day, 5);
  EXPECT_STREQ(data_.last_account_language().text, "en");
  EXPECT_EQ(data_.refresh_token()->text, kAlice.refresh_token);
  EXPECT_EQ(data_.CheckYnEnv(), 0);
}

TEST_F(UserDataTest, TestsSizeThenDigestThenVersionAndAlwaysLetsGoOfTheDisk) {
  Start();
  const std::string record = lab::AccountRecord(kAlice);
  const std::string good = lab::Seal(record, kKey);
  const std::string second_version = "\2" + record.substr(1);
  const struct {
    const char* what;
    std::optional<std::string> file;
    uint32_t result;
  } kCases[] = {
      {"short", good.substr(0, 223), 0x80559b10},
      {"long", good + "0", 0x80559b10},
      {"lower case", good.substr(0, 192) + "5b03f3911592981701813ce1bc801392", 0x80559b12},
      {"version", lab::Seal(second_version, kKey), 0x80559b11},
      {"version and digest", second_version + good.substr(184), 0x80559b12},
      {"gap", record + "whatever" + good.substr(192), 0},
      {"missing", std::nullopt, 0x80020002},
  };
  for (const auto& [what, file, result] : kCases) {
    SCOPED_TRACE(what);
    std::filesystem::remove(home() / "yn/account.dat");
    if (file) WriteFile(home() / "yn/account.dat", *file);
    info_ = {};
    EXPECT_EQ(Code(store_.LoadAccountData(info_, language_)), result);
    EXPECT_EQ(info_.account_id != 0, result == 0);
    EXPECT_EQ(PowerControl::AcquireHDD("YnManager"), 1);
    PowerControl::ReleaseHDD("YnManager");
  }
}

TEST_F(UserDataTest, TerminatesTheTextsOfAFileThatDoesNot) {
  Start();
  const std::string version("\1\0\0\0", 4);
  WriteFile(home() / "yn/account.dat", lab::Seal(version + std::string(180, 'x'), kKey));
  WriteFile(home() / "yn/token.dat", lab::Seal(version + std::string(324, 'x'), kKey));
  KroYnAccessToken token;
  KroYnManagerYnEnv environment;
  ASSERT_EQ(store_.LoadAccountData(info_, language_), 0);
  ASSERT_EQ(store_.LoadRefreshTokenData(token, environment), 0);
  EXPECT_EQ(strlen(token.text), 255u);
  EXPECT_EQ(strlen(environment.name), 16u);
  EXPECT_EQ(strlen(info_.m_account_id.text), 64u);
  EXPECT_EQ(info_.yn_id.handle.term, '\0');
}

TEST_F(UserDataTest, WithoutTheKeyTheFilesAreAbsent) {
  Start("");
  EXPECT_EQ(data_.refresh_token(), nullptr);
  EXPECT_FALSE(data_.has_account_data());
  EXPECT_EQ(uint64_t{data_.fixed_account_info().account_id}, kAlice.id);
  EXPECT_EQ(Code(data_.SetAccessToken({})), 0x80550006);
  EXPECT_EQ(Code(data_.CheckYnEnv()), 0x80559b0c);
  EXPECT_EQ(data_.CanSignin(), 0);
}

TEST_F(UserDataTest, AFileAboutAnotherAccountCountsAsMissing) {
  Start(kConf, {{"UserAccountId[0]", "1"}});
  EXPECT_FALSE(data_.has_account_data());
  EXPECT_EQ(uint64_t{data_.fixed_account_info().account_id}, 1u);
  EXPECT_STREQ(data_.fixed_account_info().yn_id.handle.data, "");
  EXPECT_STREQ(data_.fixed_account_info().m_account_id.text, "");
  EXPECT_STREQ(data_.last_account_language().text, "");
}

TEST_F(UserDataTest, KeepsTheMAccountIdIfTheServiceLeavesItOut) {
  Start();
  ASSERT_EQ(data_.SetAccessToken({}), 0);
  EXPECT_STREQ(data_.fixed_account_info().m_account_id.text, "m-0001");
}

TEST_F(UserDataTest, ATokenExpiresTenMinutesEarlyWhateverTheNetworkClockDoes) {
  Start();
  EXPECT_EQ(data_.GetAccessTokenState(), UserData::kNotCached);
  Grant grant = {};
  kroRtcGetCurrentNetworkTick(&grant.access_token.expires);
  kroRtcTickAddMinutes(&grant.access_token.expires, &grant.access_token.expires, 60);
  ASSERT_EQ(data_.SetAccessToken(grant), 0);
  platform::SetRtcState(0, 0);
  platform::PassTime(49min);
  EXPECT_EQ(data_.GetAccessTokenState(), UserData::kValid);
  platform::PassTime(61s);
  EXPECT_EQ(data_.GetAccessTokenState(), UserData::kExpired);
}

TEST_F(UserDataTest, WithoutTheNetworkClockNoTokenIsValid) {
  Start(kConf, {{"NetworkTimeOffset", std::nullopt}});
  Grant grant = {};
  grant.access_token.expires = UINT64_MAX;
  ASSERT_EQ(data_.SetAccessToken(grant), 0);
  EXPECT_EQ(data_.GetAccessTokenState(), UserData::kExpired);
}

TEST_F(UserDataTest, WhatIsNoTicketIsNeverHandedOut) {
  Start();
  EXPECT_EQ(data_.SetTicket({.size = 1536, .bytes = {'x'}}), 0);
  EXPECT_EQ(data_.GetTicket(), nullptr);
}

TEST_F(UserDataTest, AnIdGoesToItsJidAndBackAndLeavesNothingInTheHeap) {
  Start();
  ASSERT_EQ(_kroYnManagerCreateMemoryFromKernel(0, 0x4000, "heap"), 0);
  const KroYnId& id = data_.fixed_account_info().yn_id;
  constexpr char kJid[] = "Alice_01@ab.gb.yn.online.lab/kx9";
  char jid[sizeof(kJid)] = "untouched";
  EXPECT_EQ(Code(kroYnManagerUtilConvertYnIdToJid(&id, jid, sizeof(jid) - 1)), 0x80550003);
  EXPECT_STREQ(jid, "untouched");
  EXPECT_EQ(kroYnManagerUtilConvertYnIdToJid(&id, jid, sizeof(jid)), 0);
  EXPECT_STREQ(jid, kJid);
  KroYnId back;
  EXPECT_EQ(kroYnManagerUtilConvertJidToYnId(jid, &back), 0);
  EXPECT_EQ(memcmp(&back, &id, sizeof(id)), 0);
  EXPECT_EQ(Code(kroYnManagerUtilConvertJidToYnId("Alice@elsewhere", &back)), 0x80550003);
  EXPECT_EQ(GetMemoryUse().now, 0u);
  _kroYnManagerDestroyMemory(0);
}

TEST(ScopeList, HasNineteenScopesAndIsCutToTheBuffer) {
  char list[KRO_YN_MANAGER_SCOPE_LIST_SIZE];
  kroYnManagerUtilGetHulScopeList(list, sizeof(list));
  EXPECT_EQ(strlen(list), 612u);
  EXPECT_EQ(std::ranges::count(list, ','), 18);
  kroYnManagerUtilGetHulScopeList(list, 10);
  EXPECT_STREQ(list, "vandel:ac");
}

}  // namespace
}  // namespace KroYnManager
