// Keeps track of which blocks of a package are on the disk, and stores that in a file next to the
// package. The file's numbers are little-endian:
//
//   0x00  "fdbm", title id (10), version (6), 0x0990    0x60   the package's digest
//   0x18  block size (32 bits); at 0x1E a flag          0xA0   1; at 0xA8 the bits' offset and size
//   0x20  package size (64 bits)                        0x100  the bits
//
// The file ends with the SHA-256 of all bytes before it.
//
// Each new version is written to PATH.backup first and then to PATH. Whenever the power is cut, at
// least one of the two files is therefore intact.
//
// In the file, only blocks that can't be lost are marked: the package was forced to the disk after
// they had been written. In memory, the blocks that were written since then are marked too. If the
// package can't be forced to the disk, nobody knows which of these have reached it. They are then
// treated as missing, and are fetched again.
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
// `Create`, `open`, `close` and `commit` wait for the disk. Error codes come from fennox_error.h,
// from bitmap_block.h and from file access. The calls that ask for a size or a count return
// kBadData while no bitmap is open.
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

  // Writes the file of a bitmap with no block marked. An older file is replaced. The new one isn't
  // opened.
  static int32_t Create(const CreateParam& param);
  // Makes the header and the bits of a bitmap with no block marked. The disc copy's bitmap begins
  // with the same bytes (dreb/bdcopy/bd_copy_bitmap.h). Returns kBadArgument for sizes that no
  // bitmap can have.
  static int32_t MakeEmptyImage(const CreateParam& param, OruBuffer& image);
  // Attaches `bits` to the bits in `image`, which begins with the header. Returns kBitmapTooShort
  // if the image has fewer bits than its header requires.
  static int32_t AttachToImage(std::span<uint8_t> image, OruFennoxBitmapBlock& bits);

  // Reads the bitmap's file. A damaged file is restored from its backup.
  int32_t open(const char* path);
  // Closes the bitmap. Marks that haven't been committed are lost.
  int32_t close();
  // Forces `package` to the disk, and then marks the new blocks in the bitmap's file. If there are
  // no new blocks, the call does nothing. If the package can't be forced to the disk, the new
  // blocks are treated as missing.
  int32_t commit(IOruOutputStream& package);

  // Marks the blocks of a range as written.
  int32_t enableBlock(uint64_t offset, uint64_t length);
  // Marks the blocks that another bitmap has.
  int32_t MergeBitmapBlock(const OruFennoxBitmapBlock& block);
  // Returns whether all blocks of a range are marked. `*detail` becomes the result of CheckBits
  // (bitmap_block.h); `detail` may be null.
  bool IsBlockEnabled(uint64_t offset, uint64_t length, int32_t* detail = nullptr) const;
  // Returns whether there are marks in memory that aren't in the bitmap's file yet.
  bool IsModified() const;

  int32_t GetBlockSize(uint32_t& size) const;
  int32_t GetPackageSize(uint64_t& size) const;
  // Counts the blocks that are marked.
  int32_t GetBits(uint64_t& count) const;
  // Counts the blocks that are marked both here and in `block`.
  int32_t GetIntersectedBits(const OruFennoxBitmapBlock& block, uint64_t& count) const;
  // The bits themselves, to merge them into another bitmap. No thread may change this bitmap while
  // they are in use.
  const OruFennoxBitmapBlock& block() const NO_THREAD_SAFETY_ANALYSIS { return bits_; }

 private:
  // Held while the files of any bitmap are read or written, because two objects may have the same
  // file. It is taken before `mutex_`.
  static inline constinit base::Mutex files_mutex;

  // Returns `question(bits)`, or kBadData while no bitmap is open.
  int32_t Ask(auto question) const;
  // Replaces the marks in memory with those in the file or in its backup. This object takes over
  // the memory of `image` for them.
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
  // The bitmap and the package have to outlive the object.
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
