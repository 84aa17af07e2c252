#include "dreb/fennox/bitmap.h"

#include <algorithm>

#include "base/byte_reader.h"
#include "base/byte_writer.h"
#include "common_lib/frame/no_memory.h"
#include "dreb/base/file/file_ut.h"
#include "dreb/base/sha256.h"
#include "dreb/base/ut.h"
#include "dreb/fennox/fennox_error.h"
#include "dreb/task_types/task_path_util.h"
#include "platform/file.h"

namespace oru {
namespace {

constexpr size_t kDigestSize = 32;
constexpr uint64_t kLargestPackage = uint64_t{200} << 32;
constexpr uint64_t kLargestFile =
    OruFennoxBitmap::kHeaderSize + kLargestPackage / kFennoxBlockSize / 8 + kDigestSize;
constexpr uint64_t kBytesPerCommit = 32 << 20;

orustring BackupOf(const orustring& path) {
  orustring backup;
  OruTaskPathUtil::GetBackupPath(path, backup);
  return backup;
}

int32_t ReadImage(const orustring& path, OruBuffer& image) {
  OruFileEx file;
  uint64_t length = 0;
  int32_t result = file.Open(path.c_str(), platform::kReadOnlyFile);
  if (result >= 0) result = file.GetLength(length);
  if (result < 0) return result;
  if (length < OruFennoxBitmap::kHeaderSize + kDigestSize) return kBitmapTooShort;
  if (length > kLargestFile) return kBitmapDamaged;
  uint64_t count = 0;
  result = image.resize(length);
  if (result >= 0) result = file.Read(image.data(), length, &count);
  if (result < 0) return result;
  if (count < length) return kSourceEndedEarly;
  uint8_t digest[kDigestSize];
  OruSha256::Digest(image.data(), length - kDigestSize, digest);
  return std::equal(digest, std::end(digest), image.end() - kDigestSize) ? 0 : kBitmapDamaged;
}

// Overwrites the old bytes in place, because a full disk has no room for a new file.
int32_t WriteImage(const orustring& path, const OruBuffer& image) {
  OruFileEx file;
  uint64_t before = 0;
  int32_t result = file.Open(path.c_str(), platform::kWriteOnly | platform::kCreate);
  if (result >= 0) result = file.GetLength(before);
  if (result >= 0) result = file.WriteAllAt(image.data(), image.size(), 0);
  if (result >= 0 && before > image.size())
    result = OruFileUT::truncate(path.c_str(), image.size());
  if (result >= 0) result = file.Sync();
  if (result >= 0 && before == 0) {
    result = OruFileUT::SyncDirectory(OruUT::getDirName(path.c_str()).c_str());
  }
  return std::min(result, 0);
}

// Reads the file. If it is damaged, reads its backup and writes that to the file.
int32_t ReadOrMend(const orustring& path, OruBuffer& image) {
  const int32_t result = ReadImage(path, image);
  // If there was no memory to read the file, that doesn't mean that it is damaged.
  if (result >= 0 || result == kNoMemory) return result;
  return frame::OrNoMemory(kNoMemory, [&] {
    if (ReadImage(BackupOf(path), image) < 0) return kBitmapLost;
    WriteImage(path, image);
    return 0;
  });
}

int32_t SealAndWrite(const orustring& path, OruBuffer& image) {
  OruSha256::Digest(image.data(), image.size() - kDigestSize, image.end() - kDigestSize);
  return frame::OrNoMemory(kNoMemory, [&] {
    const int32_t result = WriteImage(BackupOf(path), image);
    return result < 0 ? result : WriteImage(path, image);
  });
}

}  // namespace

int32_t OruFennoxBitmap::MakeEmptyImage(const CreateParam& param, OruBuffer& image) {
  if (param.package_size > kLargestPackage) return kBadArgument;
  uint64_t bytes = 0;
  int32_t result =
      OruFennoxBitmapBlock::CalcBitmapSize(param.package_size, param.block_size, bytes);
  if (result == 0) result = image.resize(kHeaderSize + bytes);
  if (result < 0) return result;
  base::ByteWriter out{std::span(image)};
  const auto fill_to = [&](size_t offset) { out.Zeros(offset - out.size()); };
  out.Text("fdbm", std::string_view(param.title_id, sizeof param.title_id),
           std::string_view(param.version, sizeof param.version));
  out.Little<uint32_t>(0x0990);
  out.Little<uint32_t>(param.block_size);
  fill_to(0x1e);
  out.Little<uint16_t>(param.flag & 0xff);
  out.Little<uint64_t>(param.package_size);
  fill_to(0x60);
  out.Block(param.digest);
  fill_to(0xa0);
  out.Little<uint64_t>(1);
  out.Little<uint32_t>(kHeaderSize);
  out.Little<uint32_t>(bytes);
  fill_to(image.size());
  return 0;
}

int32_t OruFennoxBitmap::AttachToImage(std::span<uint8_t> image, OruFennoxBitmapBlock& bits) {
  if (image.size() < kHeaderSize) return kBitmapTooShort;
  const auto block_size = base::ByteReader(image.subspan(0x18)).Little<uint32_t>();
  const auto package_size = base::ByteReader(image.subspan(0x20)).Little<uint64_t>();
  uint64_t bytes = 0;
  const int32_t result = OruFennoxBitmapBlock::CalcBitmapSize(package_size, block_size, bytes);
  if (result < 0) return result;
  if (bytes > image.size() - kHeaderSize) return kBitmapTooShort;
  return bits.Attach(&image[kHeaderSize], block_size, package_size);
}

int32_t OruFennoxBitmap::Create(const CreateParam& param) {
  if (param.block_size != kFennoxBlockSize) return kBadArgument;
  OruBuffer image;
  int32_t result = MakeEmptyImage(param, image);
  if (result == 0) result = image.resize(image.size() + kDigestSize);
  if (result < 0) return result;
  base::Lock files(files_mutex);
  return SealAndWrite(param.path, image);
}

int32_t OruFennoxBitmap::open(const char* path) {
  close();
  base::Lock files(files_mutex);
  path_ = path;
  OruBuffer image;
  return Load(image);
}

int32_t OruFennoxBitmap::Load(OruBuffer& image) {
  if (const int32_t error = ReadOrMend(path_, image); error < 0) return error;
  base::Lock hold(mutex_);
  const int32_t result = AttachToImage({image.data(), image.size() - kDigestSize}, bits_);
  if (result == 0) image_.swap(image);
  return result;
}

int32_t OruFennoxBitmap::close() {
  base::Lock files(files_mutex);
  return Forget();
}

int32_t OruFennoxBitmap::Forget() {
  base::Lock hold(mutex_);
  OruBuffer().swap(image_);
  return bits_.Detach();
}

int32_t OruFennoxBitmap::commit(IOruOutputStream& package) {
  OruBuffer copy;
  {
    base::Lock hold(mutex_);
    if (!bits_.modified()) return 0;
    if (const int32_t error = copy.assign(image_); error < 0) return error;
    bits_.set_modified(false);
  }
  const int32_t forced = std::min(package.Sync(), 0);
  base::Lock files(files_mutex);
  if (forced < 0) {
    // If the file can't be read either, all blocks are treated as missing until the bitmap is
    // opened again.
    if (Load(copy) < 0) Forget();
    return forced;
  }
  const int32_t result = SealAndWrite(path_, copy);
  base::Lock hold(mutex_);
  if (result < 0) bits_.set_modified(true);
  return result;
}

int32_t OruFennoxBitmap::enableBlock(uint64_t offset, uint64_t length) {
  base::Lock hold(mutex_);
  return bits_.SetBits(offset, length);
}

int32_t OruFennoxBitmap::MergeBitmapBlock(const OruFennoxBitmapBlock& block) {
  base::Lock hold(mutex_);
  return bits_.MergeBits(block);
}

bool OruFennoxBitmap::IsBlockEnabled(uint64_t offset, uint64_t length, int32_t* detail) const {
  base::Lock hold(mutex_);
  const int32_t result = bits_.CheckBits(offset, length);
  if (detail != nullptr) *detail = result;
  return result == 0;
}

bool OruFennoxBitmap::IsModified() const {
  base::Lock hold(mutex_);
  return bits_.modified();
}

int32_t OruFennoxBitmap::Ask(auto question) const {
  base::Lock hold(mutex_);
  return image_.empty() ? kBadData : question(bits_);
}

int32_t OruFennoxBitmap::GetBlockSize(uint32_t& size) const {
  return Ask([&](const OruFennoxBitmapBlock& bits) {
    size = static_cast<uint32_t>(bits.block_size());
    return 0;
  });
}

int32_t OruFennoxBitmap::GetPackageSize(uint64_t& size) const {
  return Ask([&](const OruFennoxBitmapBlock& bits) {
    size = bits.package_size();
    return 0;
  });
}

int32_t OruFennoxBitmap::GetBits(uint64_t& count) const {
  return Ask([&](const OruFennoxBitmapBlock& bits) { return bits.GetBits(count); });
}

int32_t OruFennoxBitmap::GetIntersectedBits(const OruFennoxBitmapBlock& block,
                                            uint64_t& count) const {
  return Ask(
      [&](const OruFennoxBitmapBlock& bits) { return bits.GetIntersectedBits(block, count); });
}

int32_t OruFennoxBitmapEnabler::EnableBlock(uint64_t offset, uint64_t length) {
  if (const int32_t error = bitmap_.enableBlock(offset, length); error < 0) return error;
  uncommitted_ += length;
  return uncommitted_ < kBytesPerCommit ? 0 : Flush();
}

int32_t OruFennoxBitmapEnabler::Flush() {
  const int32_t result = bitmap_.commit(package_);
  if (result == 0) uncommitted_ = 0;
  return result;
}

}  // namespace oru
