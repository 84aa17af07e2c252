/*
 * Holds a complete bitmap file in memory while it is open. Open reads the file and attaches
 * `block_` to the image, merges and queries work on that image, and changes reach the file only
 * through Commit. Create is separate: it writes a new file without opening it. All methods take
 * the same mutex, which also serves the static Create and is therefore shared by all objects.
 */
#include "dreb/bdcopy/bd_copy_bitmap.h"

#include <span>

#include "base/byte_reader.h"
#include "base/byte_writer.h"
#include "base/text.h"
#include "dreb/base/file/file_ex.h"
#include "dreb/base/file/file_ut.h"
#include "dreb/fennox/fennox_error.h"
#include "platform/file.h"

namespace oru {
namespace {

// At this offset of the image lie 16 bytes: one 64-bit and two 32-bit numbers. Create writes them
// and GetLqdBitmapInfo reads them, so both have to keep the same order and widths.
constexpr size_t kCopyRange = 0xb0;

int32_t ReadImage(const char* path, OruBuffer& image) {
  uint64_t length = 0;
  if (const int32_t error = OruFileUT::GetFileLength(path, length); error < 0) return error;
  if (length < OruFennoxBitmap::kHeaderSize) return kBitmapTooShort;
  OruFileEx file;
  uint64_t count = 0;
  int32_t result = image.resize(length);
  if (result == 0) result = file.Open(path, platform::kReadOnlyFile);
  if (result == 0) result = file.Read(image.data(), length, &count);
  // A file that shrank after its length was taken gives a short read, which must not pass as a
  // complete image.
  return result == 0 && count < length ? kSourceEndedEarly : result;
}

int32_t WriteImage(const orustring& path, uint32_t flags, const OruBuffer& image) {
  OruFileEx file;
  const int32_t result = file.Open(path.c_str(), platform::kWriteOnly | flags);
  return result < 0 ? result : file.WriteAllAt(image.data(), image.size(), 0);
}

}  // namespace

int32_t OruFennoxBdCopyBitmap::Create(const CreateParam& param) {
  // One byte of the bitmap covers eight blocks. The 64-bit factor keeps the product from
  // overflowing 32 bits.
  const uint64_t per_byte = uint64_t{8} * param.block_size;
  // The zero test has to precede the remainder. The range must start at a whole bitmap byte, and
  // its size is compared with what is left of the package, because offset plus size could
  // overflow.
  if (per_byte == 0 || param.copy_range_offset % per_byte != 0 ||
      param.copy_range_offset > param.package_size ||
      param.copy_range_size > param.package_size - param.copy_range_offset) {
    return kBadArgument;
  }
  OruBuffer image;
  if (const int32_t error = OruFennoxBitmap::MakeEmptyImage(param, image); error < 0) return error;
  base::ByteWriter out{std::span(image).subspan(kCopyRange)};
  out.Little<uint64_t>(1);
  // With blocks of 65536 bytes, a bitmap byte covers 524288 bytes, so a range at 1048576 starts 2
  // bytes after the header.
  out.Little<uint32_t>(OruFennoxBitmap::kHeaderSize + param.copy_range_offset / per_byte);
  out.Little<uint32_t>(static_cast<uint32_t>(param.copy_range_size));
  base::Lock hold(mutex);
  return WriteImage(param.path, platform::kCreate | platform::kTruncate, image);
}

int32_t OruFennoxBdCopyBitmap::Open(const char* path) {
  // Close takes the mutex itself, so it has to run before the lock below. A failed Open therefore
  // leaves the object closed.
  Close();
  base::Lock hold(mutex);
  OruBuffer image;
  OruFennoxBitmapBlock block;
  int32_t result = ReadImage(path, image);
  if (result == 0) result = OruFennoxBitmap::AttachToImage(image, block);
  if (result < 0) return result;
  path_ = path;
  // `block` refers to the bytes of `image`, so the buffer is handed over by a swap and not copied.
  image_.swap(image);
  block_ = block;
  return 0;
}

int32_t OruFennoxBdCopyBitmap::Close() {
  base::Lock hold(mutex);
  path_.clear();
  OruBuffer().swap(image_);
  return block_.Detach();
}

int32_t OruFennoxBdCopyBitmap::Commit() {
  base::Lock hold(mutex);
  // Without the flags for creating and truncating, this overwrites the existing file from its
  // beginning.
  return WriteImage(path_, 0, image_);
}

int32_t OruFennoxBdCopyBitmap::MergeBitmapBlock(const OruFennoxBitmapBlock& other) {
  base::Lock hold(mutex);
  return block_.MergeBits(other);
}

bool OruFennoxBdCopyBitmap::IsBlockEnabled(uint64_t offset, uint64_t size, int32_t* detail) const {
  base::Lock hold(mutex);
  // Any nonzero result counts as not enabled, and `detail` lets the caller tell an error from a
  // missing block.
  const int32_t result = block_.CheckBits(offset, size);
  if (detail != nullptr) *detail = result;
  return result == 0;
}

bool OruFennoxBdCopyBitmap::AreAllBitsOnes() const {
  base::Lock hold(mutex);
  return block_.AreAllBitsOnes();
}

int32_t OruFennoxBdCopyBitmap::GetLqdBitmapInfo(KroDrebFennoxLqdBitmapInfo& info) const {
  base::Lock hold(mutex);
  info = {};
  // While no file is open, the caller gets zeros and success.
  if (image_.empty()) return 0;
  base::ByteReader in{std::span(image_).subspan(kCopyRange)};
  info.first_word = static_cast<uint32_t>(in.Little<uint64_t>());
  info.copy_range_bitmap_offset = in.Little<uint32_t>();
  info.copy_range_size = in.Little<uint32_t>();
  info.block_size = static_cast<uint32_t>(block_.block_size());
  base::CopyTerminated(info.path, path_);
  return 0;
}

}  // namespace oru
