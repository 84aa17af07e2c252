// The chunk table, a title's state, and the loop that transfers its chunks.
#include <gmock/gmock.h>

#include <random>
#include <thread>

#include "dreb/base/base_fixture.h"
#include "dreb/base/file/file_reader.h"
#include "dreb/base/xml.h"
#include "dreb/fennox/fennox_ut.h"
#include "lab/sample_package.h"

namespace oru {
namespace {

using testing::ElementsAre;
using ToDo = OruFennoxToDoList;

constexpr uint64_t kBlock = kPackageBlock;

class TableTest : public EngineBaseTest {
 protected:
  uint32_t Load(std::initializer_list<std::pair<size_t, uint16_t>> changes = {}) {
    std::string table = SampleChunkTable();
    for (const auto& [offset, value] : changes) WriterAt(table, offset).Little<uint16_t>(value);
    return table_.initialize(base::AsBytes(table));
  }

  OruFennoxChunkResolver table_;
};

TEST_F(TableTest, TellsOfScenariosChunksAndLayers) {
  ASSERT_EQ(Load(), 0u);
  ToDo list;
  ASSERT_EQ(table_.getScenario(list, 0), 0);
  EXPECT_EQ(list, (ToDo{{0, 3}, {1, 3}, {3, 3}}));
  ASSERT_EQ(table_.getScenarioForIniChunks(list, 0), 0);
  EXPECT_EQ(list, (ToDo{{0, 3}}));
  OruFennoxIdList ids;
  EXPECT_EQ(Code(table_.getMchunkIdList(2, ids)), 0x80b20001);
  ASSERT_EQ(table_.getMchunkIdList(1, ids), 0);
  EXPECT_THAT(ids, ElementsAre(1, 2));
  uint64_t offset, size;
  ASSERT_EQ(table_.GetRangeOfLayer(0, offset, size), 0);
  EXPECT_EQ(std::pair(offset, size), std::pair(uint64_t{0}, 16 * kBlock));
  ASSERT_EQ(table_.GetRangeOfLayer(1, offset, size), 0);
  EXPECT_EQ(offset + size, 0u);
  EXPECT_FALSE(table_.validityCheck(16 * kBlock - 1));
}

TEST_F(TableTest, TellsHowLargeEachInnerImageIs) {
  // Two of the inner micro-chunks have a length. The first is in image 1, the other in image 2.
  ASSERT_EQ(Load({{0x16, 1},
                  {0xf8, 0x240},
                  {0xfc, 64},  //
                  {0x240, 100},
                  {0x248, 50},
                  {0x250, 10},
                  {0x256, 0x1000},
                  {0x258, 20}}),
            0u);
  uint64_t size;
  for (const auto& [image, expected] : {std::pair(1, 150), std::pair(2, 30), std::pair(3, 0)}) {
    EXPECT_EQ(table_.getInnerLqdImageSize(image, size), 0);
    EXPECT_EQ(size, expected);
  }
}

TEST_F(TableTest, RefusesWhatLeadsOutOfIt) {
  EXPECT_EQ(Load({{10, 0}}), 0x80b20002);
  EXPECT_EQ(Load({{10, 1001}}), 0x80b20002);
  EXPECT_EQ(Load({{0, 0}}), 0x80990006);
  EXPECT_EQ(Load({{12, 8000}}), 0x80b20002);
  EXPECT_EQ(Load({{0x10e, 0xffff}}), 0x80b20002);
  EXPECT_EQ(Load({{0x118, 9}}), 0x80b20002);
  EXPECT_EQ(Load({{0x1f4, 4}}), 0xffffffff);
  EXPECT_EQ(table_.getChunkCount(), 0u);
  OruFileReader nothing(nullptr);
  EXPECT_EQ(Code(table_.Load(nothing, 0, 255)), 0x80990004);
  EXPECT_EQ(Code(table_.Load(nothing, 0, uint64_t{1} << 32 | 256)), 0x80b20003);
}

// This test checks nothing itself. It fails if a sanitizer finds a fault.
TEST_F(TableTest, SurvivesRandomDamage) {
  const std::string good = SampleChunkTable();
  std::minstd_rand random;
  for (int round = 0; round < 20'000; ++round) {
    std::vector<uint8_t> table(good.begin(), good.end());
    for (size_t i = random() % 4 + 1; i-- > 0;)
      table[random() % 0x210] = static_cast<uint8_t>(random());
    if (table_.initialize(table) < 0) continue;
    ToDo list;
    OruFennoxMChunkList mchunks;
    table_.getScenarioForIniChunks(list, 0);
    table_.getScenario(list, 0);
    for (const KroFennoxToDo& entry : list) table_.getMchunkList(entry.chunk_id, mchunks);
  }
}

class EngineTest : public TableTest, protected IOruFennoxListener {
 protected:
  EngineTest() {
    EXPECT_EQ(Load(), 0u);
    engine_.setChunkList(table_.getChunkList());
    engine_.setLanguageMask(uint64_t{1} << 63);
    engine_.setTodoList({{0, 3}, {1, 3}, {3, 3}});
    engine_.addListener(this);
  }

