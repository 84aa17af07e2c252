#include "system/regmgr/regmgr.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <memory>
#include <span>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "support/device_settings.h"
#include "support/system_calls.h"
#include "system/regmgr/settings_file.h"

namespace {

using lab::SettingsForm;
using settings_file::BytesOf;
using settings_file::Header;
using settings_file::Record;
using testing::_;
using testing::Each;
using testing::Pair;

using Bytes = std::vector<uint8_t>;

struct Answer {
  int32_t result;
  std::string value;
  bool operator==(const Answer&) const = default;
};

void PrintTo(const Answer& answer, std::ostream* out) {
  *out << std::hex << answer.result << " " << testing::PrintToString(answer.value);
}

Answer AnswerOf(int32_t result, const char* value, size_t size) {
  return {result, result == 0 ? std::string(value, size) : std::string()};
}

Answer Ask(uint32_t id, SettingType type, uint16_t size) {
  const auto buffer = std::make_unique<char[]>(size);  // of exactly this size, for the sanitizer
  switch (type) {
    case SettingType::kText:
      return AnswerOf(kroRegMgrGetStr(id, buffer.get(), size), buffer.get(), size);
    case SettingType::kBinary:
      return AnswerOf(kroRegMgrGetBin(id, buffer.get(), size), buffer.get(), size);
    case SettingType::kInteger:
      break;
  }
  int32_t number = 0;
  const int32_t result = kroRegMgrGetInt(id, &number);
  return AnswerOf(result, reinterpret_cast<const char*>(&number), sizeof number);
}

// Throws away what is printed while it exists. Each query of a damaged file prints lines, and these
// tests make thousands of them.
class QuietStdout {
 public:
  QuietStdout() : stdout_(dup(STDOUT_FILENO)) { SetStdout(open("/dev/null", O_WRONLY)); }
  ~QuietStdout() { SetStdout(stdout_); }

