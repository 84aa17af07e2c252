// A task's stored parameters: their format, and that a complete version survives any failure.
#include <gmock/gmock.h>
#include <sys/mman.h>
#include <sys/wait.h>

#include <random>
#include <thread>

#include "base/bytes.h"
#include "base/hex.h"
#include "dreb/base/base_fixture.h"
#include "dreb/base/param/param_extraction.h"
#include "dreb/base/param/param_transaction.h"
#include "support/bytes.h"
#include "support/eventually.h"
#include "support/files.h"
#include "support/resting_thread.h"
#include "support/system_calls.h"

namespace oru {
namespace {

using testing::ElementsAre;

constexpr int32_t kTask = 0x1a2b;

class ParamTest : public EngineBaseTest {
 protected:
  std::filesystem::path File(const std::string& name) const {
    return Host("dreb/task/00001a2b/" + name);
  }
  std::string Hex(const std::string& name) const {
    return base::ToHex(base::AsBytes(ReadFile(File(name))));
  }
  bool Flag() const { return std::filesystem::exists(File("f0.pdb")); }

  // Returns the stored value, or the error code if it can't be read.
  static int64_t Number(OruParamKey key) {
    int32_t value = 0;
    const int32_t result = OruParamExtraction::get(kTask, key, value);
    return result < 0 ? uint32_t{Code(result)} : value;
  }

