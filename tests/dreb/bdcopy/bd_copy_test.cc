/*
 * Checks how a disc copy is set up, using files in a test device's folder. Opening a title needs
 * the bitmap committed for its installed package and leaves a copy bitmap, which is compared by
 * its digest; the copy itself is then refused. The other tests take two parts on their own: the
 * ownership that one title holds on the scheduler, and the copy bitmap file with its range and
 * length checks.
 */
#include "dreb/bdcopy/bd_copy.h"

#include "base/hex.h"
#include "dreb/base/base_fixture.h"
#include "dreb/bdcopy/bd_copy_bitmap.h"
#include "dreb/fennox/fennox_error.h"
#include "lab/sample_package.h"

namespace oru {
namespace {

using BdCopyTest = EngineBaseTest;

TEST_F(BdCopyTest, PreparesTheBitmapAndThenRefusesTheDisc) {
  const auto copied = device_.folder() / "root/system_data/fennox/KXTA00001/bdcopy.fbm";
  WriteFile(device_.folder() / "root/mnt/disc/app/KXTA00001/app.pkg", SamplePackage());
  WriteFile(copied, std::string(1000, '\xff'));
  create_directories(Host("app/KXTA00001"));
  ASSERT_EQ(OruBdCopy::Initialize(), 0);
  EXPECT_EQ(OruBdCopy::Initialize(), kAlreadyInitialized);
  OruBdCopy& disc = *OruBdCopy::GetInstance();
  // No bitmap exists yet for the installed package; the same call gets further once one is
  // committed below.
  EXPECT_EQ(disc.Open("KXTA00001"), kBitmapLost);
  EXPECT_EQ(disc.Open("../../etc"), kBadArgument);

  OruFennoxBitmap installed;
  OruFennoxBitmap::Create({.path = "/user/app/KXTA00001/app.fbm", .package_size = 1 << 20});
  ASSERT_EQ(installed.open("/user/app/KXTA00001/app.fbm"), 0);
  installed.enableBlock(0, kPackageBlock);
  OruOutputStream package;
  WriteFile(Host("app/KXTA00001/app.pkg"), "");
  ASSERT_EQ(package.OpenLocalFile("/user/app/KXTA00001/app.pkg"), 0);
  ASSERT_EQ(installed.commit(package), 0);
  EXPECT_EQ(disc.Open("KXTA00001"), kNotSupported);
  const std::string file = ReadFile(copied);
  uint8_t digest[32];
  kroSha256Digest(file.data(), file.size(), digest);
  EXPECT_EQ(base::ToHex(digest),
            "a7e339077ec5229d9bd7846fd1c8db086d6e4e7f6c388afbd0ed445ad16d4d45");

  EXPECT_EQ(disc.StartRipping(), kRefused);
  EXPECT_EQ(disc.Close(), kRefused);
  EXPECT_EQ(disc.Abort("KXTA00001"), kRefused);
  EXPECT_EQ(disc.Abort(), kNotSupported);
  OruBdCopy::Terminate();
}

TEST_F(BdCopyTest, TheFirstOwnerStays) {
  OruBdScheduler scheduler;
  OruBdScheduler::Token first = nullptr, second = nullptr;
  orustring owner;
  EXPECT_EQ(scheduler.GetTitleId(nullptr, owner), kRefused);
  EXPECT_EQ(scheduler.AcquireOwnership("KXTA00001", first), 0);
  EXPECT_EQ(scheduler.AcquireOwnership("KXTA00002", second), kRefused);
  // The refused calls change nothing, not even this one with the owner's token, so the first title
  // can still be read at the end.
  EXPECT_EQ(scheduler.ReleaseOwnership(first), kRefused);
  EXPECT_EQ(scheduler.GetTitleId(&owner, owner), kRefused);
  EXPECT_EQ(scheduler.GetTitleId(first, owner), 0);
  EXPECT_EQ(owner, "KXTA00001");
}

TEST_F(BdCopyTest, ABitmapDescribesItsRangeAndIsRefusedWhenCut) {
  const std::string name(200, 'n');
  OruFennoxBdCopyBitmap::CreateParam param;
  param.path = "/user/" + name;
  param.block_size = 512;
  param.package_size = 32 * 512;
  const auto create = [&](uint64_t offset, uint64_t size) {
    param.copy_range_offset = offset;
    param.copy_range_size = size;
    return OruFennoxBdCopyBitmap::Create(param);
  };
  // A range has to start on a whole byte of the bitmap, thus at a multiple of eight blocks, and
  // end within the 32 blocks of the package. 8 * 512 + UINT64_MAX wraps around to 4095, which
  // would pass for an end inside it.
  EXPECT_EQ(create(512, 512), kBadArgument);
  EXPECT_EQ(create(8 * 512, 24 * 512 + 1), kBadArgument);
  EXPECT_EQ(create(8 * 512, UINT64_MAX), kBadArgument);
  ASSERT_EQ(create(8 * 512, 24 * 512), 0);

  OruFennoxBdCopyBitmap bitmap;
  KroDrebFennoxLqdBitmapInfo info;
  ASSERT_EQ(bitmap.Open(param.path.c_str()), 0);
  bitmap.GetLqdBitmapInfo(info);
  EXPECT_EQ(std::tuple(info.first_word, info.copy_range_bitmap_offset, info.copy_range_size,
                       info.block_size),
            std::tuple(1u, 257u, 24u * 512, 512u));
  EXPECT_EQ(info.path, std::string(param.path.c_str(), 127));

  // With one bit for each block and the bits starting at byte 256, the range at block 8 begins at
  // 256 + 8 / 8 = 257 and the file needs 256 + 32 / 8 = 260 bytes. A failed Open also drops the
  // bitmap opened before, hence no Commit and a block size of 0.
  for (const size_t size : {259, 255}) {
    resize_file(Host(name), size);
    EXPECT_EQ(bitmap.Open(param.path.c_str()), kBitmapTooShort);
    EXPECT_LT(bitmap.Commit(), 0);
  }
  bitmap.GetLqdBitmapInfo(info);
  EXPECT_EQ(info.block_size, 0u);
}

}  // namespace
}  // namespace oru