 private:
  static void SetStdout(int file) {
    fflush(stdout);
    dup2(file, STDOUT_FILENO);
    close(file);
  }
  const int stdout_;
};

// The names of settings, each with the answer to its query.
using Answers = std::vector<std::pair<std::string, Answer>>;

// Loads a settings file and reads every setting that settings.h knows.
Answers LoadAndAskAll(const TestDevice& device, std::span<const uint8_t> file) {
  QuietStdout quiet;
  WriteSettingsFile(device, file);
  kroRegMgrModuleStart();
  Answers answers;
  for (const auto& [name, id, type, size] : kSettings) {
    answers.push_back({name, Ask(id, type, size)});
  }
  for (const auto& [name, ids, type, size] : kSlotSettings) {
    for (uint32_t id : ids) answers.push_back({name, Ask(id, type, size)});
  }
  return answers;
}

auto LoadFailed(int32_t code) {
  return Each(Pair(_, testing::Field(&Answer::result, code | KRO_REGMGR_ERROR_LOAD_FAILED)));
}

using SampleSettings = DeviceTest;

TEST_F(SampleSettings, AnswerEveryQueryAlikeInBothForms) {
  std::ifstream text(SAMPLE_SETTINGS);
  const Bytes plain = lab::MakeSettingsFile(text, SettingsForm::kPlain);
  text.clear();
  text.seekg(0);
  const Bytes scrambled = lab::MakeSettingsFile(text, SettingsForm::kScrambled);

  const Answers answers = LoadAndAskAll(device_, plain);
  for (const auto& [setting, answer] : answers) {
    EXPECT_EQ(answer.result, 0) << setting << " lacks a value in lab/sample_device/settings";
  }
  EXPECT_EQ(answers, LoadAndAskAll(device_, scrambled));

  int32_t time_zone;
  EXPECT_EQ(kroRegMgrGetInt(setting::kTimeZone, &time_zone), 0);
  EXPECT_EQ(time_zone, 38);
  EXPECT_STREQ(Ask(setting::kHostName, SettingType::kText, 65).value.c_str(), "Living room");
  EXPECT_EQ(Ask(setting::kUserAccountId[1], SettingType::kBinary, 8).value,
            std::string("\x02\0\x66\x55\x44\x33\x22\x11", 8));
}

class DamagedSettings : public DeviceTest {
 protected:
  static constexpr int kSettingCount = 6;
  static Bytes Settings(SettingsForm form) {
    std::istringstream text(
        "TimeZone = 38\n"
        "HostName = Living room\n"
        "UserId[0] = 0x10000001\n"
        "UserName[0] = Anna\n"
        "UserAccountId[0] = 0x1122334455667788\n"
        "NetworkTimeOffset = -1\n");
    return lab::MakeSettingsFile(text, form);
  }
  static Bytes WithBitChanged(Bytes file, size_t bit) {
    file[bit / 8] ^= 1 << bit % 8;
    return file;
  }
};

TEST_F(DamagedSettings, ThatEndEarly) {
  for (SettingsForm form : {SettingsForm::kPlain, SettingsForm::kScrambled}) {
    const Bytes file = Settings(form);
    for (size_t size = 0; size < file.size(); ++size) {
      const auto answers = LoadAndAskAll(device_, std::span(file).first(size));
      ASSERT_THAT(answers, LoadFailed(KRO_REGMGR_ERROR_SHORT_READ)) << size;
    }
  }
}

// A plain file has no digests that would show the damage. But reading it must not do any harm,
// which the sanitizers check.
TEST_F(DamagedSettings, WithAnyBitChangedInAPlainFile) {
  const Bytes plain = Settings(SettingsForm::kPlain);
  for (size_t bit = 0; bit < 8 * plain.size(); ++bit) {
    LoadAndAskAll(device_, WithBitChanged(plain, bit));
  }
}

TEST_F(DamagedSettings, WithAnyBitChangedInAScrambledFile) {
  const Bytes scrambled = Settings(SettingsForm::kScrambled);
  const Answers right = LoadAndAskAll(device_, scrambled);
  const size_t values = sizeof(Header) + kSettingCount * sizeof(Record);
  for (size_t bit = 0; bit < 8 * scrambled.size(); ++bit) {
    Answers answers = LoadAndAskAll(device_, WithBitChanged(scrambled, bit));
    if (bit / 8 < sizeof(Header)) {
      ASSERT_THAT(answers, LoadFailed(KRO_REGMGR_ERROR_HEADER_DIGEST)) << bit;
    } else if (bit / 8 < values) {
      ASSERT_THAT(answers, LoadFailed(KRO_REGMGR_ERROR_RECORD_DIGEST)) << bit;
    } else {
      const auto wrong = std::ranges::mismatch(answers, right);
      if (wrong.in1 == answers.end()) continue;  // a bit of the padding after a value
      ASSERT_EQ(wrong.in1->second.result, KRO_REGMGR_ERROR_DATA_DIGEST) << bit;
      *wrong.in1 = *wrong.in2;
      ASSERT_EQ(answers, right) << bit;
    }
  }
}

// Even an empty text has a zero byte. A setting whose text has no bytes at all has no digest
// either, and must be refused.
TEST_F(DamagedSettings, WithATextOfNoBytes) {
  std::istringstream text("HostName = x\n");
  Bytes file = lab::MakeSettingsFile(text, SettingsForm::kScrambled);
  const std::span<uint8_t> stored = std::span(file).subspan(sizeof(Header), sizeof(Record));
  settings_file::Scramble(stored);
  Record record;
  memcpy(&record, stored.data(), sizeof record);
  record.size = 0;
  record.digest = 0;
  record.digest = static_cast<uint16_t>(settings_file::Digest(BytesOf(record)));
  memcpy(stored.data(), &record, sizeof record);
  settings_file::Scramble(stored);
  WriteSettingsFile(device_, file);
  kroRegMgrModuleStart();
  EXPECT_EQ(Ask(setting::kHostName, SettingType::kText, 65).result, KRO_REGMGR_ERROR_DATA_DIGEST);
}

class SettingsFile : public DeviceTest {
 protected:
  // Makes a plain file of these records and values, and loads it.
  void Load(uint32_t record_count, std::span<const Record> records, const std::string& values) {
    Header header = {0x00080000, record_count, 0, 0, {}};
    std::string file(reinterpret_cast<const char*>(&header), sizeof header);
    file.append(reinterpret_cast<const char*>(records.data()), records.size_bytes());
    file.append(values);
    WriteSettingsFile(device_, {reinterpret_cast<const uint8_t*>(file.data()), file.size()});
    EXPECT_EQ(kroRegMgrModuleStart(), 0);
  }
};

TEST_F(SettingsFile, AsItsBytes) {
  const std::string file(
      "\x00\x00\x08\x00\x03\x00\x00\x00\x09\x00\x00\x00\x00\x00\x00\x00"
      "\x00\x00\x00\x00\x00\x00\x00\x00\x00\x00\x00\x00\x00\x00\x00\x00"
      "\x11\x11\x11\x11\x00\x00\x04\x00\x00\x00\x00\x00\xfe\xff\xff\xff"
      "\x22\x22\x22\x22\x01\x00\x03\x00\x00\x00\x00\x00\x00\x00\x00\x00"
      "\x33\x33\x33\x33\x02\x00\x06\x00\x00\x00\x00\x00\x03\x00\x00\x00"
      "abcdefghi",
      89);
  WriteSettingsFile(device_, {reinterpret_cast<const uint8_t*>(file.data()), file.size()});
  EXPECT_EQ(kroRegMgrGetVersion(), KRO_REGMGR_ERROR_NOT_STARTED);
  EXPECT_EQ(kroRegMgrCheckError(0), 3);
  EXPECT_EQ(kroRegMgrModuleStart(), 0);
  EXPECT_EQ(kroRegMgrGetVersion(), 0x00080000);
  EXPECT_EQ(kroRegMgrCheckError(0), 0);
  EXPECT_EQ(kroRegMgrCheckError(KRO_REGMGR_ERROR_TYPE), 3);

  int32_t number;
  EXPECT_EQ(kroRegMgrGetInt(0x11111111, &number), 0);
  EXPECT_EQ(number, -2);
  // This text has no zero byte. It ends where its record says, and doesn't continue into the next
  // value.
  EXPECT_EQ(Ask(0x22222222, SettingType::kText, 5), (Answer{0, std::string("abc\0\0", 5)}));
  EXPECT_EQ(Ask(0x22222222, SettingType::kText, 3), (Answer{0, "abc"}));
  EXPECT_EQ(Ask(0x33333333, SettingType::kBinary, 6), (Answer{0, "defghi"}));

  EXPECT_EQ(kroRegMgrGetInt(0x11111111, nullptr), KRO_REGMGR_ERROR_NULL);
  EXPECT_EQ(Ask(0x44444444, SettingType::kInteger, 4).result, KRO_REGMGR_ERROR_NOT_FOUND);
  EXPECT_EQ(Ask(0x11111111, SettingType::kText, 4).result, KRO_REGMGR_ERROR_TYPE);
  EXPECT_EQ(Ask(0x22222222, SettingType::kText, 2).result, KRO_REGMGR_ERROR_SIZE);
  EXPECT_EQ(Ask(0x33333333, SettingType::kBinary, 5).result, KRO_REGMGR_ERROR_SIZE);
  EXPECT_EQ(Ask(0x33333333, SettingType::kBinary, 7).result, KRO_REGMGR_ERROR_SIZE);
}

TEST_F(SettingsFile, IsMissing) {
  EXPECT_EQ(kroRegMgrModuleStart(), 0);
  int32_t number;
  EXPECT_EQ(kroRegMgrGetInt(setting::kTimeZone, &number), base::ErrorCode(0x800d8402));
  EXPECT_EQ(kroRegMgrSetInt(setting::kTimeZone, 1), KRO_REGMGR_ERROR_READ_ONLY);
}

TEST_F(SettingsFile, IsReadWhicheverCallFailsOnce) {
  const Record record = {7, SettingType::kText, 3, 0, 0, 0};
  Load(1, {&record, 1}, "abc");
  std::atomic<int> calls_before_failure = 0;
  const auto judge = [&](const SystemCall&) {
    return calls_before_failure > 0 && --calls_before_failure == 0 ? EIO : 0;
  };
  InterceptCalls({SYS_openat2, SYS_read}, judge, [&] {
    for (int call = 1; calls_before_failure == 0; ++call) {
      calls_before_failure = call;
      kroRegMgrModuleStart();
      EXPECT_EQ(Ask(7, SettingType::kText, 3), (Answer{0, "abc"})) << call;
    }
  });
}

TEST_F(SettingsFile, HasMoreRecordsThanThereIsRoomFor) {
  std::vector<Record> records(600);
  for (uint32_t i = 0; i < records.size(); ++i) records[i] = {i, SettingType::kInteger, 4, 0, 0, i};
  records[7] = {7, SettingType::kText, 3, 0, 0, 0};
  Load(600, records, "abc");
  EXPECT_EQ(Ask(7, SettingType::kText, 3), (Answer{0, "abc"}));
  EXPECT_EQ(Ask(499, SettingType::kInteger, 4).result, 0);
  EXPECT_EQ(Ask(500, SettingType::kInteger, 4).result, KRO_REGMGR_ERROR_NOT_FOUND);

  // The number of records is damaged and very large. The surplus records are skipped in one step.
  Load(UINT32_MAX, records, "abc");
  EXPECT_EQ(Ask(7, SettingType::kText, 3).result,
            KRO_REGMGR_ERROR_SHORT_READ | KRO_REGMGR_ERROR_LOAD_FAILED);
}

TEST_F(SettingsFile, HasNoRecords) {
  Load(0, {}, "");
  EXPECT_EQ(Ask(0, SettingType::kInteger, 4).result, KRO_REGMGR_ERROR_NOT_FOUND);
}

TEST_F(SettingsFile, HasAValueThatDoesNotFit) {
  for (uint32_t offset : {12288u - 3, 12288u, UINT32_MAX - 1}) {
    const Record records[] = {{1, SettingType::kText, 3, 0, 0, 12284},
                              {2, SettingType::kBinary, 3, 0, 0, offset},
                              {3, SettingType::kInteger, 4, 0, 0, 0}};
    Load(3, records, "abcdef");
    EXPECT_EQ(Ask(1, SettingType::kText, 3), (Answer{0, "abc"}));
    EXPECT_EQ(Ask(2, SettingType::kBinary, 3).result, KRO_REGMGR_ERROR_NOT_FOUND);
    EXPECT_EQ(Ask(3, SettingType::kInteger, 4).result, KRO_REGMGR_ERROR_NOT_FOUND);
  }
}

}  // namespace
