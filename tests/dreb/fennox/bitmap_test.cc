#include "dreb/fennox/bitmap.h"

#include <bitset>
#include <numeric>
#include <random>

#include "base/hex.h"
#include "dreb/base/base_fixture.h"
#include "lab/sample_package.h"

namespace oru {
namespace {

std::string Sha256(const std::string& bytes) {
  uint8_t digest[32];
  kroSha256Digest(bytes.data(), bytes.size(), digest);
  return base::ToHex(digest);
}

class BitmapTest : public EngineBaseTest {
 protected:
  static uint32_t Create(uint64_t package_size) {
    OruFennoxBitmap::CreateParam param = {
        .path = "/user/a.fbm", .title_id = "KXTA00001", .package_size = package_size};
    std::iota(param.digest, std::end(param.digest), 0);
    return OruFennoxBitmap::Create(param);
  }
  uint32_t Open() { return bitmap_.open("/user/a.fbm"); }
  std::string Main() const { return ReadFile(Host("a.fbm")); }
  std::string Backup() const { return ReadFile(Host("a.fbm.backup")); }

  struct : OruOutputStream {
    int32_t Sync() override { return on_sync(); }
    std::function<int32_t()> on_sync = [] { return 0; };
  } package_;
  OruFennoxBitmap bitmap_;
};

TEST_F(BitmapTest, WritesItsFormatTwiceAlsoOverLongerFiles) {
  for (const uint64_t size :
       {uint64_t{0}, uint64_t{kPackageBlock + 1}, (uint64_t{200} << 32) + kPackageBlock}) {
    EXPECT_EQ(Create(size), 0x80990004);
  }
  ASSERT_EQ(Create(1000 * kPackageBlock), 0u);
  ASSERT_EQ(Create(9 * kPackageBlock), 0u);
  EXPECT_EQ(Sha256(Main()), "424ea860d26c43f5502a8aab000ed741337af2e7784ebce08d43b84adb7983d2");
  ASSERT_EQ(Open(), 0u);
  EXPECT_EQ(bitmap_.enableBlock(0, kPackageBlock), 0);
  EXPECT_EQ(bitmap_.enableBlock(8 * kPackageBlock, kPackageBlock), 0);
  EXPECT_EQ(Code(bitmap_.enableBlock(8 * kPackageBlock, 2 * kPackageBlock)), 0x80990004);
  EXPECT_EQ(Code(bitmap_.enableBlock(kPackageBlock, -kPackageBlock)), 0x80990004);
  ASSERT_EQ(bitmap_.commit(package_), 0);
  EXPECT_EQ(Sha256(Main()), "590479e14ae497032292463ce695abb1cdcf254ea6ff7faa367b9364a83f1113");
  EXPECT_EQ(Backup(), Main());
}

TEST_F(BitmapTest, IsMendedFromItsBackupOrRefused) {
  ASSERT_EQ(Create(9 * kPackageBlock), 0u);
  const std::string good = Main();
  for (const std::string& damaged : {std::string(good).replace(256, 1, "\xff"), good + "x",
                                     std::string(), std::string(5 << 20, 'x')}) {
    WriteFile(Host("a.fbm"), damaged);
    EXPECT_EQ(Open(), 0u);
    EXPECT_FALSE(bitmap_.IsBlockEnabled(0, kPackageBlock));
    EXPECT_EQ(Main(), good);
  }
  WriteFile(Host("a.fbm"), good + "x");
  WriteFile(Host("a.fbm.backup"), good + "x");
  EXPECT_EQ(Open(), 0x8099005d);

  std::string boastful = good;
  WriterAt(boastful, 0x20).Little<uint64_t>(uint64_t{200} << 32);
  kroSha256Digest(boastful.data(), 258, reinterpret_cast<uint8_t*>(&boastful[258]));
  WriteFile(Host("a.fbm"), boastful);
  EXPECT_EQ(Open(), 0x80990057);
  uint64_t count;
  EXPECT_EQ(Code(bitmap_.GetBits(count)), 0x80990050);
}

TEST_F(BitmapTest, AFailedCommitIsTriedAgain) {
  ASSERT_EQ(Create(9 * kPackageBlock), 0u);
  ASSERT_EQ(Open(), 0u);
  const std::string before = Main();
  bitmap_.enableBlock(0, kPackageBlock);
  std::filesystem::remove(Host("a.fbm.backup"));
  std::filesystem::create_directory(Host("a.fbm.backup"));
  EXPECT_LT(bitmap_.commit(package_), 0);
  EXPECT_EQ(Main(), before) << "not without a backup";
  std::filesystem::remove(Host("a.fbm.backup"));
  EXPECT_EQ(bitmap_.commit(package_), 0);
  EXPECT_EQ(Main()[256], '\x80');
}

TEST_F(BitmapTest, NamesNoBlockBeforeThePackageIsOnTheDisk) {
  ASSERT_EQ(Create(1024 * kPackageBlock), 0u);
  ASSERT_EQ(Open(), 0u);
  const std::string empty = Main();
  int syncs = 0;
  package_.on_sync = [&] {
    EXPECT_EQ(Main(), empty);
    return ++syncs;
  };
  OruFennoxBitmapEnabler enabler(bitmap_, package_);
  for (int block = 0; block < 512; ++block) {
    ASSERT_EQ(syncs, 0);
    ASSERT_EQ(enabler.EnableBlock(block * kPackageBlock, kPackageBlock), 0);
  }
  EXPECT_EQ(Main().substr(256, 65), std::string(64, '\xff') + '\0');
}

// The kernel reports lost data only once, but all objects that share a bitmap have to treat it as
// missing.
TEST_F(BitmapTest, WhatASyncHasLostIsMissingForEverybody) {
  ASSERT_EQ(Create(9 * kPackageBlock), 0u);
  ASSERT_EQ(Open(), 0u);
  bool fails = false;
  package_.on_sync = [&] { return std::exchange(fails, false) ? -5 : 0; };
  OruFennoxBitmapEnabler first(bitmap_, package_), second(bitmap_, package_);
  first.EnableBlock(0, kPackageBlock);
  ASSERT_EQ(first.Flush(), 0);
  first.EnableBlock(kPackageBlock, kPackageBlock);
  fails = true;
  EXPECT_EQ(first.Flush(), -5);
  EXPECT_TRUE(second.IsEnabledBlock(0, kPackageBlock));
  EXPECT_FALSE(second.IsEnabledBlock(kPackageBlock, kPackageBlock));
  second.EnableBlock(2 * kPackageBlock, kPackageBlock);
  EXPECT_EQ(second.Flush(), 0);
  EXPECT_EQ(Main()[256], '\xa0');

  std::filesystem::remove(Host("a.fbm"));
  std::filesystem::remove(Host("a.fbm.backup"));
  first.EnableBlock(kPackageBlock, kPackageBlock);
  fails = true;
  EXPECT_EQ(first.Flush(), -5);
  EXPECT_FALSE(first.IsEnabledBlock(0, kPackageBlock)) << "nobody knows any more";
}

TEST(BitmapBlockTest, AgreesWithOneFlagForEachBlock) {
  constexpr size_t kBlocks = 203;
  std::minstd_rand random;
  for (int round = 0; round < 200; ++round) {
    std::vector<uint8_t> bytes[2] = {std::vector<uint8_t>(26), std::vector<uint8_t>(26)};
    OruFennoxBitmapBlock bits[2];
    std::bitset<kBlocks> flags[2];
    for (int side : {0, 1}) {
      bytes[side].back() = 0x1f;  // unused bits, which may be set in a file from elsewhere
      ASSERT_EQ(bits[side].Attach(bytes[side].data(), kPackageBlock, kBlocks * kPackageBlock), 0);
      for (int range = 0; range < 6; ++range) {
        const size_t first = random() % kBlocks,
                     count = random() % std::min<size_t>(40, kBlocks - first + 1);
        bool all = true;
        for (size_t block = first; block < first + count; ++block) {
          all &= flags[side][block];
          flags[side][block] = true;
        }
        ASSERT_EQ(Code(bits[side].CheckBits(first * kPackageBlock, count * kPackageBlock)),
                  all ? 0 : 0x80990052);
        ASSERT_EQ(bits[side].SetBits(first * kPackageBlock, count * kPackageBlock), 0);
      }
    }
    uint64_t count = 0;
    ASSERT_EQ(bits[0].GetIntersectedBits(bits[1], count), 0);
    ASSERT_EQ(count, (flags[0] & flags[1]).count());
    ASSERT_EQ(bits[0].MergeBits(bits[1]), 0);
    ASSERT_EQ(bits[0].GetBits(count), 0);
    ASSERT_EQ(count, (flags[0] | flags[1]).count());
  }
}

}  // namespace
}  // namespace oru
