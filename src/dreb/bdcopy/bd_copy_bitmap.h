// A file that shows which blocks of a package were copied from its disc. The disc copy sets the
// bits in the file. The transfer engine only creates and reads it; the core process does neither.
//
// The file has the header and the bits of dreb/fennox/bitmap.h, but no digest and no backup. Its
// header has three more 32-bit numbers:
//
//   0xB0  1
//   0xB8  where in the file the bits of the range to copy begin
//   0xBC  the length of that range, in bytes of the package
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "dreb/fennox/bitmap.h"

struct KroDrebFennoxLqdBitmapInfo {
  uint32_t first_word;
  uint64_t copy_range_bitmap_offset;
  uint64_t copy_range_size;
  uint32_t block_size;
  char path[128];  // truncated if too long, and terminated
};

namespace oru {

// All calls may be made from any thread. Error codes come from fennox_error.h, from bitmap_block.h
// and from file access.
class OruFennoxBdCopyBitmap {
 public:
  // The block size can be any size except 0. The range to copy has to be inside the package, and to
  // begin at a multiple of 8 blocks.
  struct CreateParam : OruFennoxBitmap::CreateParam {
    uint64_t copy_range_offset = 0;
    uint64_t copy_range_size = 0;
  };

  // Writes a file with no block marked. An older file is replaced.
  static int32_t Create(const CreateParam& param);

  // Reads the file. Only its length and its sizes are checked. After a failure no file is open.
  int32_t Open(const char* path);
  int32_t Close();
  // Writes the bits into the file.
  int32_t Commit();

  // Marks the blocks that another bitmap has.
  int32_t MergeBitmapBlock(const OruFennoxBitmapBlock& other);
  // Returns whether all blocks of a range were copied. `*detail` becomes the result of CheckBits
  // (dreb/fennox/bitmap_block.h); `detail` may be null.
  bool IsBlockEnabled(uint64_t offset, uint64_t size, int32_t* detail = nullptr) const;
  bool AreAllBitsOnes() const;
  // Describes the file. All fields are 0 while no file is open.
  int32_t GetLqdBitmapInfo(KroDrebFennoxLqdBitmapInfo& info) const;
  // The bits themselves, to merge them into another bitmap. No thread may change this bitmap while
  // they are in use.
  const OruFennoxBitmapBlock& block() const NO_THREAD_SAFETY_ANALYSIS { return block_; }

 private:
  // All objects share one mutex, because two of them may have the same file.
  static inline constinit base::Mutex mutex;

  orustring path_ GUARDED_BY(mutex);
  OruBuffer image_ GUARDED_BY(mutex);
  OruFennoxBitmapBlock block_ GUARDED_BY(mutex);
};

}  // namespace oru