  void onChunkStatusChanged(const OruFennoxLocusList&) override { notices_ += 's'; }
  void onToDoListChanged() override { heard_ = engine_.getRealToDoList(), notices_ += 't'; }
  void onLanguageMaskChanged() override { notices_ += 'l'; }
  void onInstallSpeedChanged(int32_t) override { notices_ += 'i'; }

  OruFennox engine_;
  std::string notices_;
  ToDo heard_;
};

TEST_F(EngineTest, KeepsTheGamesWishesAndTellsOnlyOfChanges) {
  EXPECT_EQ(engine_.getLocusValue(3), 0) << "no status has been assigned";
  for (int twice = 0; twice < 2; ++twice) {
    EXPECT_EQ(engine_.setLocusValue(1, 3), 0);
    EXPECT_EQ(engine_.prefetch({3, 1, 2}, 2), 0);
    EXPECT_EQ(engine_.setInstallSpeed(2), 0);
    EXPECT_EQ(engine_.setLanguageMask(1), 0);
  }
  EXPECT_EQ(notices_, "stil");
  EXPECT_EQ(heard_, (ToDo{{3, 2}, {2, 2}, {0, 3}, {1, 3}}));
  ToDo left;
  ASSERT_EQ(engine_.getTodoList(left, 10), 0);
  EXPECT_EQ(left, (ToDo{{0, 3}})) << "3 is for another language, 2 is not valid, 1 is there";

  OruFennoxLocusList loci;
  EXPECT_EQ(Code(engine_.getLocus({0, 0}, loci)), 0x80b2000c);
  EXPECT_EQ(Code(engine_.getLocus({9}, loci)), 0x80b2000c);
  EXPECT_EQ(Code(engine_.getLocus({0, 1, 2, 3, 0}, loci)), 0x80b2000b);
  EXPECT_EQ(Code(engine_.setTodoList({{0, 1}})), 0x80b20010);
  EXPECT_EQ(Code(engine_.setTodoList({{0, 3}, {0, 2}})), 0x80b2000c);
  EXPECT_EQ(Code(engine_.setInstallSpeed(-1)), 0x80b20004);
  EXPECT_EQ(Code(engine_.setLocusValue(4, 3)), 0x80b20004);
}

TEST_F(EngineTest, AListenerHearsTheLastChangeLast) {
  const auto wish = [&](uint16_t id) {
    for (int round = 0; round < 500; ++round) {
      engine_.prefetch({id}, 3);
      engine_.setLocusValue(id, round % 2 * 2);
      KroFennoxToDo next;
      EXPECT_TRUE(engine_.PeekToDo(next));
    }
  };
  {
    const std::jthread threads[] = {std::jthread(wish, 0), std::jthread(wish, 1),
                                    std::jthread(wish, 3)};
  }
  EXPECT_EQ(heard_, engine_.getRealToDoList());
}

TEST_F(EngineTest, WritesItsStatusOnlyBelowOneFolder) {
  OruXml::init();
  std::filesystem::create_directories(Host("data/kro_coredumps"));
  engine_.setLocusValue(0, 3);
  EXPECT_EQ(Code(engine_.snapshot("/user/data/kro_coredumps/../s.xml")), 0x80990007);
  EXPECT_EQ(engine_.snapshot("/user/data/kro_coredumps/s.xml"), 0);
  OruXml::term();
  EXPECT_THAT(
      ReadFile(Host("data/kro_coredumps/s.xml")),
      testing::EndsWith(
          R"(<ztproject fmt="fennox-status" version="1000"><chunk_status chunk_count="4">)"
          R"(<chunks language_mask="9223372036854775808"><chunk id="0" locus="3" req_locus="3"/>)"
          R"(<chunk id="1" locus="0" req_locus="3"/><chunk id="2" locus="0"/>)"
          R"(<chunk id="3" locus="0" req_locus="3"/></chunks><scenarios><scenario>0 1 3</scenario>)"
          R"(</scenarios></chunk_status></ztproject>)"));
}

class LoopTest : public EngineTest, protected IOruTaskProgressListener {
 protected:
  struct Source : OruFileReader {
    Source() : OruFileReader("/user/source", nullptr) {}
    int32_t readOffset(void* buffer, uint64_t size, int64_t offset, uint64_t* count) override {
      jumps.push_back(offset / kBlock);
      return OruFileReader::readOffset(buffer, size, offset, count);
    }
    std::vector<int> jumps;
  };
  struct Context : OruFennoxPackageContext {
    using OruFennoxPackageContext::OruFennoxPackageContext;
    int32_t SetDone(uint16_t, int8_t, const OruFennoxMChunkList&,
                    const OruFennoxMChunkList&) override {
      EXPECT_FALSE(bitmap_.IsModified());
      return 0;
    }
  };

