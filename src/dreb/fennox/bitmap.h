// Knows which blocks of a package are on the disk, and keeps that in a file beside the package. The
// file's numbers are little-endian:
//
//   0x00  "fdbm", title id (10), version (6), 0x0990    0x60   the package's digest
//   0x18  block size (32 bits); at 0x1E a flag          0xA0   1; at 0xA8 the bits' offset and size
//   0x20  package size (64 bits)                        0x100  the bits
//
// The file ends with the SHA-256 of all bytes before it.
//
// Each new version is written to PATH.backup first and then to PATH. So one of the two files is
// whole, whenever the power is cut.
//
// The file names only blocks that are safe: the package was forced to the disk after they had been
// written. The object in memory also knows the blocks that came since. If the package can't be
// forced to the disk, nobody knows which of these have reached it. Then they count as missing again
// and are fetched anew.
#pragma once

#include <cstdint>
#include <span>

#include "base/mutex.h"
#include "dreb/base/buffer.h"
#include "dreb/base/file/output_stream.h"
#include "dreb/fennox/bitmap_block.h"
#include "dreb/fennox/chunk.h"

namespace oru {

// All calls may be made from any thread, but only one thread at a time calls `commit`. Only
// `Create`, `open`, `close` and `commit` wait for the disk. Results are those of fennox_error.h, of
// bitmap_block.h and of files. The calls that ask for a size or a count return kBadData while no
// bitmap is open.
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

  // Writes a bitmap without any block. An older file is replaced. The new one isn't opened.
  static int32_t Create(const CreateParam& param);
  // Makes the header and the bits of a bitmap without any block. The disc copy's bitmap begins with
  // the same bytes (dreb/bdcopy/bd_copy_bitmap.h). Returns kBadArgument for sizes that no bitmap
  // can have.
  static int32_t MakeEmptyImage(const CreateParam& param, OruBuffer& image);
  // Attaches `bits` to the bits in an image, which begins with the header. Returns kBitmapTooShort
  // if the image has fewer bits than the header says.
  static int32_t AttachToImage(std::span<uint8_t> image, OruFennoxBitmapBlock& bits);

  // Reads the bitmap's file. A damaged file is mended from its backup.
  int32_t open(const char* path);
  // Forgets the blocks. Those that were not committed are lost.
  int32_t close();
  // Forces `package` to the disk, and then adds the new blocks to the bitmap's file. If there are
  // no new blocks, the call does nothing. If the package can't be forced to the disk, the new
  // blocks count as missing.
  int32_t commit(IOruOutputStream& package);

  // Marks the blocks of a range as written.
  int32_t enableBlock(uint64_t offset, uint64_t length);
  // Marks the blocks that another bitmap has.
  int32_t MergeBitmapBlock(const OruFennoxBitmapBlock& block);
  // Whether all blocks of a range are there. `*detail` becomes the result of CheckBits
  // (bitmap_block.h); `detail` may be null.
  bool IsBlockEnabled(uint64_t offset, uint64_t length, int32_t* detail = nullptr) const;
  // Whether there are blocks that the bitmap's file doesn't name yet.
  bool IsModified() const;

  int32_t GetBlockSize(uint32_t& size) const;
  int32_t GetPackageSize(uint64_t& size) const;
  // Counts the blocks that are there.
  int32_t GetBits(uint64_t& count) const;
  // Counts the blocks that are both here and in `block`.
  int32_t GetIntersectedBits(const OruFennoxBitmapBlock& block, uint64_t& count) const;
  // The bits themselves, to merge them into another bitmap. No thread may change this one
  // meanwhile.
  const OruFennoxBitmapBlock& block() const NO_THREAD_SAFETY_ANALYSIS { return bits_; }

 private:
  // Held while the files of any bitmap are read or written, because two objects may have the same
  // file. It is taken before `mutex_`.
  static inline constinit base::Mutex files_mutex;

  // Calls `question` with the bits, or returns kBadData while no bitmap is open.
  int32_t Ask(auto question) const;
  // Replaces the blocks in memory by those that the file names, or its backup. The memory of
  // `image` is used for them.
  int32_t Load(OruBuffer& image) REQUIRES(files_mutex);
  int32_t Forget();

  mutable base::Mutex mutex_;
  orustring path_ GUARDED_BY(files_mutex);
  OruBuffer image_ GUARDED_BY(mutex_);  // empty while nothing is open
  OruFennoxBitmapBlock bits_ GUARDED_BY(mutex_);
};

// Marks the blocks that a transfer has written to a package. Commits them every 32 MiB, and once
// more when the object is destroyed. An object belongs to one thread at a time.
class OruFennoxBitmapEnabler {
 public:
  // The bitmap and the package outlive the object.
  OruFennoxBitmapEnabler(OruFennoxBitmap& bitmap, IOruOutputStream& package)
      : bitmap_(bitmap), package_(package) {}
  ~OruFennoxBitmapEnabler() { Flush(); }
  OruFennoxBitmapEnabler(const OruFennoxBitmapEnabler&) = delete;
  OruFennoxBitmapEnabler& operator=(const OruFennoxBitmapEnabler&) = delete;

  int32_t EnableBlock(uint64_t offset, uint64_t length);
  bool IsEnabledBlock(uint64_t offset, uint64_t length) const {
    return bitmap_.IsBlockEnabled(offset, length);
  }
  // Commits the blocks that were marked since the last commit.
  int32_t Flush();

 private:
  OruFennoxBitmap& bitmap_;
  IOruOutputStream& package_;
  uint64_t uncommitted_ = 0;
};

}  // namespace oru
