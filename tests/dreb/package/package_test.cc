// A package's header, and a package that is split into pieces.
#include <gmock/gmock.h>

#include <functional>
#include <map>
#include <random>

#include "base/hex.h"
#include "common_lib/json/json_manager.h"
#include "dreb/base/base_fixture.h"
#include "dreb/base/param/param_transaction.h"
#include "dreb/package/multipackage_reader.h"
#include "dreb/package/yn_resolver.h"
#include "dreb/task_types/keys.h"
#include "lab/sample_package.h"

namespace oru {
namespace {

using testing::ElementsAre;

// Reads files that a test has in memory, by their names.
class MemoryReader : public OruAbstractReader {
 public:
  explicit MemoryReader(std::string bytes = {}) : OruAbstractReader(nullptr), bytes_(bytes) {}

  using OruReader::open;
  int32_t open(const char* path, int64_t offset) override {
    opened.push_back(path + ("@" + std::to_string(offset)));
    if (on_open) on_open();
    bytes_ = files.at(path);
    return seek(offset, 0, nullptr);
  }
  int32_t open(const char* path, int64_t offset, OruSourceIdentity& identity) override {
    open(path, offset);
    return identity.Recognize({.validator = version});
  }
  int32_t seek(int64_t offset, int32_t, int64_t*) override {
    position_ = offset;
    return 0;
  }
  int32_t read(void* buffer, uint64_t size, uint64_t* count) override {
    position_ += * count = bytes_.copy(static_cast<char*>(buffer), size, position_);
    return 0;
  }
  int32_t readOffset(void* buffer, uint64_t size, int64_t offset, uint64_t* count) override {
    position_ = offset;
    return read(buffer, size, count);
  }
  int32_t close() override { return 0; }
  bool isEof() const override { return position_ == bytes_.size(); }
  int32_t getLength(uint64_t&) const override { return kLengthUnknown; }
  int32_t SetFullSpeed() override { return 0; }
  int32_t SetDefaultSpeed() override { return 0; }

  std::map<std::string, std::string> files;
  std::vector<std::string> opened;
  std::function<void()> on_open;
  orustring version;  // of all files

 private:
  std::string bytes_;
  size_t position_ = 0;
};

using Changes = std::vector<std::pair<size_t, uint32_t>>;

class PackageTest : public EngineBaseTest {
 protected:
  PackageTest() { jsonInit(); }

  std::string Header(const Changes& changes) const {
    std::string header = package_.substr(0, kPackageBlock);
    for (const auto& [offset, word] : changes) WriterAt(header, offset).Big<uint32_t>(word);
    return header;
  }