  LoopTest() {
    WriteFile(Host("source"), package_);
    WriteFile(Host("app/KXTA00001/app.pkg"), package_.substr(0, kBlock));
    OruFennoxBitmap::Create(
        {.path = "/user/app/KXTA00001/app.fbm", .package_size = package_.size()});
    EXPECT_EQ(OruFennoxUT::LoadChunkResolver("KXTA00001", table_, nullptr), 0);
    EXPECT_EQ(OruFennoxUT::LoadAppFennoxBitmap("KXTA00001", bitmap_, nullptr), 0);
  }

  uint32_t Transfer() {
    Source source;
    OruOutputStream target;
    target.OpenLocalFile("/user/app/KXTA00001/app.pkg");
    Context context(source, target, table_, bitmap_);
    const int32_t result = OruFennoxUT::DoFennox(engine_, cancel_, context, *this);
    jumps_ = source.jumps;
    return result;
  }
  std::string StoredBits() const { return ReadFile(Host("app/KXTA00001/app.fbm")).substr(256, 2); }

  void TransferStarted(const OruTaskProgressEx&) override {}
  void TransferProgressed(const OruTaskProgressEx& sample) override {
    if (sample.transferred == cancel_at_) cancel_.Cancel();
  }
  void TransferEnded(const OruTaskProgressEx& sample) override { end_ = sample; }

  const std::string package_ = SamplePackage();
  OruFennoxBitmap bitmap_;
  TestCancel cancel_;
  uint64_t cancel_at_ = 0;
  std::vector<int> jumps_;
  OruTaskProgressEx end_;
};

TEST_F(LoopTest, TransfersWhatIsMissingAndJumpsOnlyWhereItMust) {
  bitmap_.enableBlock(0, kBlock);
  bitmap_.enableBlock(12 * kBlock, kBlock);
  ASSERT_EQ(Transfer(), 0u);
  EXPECT_THAT(jumps_, ElementsAre(1, 4, 7, 10, 13));
  EXPECT_TRUE(ReadFile(Host("app/KXTA00001/app.pkg")) ==
              std::string(package_).replace(12 * kBlock, kBlock, kBlock, '\0'));
  EXPECT_EQ(StoredBits(), "\xff\xff");
  EXPECT_THAT(engine_.getRealChunkStatus(), ElementsAre(3, 3, 0, 3));
  EXPECT_EQ(end_.total_transferred, package_.size());
  EXPECT_EQ(end_.total_length, package_.size());
}

TEST_F(LoopTest, ACancelKeepsTheBlocksButNotTheChunk) {
  cancel_at_ = 6 * kBlock;
  EXPECT_EQ(Transfer(), 0x8099000b);
  EXPECT_EQ(StoredBits(), std::string("\xfc\0", 2));
  OruFennoxLocusList status;
  OruFennoxUT::GenerateChunkStatusFromBitmap(bitmap_, table_, 0, status);
  EXPECT_THAT(status, ElementsAre(3, 0, 0, 0));
  EXPECT_EQ(engine_.getRealChunkStatus(), status);
  uint64_t installed, total;
  ASSERT_EQ(OruFennoxUT::ReflectProgress(OruFennoxIdList{0, 1}, table_, bitmap_, installed, total),
            0);
  EXPECT_EQ(std::pair(installed, total), std::pair(6 * kBlock, 10 * kBlock));
}

TEST_F(LoopTest, WritesNothingBeyondThePackageOrFromASourceThatEnds) {
  WriteFile(Host("source"), package_ + package_);
  ASSERT_EQ(Load({{0x1aa, 17}}), 0u);
  EXPECT_EQ(Transfer(), 0x80990004);
  ASSERT_EQ(Load({{0x1a8, 1}}), 0u);
  EXPECT_EQ(Transfer(), 0x80990050);
  WriteFile(Host("source"), package_.substr(0, 2 * kBlock - 1));
  ASSERT_EQ(Load(), 0u);
  EXPECT_EQ(Transfer(), 0x8099006b);
  EXPECT_EQ(std::filesystem::file_size(Host("app/KXTA00001/app.pkg")), kBlock);
}

TEST_F(TableTest, APatchLowersWhatItLacks) {
  OruFennoxLocusList merged;
  ASSERT_EQ(OruFennoxUT::MergeChunkStatus({0, 3}, {3, 2, 0}, merged), 0);
  EXPECT_THAT(merged, ElementsAre(0, 2, 0));
  EXPECT_EQ(Code(OruFennoxUT::MergeChunkStatus({0, 3}, {3}, merged)), 0x80990004);
}

}  // namespace
}  // namespace oru