  static int32_t CommitPair(int32_t number) {
    OruParamTransaction transaction(kTask);
    transaction.open();
    transaction.set(200, number);
    transaction.set(201, number);
    return transaction.commit();
  }
  // Returns the number that CommitPair has stored twice, or -1 unless both exist and are equal.
  static int32_t ReadPair() {
    OruParamExtraction reader(kTask);
    int32_t first = -1;
    int32_t second = -2;
    reader.open();
    reader.get(200, first);
    reader.get(201, second);
    return first == second ? first : -1;
  }
};

TEST_F(ParamTest, FilesHaveTheMainSystemsFormat) {
  const std::string first = "0000000064000000040000000400000001000000";
  const std::string last = "7a00000008000000080000000500000000000000";
  ASSERT_EQ(OruParamTransaction::set(kTask, 100, 1), 0);
  EXPECT_EQ(Hex("d1.pdb"), first);
  EXPECT_EQ(std::filesystem::file_size(File("f0.pdb")), 0u);
  EXPECT_FALSE(std::filesystem::exists(File("d0.pdb")));
  {
    OruParamTransaction transaction(kTask);
    ASSERT_EQ(transaction.open(), 0);
    transaction.set(106, "abcdef");
    transaction.set(122, uint64_t{5});
    ASSERT_EQ(transaction.commit(), 0);
  }
  EXPECT_EQ(Hex("d0.pdb"), first + "6a0000000600000006000000616263646566" + last);
  EXPECT_FALSE(Flag());

  ASSERT_EQ(OruParamTransaction::set(kTask, 106, "xy"), 0);
  EXPECT_EQ(Hex("d1.pdb"), first + "6a0000000600000002000000787963646566" + last);
  EXPECT_TRUE(Flag());

  ASSERT_EQ(OruParamTransaction::set(kTask, 106, "0123456789"), 0);
  EXPECT_EQ(Hex("d0.pdb"), first + "000000000600000002000000787963646566" + last +
                               "6a0000000a0000000a00000030313233343536373839");
}

TEST_F(ParamTest, AnAbandonedTransactionLeavesNothingBehind) {
  for (const int32_t number : {1, 2}) {  // first without a current version, then with one
    {
      OruParamTransaction abandoned(kTask);
      ASSERT_EQ(abandoned.open(), 0);
      ASSERT_EQ(abandoned.set(200, 7), 0);
    }
    ASSERT_EQ(OruParamTransaction::set(kTask, 100, number), 0);
    EXPECT_EQ(Number(200), 0x80990020);
  }
  EXPECT_EQ(Hex("d0.pdb"), "0000000064000000040000000400000002000000");
}

TEST_F(ParamTest, ValuesAreReadIntoEveryKindOfTarget) {
  uint64_t wide = 7;
  EXPECT_EQ(Code(OruParamExtraction::get(kTask, 1, wide, 5)), 0x80020002) << "there is no task yet";
  OruParamTransaction::set(kTask, 1, true);
  OruParamTransaction::set(kTask, 2, 2);
  OruParamTransaction::set(kTask, 3, int64_t{-3});
  OruParamTransaction::set(kTask, 4, "");
  OruParamTransaction::set(kTask, 5, "0123456789", 10);

  EXPECT_EQ(OruParamExtraction::get(kTask, 9, wide, 5), 0);
  EXPECT_EQ(wide, 5u);
  OruParamExtraction reader(kTask);
  EXPECT_EQ(Code(reader.get(1, wide)), 0x80990023) << "not open";
  ASSERT_EQ(reader.open(), 0);

  wide = UINT64_MAX;
  EXPECT_EQ(reader.get(2, wide), 0);
  EXPECT_EQ(wide, 0xffffffff00000002);
  int32_t narrow = 9;
  EXPECT_EQ(Code(reader.get(3, narrow)), 0x80990021);
  EXPECT_EQ(narrow, 9);
  bool flag = false;
  EXPECT_TRUE(reader.get(1, flag) == 0 && flag);
  EXPECT_TRUE(reader.get(2, flag) == 0 && !flag);
  orustring text = "old";
  EXPECT_TRUE(reader.get(9, text) < 0 && text == "old");
  EXPECT_TRUE(reader.get(4, text) == 0 && text.empty());
  oruvector<uint32_t> words;
  EXPECT_EQ(reader.get(5, words), 0);
  EXPECT_THAT(words, ElementsAre(0x33323130, 0x37363534));
}

// Compares the stored values with those in a map. Files and values are much larger than the part
// that is read at once.
TEST_F(ParamTest, ValuesOfAnySizeKeepTheirBytes) {
  std::mt19937 random(1);
  std::map<OruParamKey, std::string> expected;
  for (int round = 0; round < 10; ++round) {
    OruParamTransaction transaction(kTask);
    ASSERT_EQ(transaction.open(), 0);
    for (int change = 0; change < 20; ++change) {
      const OruParamKey key = 1 + random() % 30;
      expected[key] = RandomBytes(random() % (2 << random() % 14));
      transaction.set(key, expected[key]);
    }
    ASSERT_EQ(transaction.commit(), 0);
  }
  OruParamExtraction reader(kTask);
  ASSERT_EQ(reader.open(), 0);
  for (auto each = expected.rbegin(); each != expected.rend(); ++each) {
    orustring value;
    EXPECT_EQ(reader.get(each->first, value), 0);
    EXPECT_TRUE(std::string_view(value) == each->second) << each->first;
  }
}

TEST_F(ParamTest, ADamagedFileGivesNoWrongValue) {
  OruParamTransaction::set(kTask, 1, "first");
  OruParamTransaction::set(kTask, 2, "second");
  const std::string whole = ReadFile(File("d0.pdb"));
  orustring text;
  for (size_t size = whole.size(); size-- > 0;) {
    std::filesystem::resize_file(File("d0.pdb"), size);
    const uint32_t result = OruParamExtraction::get(kTask, 2, text);
    EXPECT_TRUE(result == 0x80990020 || result == 0x80990023) << size;
  }
  // The header claims a length of four gigabytes.
  WriteFile(File("d0.pdb"), base::AsText(FromHex("00000000 01000000 ffffffff ffffffff 61")));
  EXPECT_EQ(Code(OruParamExtraction::get(kTask, 1, text)), 0x80990023);
  EXPECT_EQ(Code(OruParamTransaction::set(kTask, 2, 0)), 0x80990023);
  EXPECT_EQ(text, "");
}

TEST_F(ParamTest, AFixedTransactionOnlyOverwrites) {
  OruParamTransaction::set(kTask, 1, 1);
  const int64_t value = 5;
  EXPECT_EQ(Code(OruParamFixedTransaction::set(kTask, 2, &value, 4)), 0x80990020);
  EXPECT_EQ(Code(OruParamFixedTransaction::set(kTask, 1, &value, 8)), 0x80990024);
  EXPECT_EQ(OruParamFixedTransaction::set(kTask, 1, &value, 4), 0);
  EXPECT_EQ(Number(1), 5);
  EXPECT_TRUE(Flag());
}

TEST_F(ParamTest, DataReachesTheDiskBeforeTheSwitchAndTheSwitchBeforeTheReturn) {
  std::vector<std::string> syncs;
  const auto note = [&](const SystemCall& call) {
    syncs.push_back(call.File().filename().string() + (Flag() ? " flag" : ""));
    return 0;
  };
  InterceptCalls({SYS_fsync}, note, [] { EXPECT_EQ(CommitPair(1) | CommitPair(2), 0); });
  EXPECT_THAT(syncs, ElementsAre("task", "d1.pdb", "00001a2b flag", "d0.pdb flag", "00001a2b"));
}

// If this order were wrong, a power cut could leave the current version half overwritten.
TEST_F(ParamTest, TheLastSwitchIsOnTheDiskBeforeTheOtherVersionIsOverwritten) {
  std::vector<std::string> touched;
  const auto commit = [&](int32_t number, int folder_error = 0) {
    touched.clear();
    const auto judge = [&](const SystemCall& call) {
      touched.push_back(call.File().filename());
      return touched.back() == "00001a2b" ? folder_error : 0;
    };
    int32_t result;
    InterceptCalls({SYS_fsync, SYS_pwrite64, SYS_ftruncate}, judge,
                   [&] { result = CommitPair(number); });
    return result;
  };
  ASSERT_EQ(commit(1), 0);
  OruParamBase::term();  // the next process may follow one that was killed
  OruParamBase::init();
  EXPECT_EQ(commit(2), 0);
  EXPECT_EQ(touched.front(), "00001a2b");
  EXPECT_EQ(commit(3), 0);
  EXPECT_NE(touched.front(), "00001a2b");

  EXPECT_LT(commit(4, EIO), 0);
  EXPECT_LT(commit(5, EIO), 0);
  EXPECT_THAT(touched, ElementsAre("00001a2b"));
  EXPECT_EQ(commit(6), 0);
  EXPECT_EQ(touched.front(), "00001a2b");
  EXPECT_EQ(ReadPair(), 6);
}

// Makes each call of a transaction fail once. After a success, the new version is current. After a
// failure, one of the two versions is current, and it is complete.
TEST_F(ParamTest, NoFailureOfTheDiskDamagesTheCurrentVersion) {
  int failures = 0;
  for (int32_t failing = 0, calls = 0; failing <= calls; ++failing) {
    ASSERT_EQ(CommitPair(0), 0);
    if (!Flag()) CommitPair(0);
    int32_t result;
    bool data_lost = false;
    calls = 0;
    InterceptCalls(
        {SYS_openat2, SYS_pread64, SYS_pwrite64, SYS_ftruncate, SYS_fsync, SYS_close, SYS_unlinkat},
        [&](const SystemCall& call) {
          if (calls++ != failing) return 0;
          const bool ends = call.data.nr == SYS_fsync || call.data.nr == SYS_close;
          data_lost = ends && call.File().filename() == "d0.pdb";
          return EIO;
        },
        [&] { result = CommitPair(1); });
    SCOPED_TRACE(failing);
    failures += result < 0;
    EXPECT_EQ(ReadPair(), Flag() ? 0 : 1);
    EXPECT_TRUE(result < 0 || !Flag());
    EXPECT_TRUE(Flag() || !data_lost);
  }
  EXPECT_GT(failures, 10);
}

TEST_F(ParamTest, WhatCannotBeginChangesNothing) {
  ASSERT_EQ(CommitPair(1), 0);
  {
    const FullHeap full;
    EXPECT_EQ(Number(200), 0x80990011);
    EXPECT_EQ(Code(OruParamTransaction::set(kTask, 200, 2)), 0x80990011);
    EXPECT_EQ(Code(CommitPair(2)), 0x80990022);
  }
  EXPECT_EQ(ReadPair(), 1);
  std::filesystem::remove_all(Host("dreb/task"));
  EXPECT_LT(OruParamTransaction::set(kTask, 200, 2), 0);
  EXPECT_FALSE(std::filesystem::exists(Host("dreb/task")));
}

TEST_F(ParamTest, AKillAtAnyMomentLosesNoCommit) {
  auto* committed = static_cast<volatile int32_t*>(
      mmap(nullptr, 4096, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  ASSERT_EQ(CommitPair(0), 0);
  std::mt19937 random(2);
  for (int kills = 0; kills < 20; ++kills) {
    const int32_t before = *committed;
    const pid_t child = fork();
    if (child == 0) {
      for (int32_t number = *committed + 1; CommitPair(number) == 0; ++number) *committed = number;
      _exit(1);
    }
    EXPECT_TRUE(Eventually([&] { return *committed > before; }));
    usleep(random() % 4000);
    kill(child, SIGKILL);
    int status;
    waitpid(child, &status, 0);
    ASSERT_TRUE(WIFSIGNALED(status));
    ASSERT_GE(ReadPair(), +*committed);
  }
}

TEST_F(ParamTest, ReadersAndWritersSeeWholeVersionsAndNoneStarves) {
  ASSERT_EQ(CommitPair(0), 0);
  std::atomic<int> commits = 0;
  std::atomic<int> reads = 0;
  std::vector<std::jthread> threads;
  for (int i = 0; i < 10; ++i) {
    threads.emplace_back([&, writes = i < 2](std::stop_token stop) {
      while (!stop.stop_requested()) {
        ASSERT_GE(writes ? CommitPair(++commits) : (++reads, ReadPair()), 0);
      }
    });
  }
  EXPECT_TRUE(Eventually([&] { return commits > 30 && reads > 100; }));
}

TEST_F(ParamTest, AWaitingWriterHoldsUpNeitherItsReadersThreadNorAnotherTask) {
  ASSERT_EQ(CommitPair(1), 0);
  std::atomic<pid_t> writer_id = 0;
  std::jthread writer;
  {
    const OruParamExtraction reader(kTask);
    writer = std::jthread([&] {
      writer_id = gettid();
      CommitPair(2);
    });
    ASSERT_TRUE(Eventually([&] { return writer_id != 0; }));
    ASSERT_TRUE(ComesToRest(writer_id));
    ASSERT_EQ(Number(200), 1);
    std::jthread([] { EXPECT_EQ(OruParamTransaction::set(kTask + 1, 1, 1), 0); });
  }
  writer.join();
  EXPECT_EQ(ReadPair(), 2);
}

}  // namespace
}  // namespace oru
