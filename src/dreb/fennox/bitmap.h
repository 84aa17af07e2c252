// Which blocks of a package are on the disk, kept in a file beside it. Little-endian:
//
//   0x00  "fdbm", title id (10), version (6), 0x0990    0x60   the package's digest
//   0x18  block size (32 bits); at 0x1E a flag          0xA0   1; at 0xA8 the bits' offset and size
//   0x20  package size (64 bits)                        0x100  the bits, then the SHA-256 of all
//   before
//
// Each version goes to PATH.backup first, so one of the two is whole whenever the power is cut.
//
// The file names only blocks that are safe: the package was forced to the disk after they had been
// written. In memory there are also those that came since. If the package can't be forced, nobody
// knows which of these have reached the disk, so they count as missing again and are to be fetched
// anew. All who share a bitmap see that.
#pragma once

#include <cstdint>
#include <span>

#include "base/mutex.h"
#include "dreb/base/buffer.h"
#include "dreb/base/file/output_stream.h"
#include "dreb/fennox/bitmap_block.h"
#include "dreb/fennox/chunk.h"

namespace oru {

// Safe from any thread, but commits come from one at a time. No question waits for the disk.
// Results: fennox_error.h, those of bitmap_block.h and of files; the sizes and counts give kBadData
// while nothing is open.
class OruFennoxBitmap {
 public:
  static constexpr uint32_t kHeaderSize = 256;

  struct CreateParam {
    orustring path;
    char title_id[10] = {};
    char version[6] = {};
    uint32_t block_size = kFennoxBlockSize;
    uint32_t flag = 0;
    uint64_t package_size = 0;
    uint8_t digest[32] = {};
  };

  // A file without any block, in place of what is there. Nothing is opened.
  static int32_t Create(const CreateParam& param);
  // The same bytes up to the digest, for the disc copy's bitmap. kBadArgument for sizes that no
  // bitmap can have.
  static int32_t MakeEmptyImage(const CreateParam& param, OruBuffer& image);
  // Attaches `bits` to an image that begins with the header; kBitmapTooShort if it lacks some.
  static int32_t AttachToImage(std::span<uint8_t> image, OruFennoxBitmapBlock& bits);

  // A damaged file is mended from its backup.
  int32_t open(const char* path);
  // What is not committed is lost.
  int32_t close();
  // Forces `package` to the disk, and then names the new blocks in the bitmap's file. Without new
  // blocks it does nothing. If the package can't be forced, the new blocks count as missing.
  int32_t commit(IOruOutputStream& package);

  int32_t enableBlock(uint64_t offset, uint64_t length);
  int32_t MergeBitmapBlock(const OruFennoxBitmapBlock& block);
  // `*detail`, if given, becomes the result of CheckBits.
  bool IsBlockEnabled(uint64_t offset, uint64_t length, int32_t* detail = nullptr) const;
  bool IsModified() const;

  int32_t GetBlockSize(uint32_t& size) const;
  int32_t GetPackageSize(uint64_t& size) const;
  int32_t GetBits(uint64_t& count) const;
  int32_t GetIntersectedBits(const OruFennoxBitmapBlock& block, uint64_t& count) const;
  // To merge into another bitmap, while no other thread changes this one.
  const OruFennoxBitmapBlock& block() const NO_THREAD_SAFETY_ANALYSIS { return bits_; }

 private:
  // Held while any bitmap's files are read or written: two objects may have the same. Before
  // `mutex_`.
  static inline constinit base::Mutex files_mutex;

  int32_t Ask(auto question) const;
  // Replaces the blocks in memory by those that the file names, or its backup. `image` may bring
  // memory for them.
  int32_t Load(OruBuffer& image) REQUIRES(files_mutex);
  int32_t Forget();

  mutable base::Mutex mutex_;
  orustring path_ GUARDED_BY(files_mutex);
  OruBuffer image_ GUARDED_BY(mutex_);  // empty while nothing is open
  OruFennoxBitmapBlock bits_ GUARDED_BY(mutex_);
};

// Marks the blocks that a transfer has written to `package`, and commits every 32 MiB and at its
// own end. One thread at a time.
class OruFennoxBitmapEnabler {
 public:
  // Both outlive it.
  OruFennoxBitmapEnabler(OruFennoxBitmap& bitmap, IOruOutputStream& package)
      : bitmap_(bitmap), package_(package) {}
  ~OruFennoxBitmapEnabler() { Flush(); }
  OruFennoxBitmapEnabler(const OruFennoxBitmapEnabler&) = delete;
  OruFennoxBitmapEnabler& operator=(const OruFennoxBitmapEnabler&) = delete;

  int32_t EnableBlock(uint64_t offset, uint64_t length);
  bool IsEnabledBlock(uint64_t offset, uint64_t length) const {
    return bitmap_.IsBlockEnabled(offset, length);
  }
  int32_t Flush();

 private:
  OruFennoxBitmap& bitmap_;
  IOruOutputStream& package_;
  uint64_t uncommitted_ = 0;
};

}  // namespace oru
