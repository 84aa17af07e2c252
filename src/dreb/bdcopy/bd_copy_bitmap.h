// Which blocks of a package have been copied from its disc. The file has the header and the bits of
// dreb/fennox/bitmap.h, with no digest and no backup, and in its header, as 32 bits each:
//
//   0xB0  1      0xB8  where in the file the bits of the copy range begin      0xBC  its size
//
// Whoever copies sets the bits; this process only makes the file and reads it.
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "dreb/fennox/bitmap.h"

struct KroDrebFennoxLqdBitmapInfo {
  uint32_t first_word;
  uint64_t copy_range_bitmap_offset;
  uint64_t copy_range_size;
  uint32_t block_size;
  char path[128];  // cut and terminated
};

namespace oru {

// Safe from any thread. Results: fennox_error.h, those of bitmap_block.h and of files.
class OruFennoxBdCopyBitmap {
 public:
  // Any block size but 0. The range lies in the package and begins at a multiple of 8 blocks.
  struct CreateParam : OruFennoxBitmap::CreateParam {
    uint64_t copy_range_offset = 0;
    uint64_t copy_range_size = 0;
  };

  // A file without any block, in place of what is there.
  static int32_t Create(const CreateParam& param);

  // Closed after a failure. Only length and geometry are checked.
  int32_t Open(const char* path);
  int32_t Close();
  int32_t Commit();

  int32_t MergeBitmapBlock(const OruFennoxBitmapBlock& other);
  bool IsBlockEnabled(uint64_t offset, uint64_t size, int32_t* detail = nullptr) const;
  bool AreAllBitsOnes() const;
  // All 0 while it is closed.
  int32_t GetLqdBitmapInfo(KroDrebFennoxLqdBitmapInfo& info) const;
  // To merge into another bitmap, while no other thread changes this one.
  const OruFennoxBitmapBlock& block() const NO_THREAD_SAFETY_ANALYSIS { return block_; }

 private:
  // One for all: two objects may have the same file.
  static inline constinit base::Mutex mutex;

  orustring path_ GUARDED_BY(mutex);
  OruBuffer image_ GUARDED_BY(mutex);
  OruFennoxBitmapBlock block_ GUARDED_BY(mutex);
};

}  // namespace oru