  const std::string package_ = SamplePackage();
};

TEST_F(PackageTest, TellsWhatAPackageIs) {
  uint8_t digest[32];
  kroSha256Digest(package_.data(), package_.size(), digest);
  ASSERT_EQ(base::ToHex(digest),
            "f3e614cf42f3a744c7b64e0ea5c29bb949a555199a7b52bc02aab7ba1301bf9c");
  MemoryReader reader(package_);
  OruPkgInformation info;
  ASSERT_EQ(OruYnResolver::GetPkgInfo(reader, info), 0);
  EXPECT_EQ(info.content_id.text(), kSampleContentId);
  EXPECT_EQ(info.kind, 1);
  EXPECT_EQ(info.package_size, package_.size());
  EXPECT_EQ(info.chunk_table.offset, 0x4000u);
  EXPECT_EQ(info.chunk_table.size, 0x400u);
  EXPECT_EQ(info.digest[31], 31);

  MemoryReader without_data(Header({{0x74, 28}, {0x434, 0}, {0x2c, 5}, {0x404, 9}, {0x10, 0}}));
  ASSERT_EQ(OruYnResolver::GetPkgInfo(without_data, info), 0);
  EXPECT_EQ(info.kind, 4);
  EXPECT_EQ(info.package_size, 0x2005u);
  EXPECT_FALSE(info.chunk_table.present);
}

TEST_F(PackageTest, RefusesAHeaderThatLeadsAnywhereElse) {
  const std::pair<Changes, uint32_t> cases[] = {
      {{{0, 0}}, 0x80f00100},
      {{{0x70, 14}}, 0x80990006},
      {{{0x74, 25}}, 0x80990006},
      {{{0x400, 0}}, 0x80990050},
      {{{0x404, 2}}, 0x80990006},
      {{{0x47, 0x2e2e2f2e}}, 0x80990004},
      {{{0x1c, 0xe000}}, 0},
      {{{0x1c, 0xe001}}, 0x80f00010},
      {{{0x20, 0xffffffff}, {0x24, 0xffffffff}, {0x1c, 2}}, 0x80f00010},
      {{{0x1c, 0xe001}, {0x70, 14}}, 0x80990006},
      {{{0x1c, 0xe001}, {0x74, 25}}, 0x80990006},
      {{{0x10, 0xffffffff}}, 0x80f00010},
      {{{0x18, 0xfff0}}, 0x80f00010},
      {{{0x2010, 0xfff0}}, 0x80f00010},
      {{{0x200c, 63}}, 0x80f00010},
      {{{0x2000, 0x1002}}, 0x80f00401},
      {{{0x78, 1 << 30}}, 0x80f00401},
      {{{0x2008, 1u << 31}}, 0x80f00403},
      {{{0x2008, 1u << 31}, {0x200c, 0x3000}}, 0x80f00401},
  };
  OruPkgInformation info;
  for (const auto& [changes, result] : cases) {
    MemoryReader reader(Header(changes));
    EXPECT_EQ(Code(OruYnResolver::GetPkgInfo(reader, info)), result)
        << std::hex << changes[0].first;
  }
  MemoryReader empty, cut(package_.substr(0, 0x1fff));
  EXPECT_EQ(Code(OruYnResolver::GetPkgInfo(empty, info)), 0x80f00011);
  EXPECT_EQ(Code(OruYnResolver::GetPkgInfo(cut, info)), 0x80f00010);
}

// This test checks nothing itself. It fails if a sanitizer finds a fault.
TEST_F(PackageTest, SurvivesRandomDamage) {
  std::minstd_rand random;
  std::vector<char> header(package_.begin(), package_.begin() + kPackageBlock);
  for (int round = 0; round < 100'000; ++round) {
    const size_t at = random() % 3 == 0 ? 0x2000 + random() % 32 : random() % 0x80;
    for (size_t i = random() % 4 + 1; i-- > 0;) header[at + i] = static_cast<char>(random());
    OruPkgInformation info;
    ASSERT_LE(OruYnResolver::getPkgInfo(header.data(), header.size(), info), 0);
    package_.copy(&header[at], 4, at);
  }
}

TEST_F(PackageTest, APatchBelongsToOnePackage) {
  const Changes common = {{0x10, 3},        {0x2020, 0x80},   {0x2030, 0x3000},    {0x2034, 0x180},
                          {0x2040, 0x1008}, {0x2050, 0x4800}, {0x3000, 0xd2560100}};
  const auto check = [&](Changes package, Changes patch, OruPkgInformation* info = nullptr) {
    package.insert(package.begin(), {{0x301c, 0x2}, {0x3020, 7}});
    patch.insert(patch.begin(), {{0x78, 1 << 30}, {0x301c, 0x402}, {0x3140, 7}});
    for (Changes* each : {&package, &patch})
      each->insert(each->begin(), common.begin(), common.end());
    MemoryReader a(Header(package)), b(Header(patch));
    OruPkgInformation first, second;
    return Code(OruYnResolver::GetPkgInfo(a, b, first, info != nullptr ? *info : second));
  };
  OruPkgInformation info;
  ASSERT_EQ(check({}, {}, &info), 0u);
  EXPECT_EQ(info.kind, 2);
  EXPECT_EQ(info.chunk_table.offset, 0x4800u);
  EXPECT_EQ(info.second_table.offset, 0x4000u);
  EXPECT_EQ(check({{0x3020, 8}}, {}), 0x80f00612);
  EXPECT_EQ(check({{0x78, 1 << 30}, {0x301c, 0x402}}, {}), 0x80f00630);
  EXPECT_EQ(check({}, {{0x78, 0}}), 0x80f00631);
  EXPECT_EQ(check({}, {{0x78, 5 << 28}, {0x301c, 0xc02}}), 0x80f00632);
  EXPECT_EQ(check({}, {{0x78, 5 << 28}}), 0x80f00621);
  EXPECT_EQ(check({}, {{0x301c, 0x2}}), 0x80f00611);
  EXPECT_EQ(check({{0x3000, 0}}, {}), 0x80f00600);
  EXPECT_EQ(check({}, {{0x2030, 0xffc0}, {0x2034, 0x40}, {0xffc0, 0xd2560100}, {0xffdc, 0x402}}),
            0x80f00010);
}

class SplitPackageTest : public PackageTest {
 protected:
  SplitPackageTest() {
    base_reader_.files = {{"a?q", package_.substr(0, 400'000) + std::string(100, 'x')},
                          {"b?q", package_.substr(400'000, 400'000)},
                          {"c?q", package_.substr(800'000)}};
  }

  uint32_t Set(const std::string& digest = "", int count = 3,
               const std::string& second = "400000") {
    return reader_.SetHfsManifest(
        R"({"numberOfSplitFiles":)" + std::to_string(count) + R"(,"packageDigest":")" + digest +
        R"(","pieces":[{"url":"a","fileOffset":0,"fileSize":400000},{"url":"b","fileOffset":)" +
        second + R"(,"fileSize":400000},{"url":"c","fileOffset":800000,"fileSize":248576}]})");
  }
  std::string ReadAt(int64_t offset, size_t size) {
    std::string bytes(size, '\0');
    uint64_t count = 0;
    result_ = reader_.readOffset(bytes.data(), size, offset, &count);
    return bytes.substr(0, count);
  }

  MemoryReader base_reader_;
  OruMultipackageReader reader_{base_reader_, "?q"};
  uint32_t result_ = 0;
};

TEST_F(SplitPackageTest, ReadsThePiecesAsOneAndOpensEachOnce) {
  base_reader_.version = "1";
  ASSERT_EQ(Set(), 0u);
  std::string whole;
  for (int block = 0; block < 16; ++block) whole += ReadAt(block * kPackageBlock, kPackageBlock);
  EXPECT_TRUE(whole == package_);
  EXPECT_TRUE(reader_.isEof());
  EXPECT_EQ(ReadAt(399'999, 2), package_.substr(399'999, 2));
  EXPECT_EQ(ReadAt(package_.size() - 3, 10), package_.substr(package_.size() - 3));
  EXPECT_THAT(base_reader_.opened,
              ElementsAre("a?q@0", "b?q@0", "c?q@0",  // to learn their versions
                          "a?q@0", "b?q@0", "c?q@0", "a?q@399999", "b?q@0", "c?q@248573"));
  ReadAt(package_.size(), 1);
  EXPECT_EQ(result_, 0x8099003a);
}

TEST_F(SplitPackageTest, AddsItsQueryToThatOfAPiece) {
  base_reader_.files["d?signature&q"] = "d";
  reader_.AddPiece("d?signature", 1);
  EXPECT_EQ(ReadAt(0, 1), "d");
}

TEST_F(SplitPackageTest, AShortPieceFailsAndIsOpenedAgain) {
  ASSERT_EQ(Set(), 0u);
  base_reader_.files["a?q"].resize(100);
  ReadAt(0, 101);
  EXPECT_EQ(result_, 0x8099003a);
  base_reader_.files["a?q"] = package_;
  EXPECT_EQ(ReadAt(0, 101), package_.substr(0, 101));
}

// The service replaces the package while the reader asks for the versions.
TEST_F(SplitPackageTest, GivesNoByteBeforeItKnowsAllVersions) {
  for (size_t answers = 1; answers <= 4; ++answers) {
    SCOPED_TRACE(answers);
    ASSERT_EQ(Set(), 0u);
    OruParamTransaction::set(1, key::kItemValidators, std::string_view());
    ASSERT_EQ(reader_.SetTaskItem(1, 0), 0);
    base_reader_.opened.clear();
    base_reader_.version = "old";
    base_reader_.on_open = [&] {
      if (base_reader_.opened.size() == answers) base_reader_.version = "new";
    };
    const size_t second_piece = 400'000;
    ReadAt(second_piece, 1);
    // This succeeds only if even the first answer is from the new version. Otherwise the last
    // answer differs from the first.
    EXPECT_EQ(result_, answers == 1 ? 0 : 0x8099006d);
    EXPECT_EQ(ReadAt(second_piece, 1), package_.substr(second_piece, 1));
    ReadAt(0, 1);
    EXPECT_EQ(result_, 0u);
    base_reader_.version = "newer";
    ReadAt(package_.size() - 1, 1);
    EXPECT_EQ(result_, 0x8099006d) << "though nothing of this piece was read";

    OruMultipackageReader later(base_reader_, "");
    later.AddPiece("a?q", 1);
    ASSERT_EQ(later.SetTaskItem(1, 0), 0);
    EXPECT_EQ(Code(later.open("")), 0x8099006d) << "the version is stored";
  }
  base_reader_.on_open = nullptr;
  OruParamTransaction::set(1, key::kItemValidators, std::string_view("old\n\n\n"));
  ASSERT_EQ(reader_.SetTaskItem(1, 0), 0);
  ReadAt(package_.size() - 1, 1);
  EXPECT_EQ(result_, 0x8099006d) << "an older program has read the first piece";

  OruParamTransaction::set(1, key::kItemValidators, std::string_view("-\n-\n-\n"));
  ASSERT_EQ(reader_.SetTaskItem(1, 0), 0);
  EXPECT_EQ(ReadAt(0, 1), package_.substr(0, 1)) << "an older program has got no version";
  base_reader_.version = "newest";
  ReadAt(package_.size() - 1, 1);
  EXPECT_EQ(result_, 0x8099006d);
}

TEST_F(SplitPackageTest, ChecksItsManifest) {
  EXPECT_EQ(Set("", 0), 0x80990004);
  for (const char* start : {"400001", "399999", "-1"}) EXPECT_EQ(Set("", 3, start), 0x80990050);
  EXPECT_EQ(Code(reader_.open("")), 0x80990050);
  EXPECT_EQ(Set("", INT32_MAX), 0u);

  uint8_t digest[32];
  package_.copy(reinterpret_cast<char*>(digest), sizeof digest, 0xfe0);
  const std::string most = base::ToHex(digest, base::HexCase::kUpper).substr(0, 63);
  const std::pair<std::string, uint32_t> cases[] = {{"", 0},
                                                    {most + "F", 0},
                                                    {most + "E", 0x80990065},
                                                    {most, 0x80990063},
                                                    {most + "g", 0x80990062}};
  for (const auto& [text, result] : cases) {
    ASSERT_EQ(Set(text), 0u);
    EXPECT_EQ(Code(reader_.VerifyPkgDigest(digest)), result) << text;
  }
}

}  // namespace
}  // namespace oru
