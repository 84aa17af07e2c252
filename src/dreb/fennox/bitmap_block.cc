#include "dreb/fennox/bitmap_block.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "dreb/base/dreb_error.h"
#include "dreb/fennox/chunk.h"
#include "dreb/fennox/fennox_error.h"
#include "platform/log.h"

namespace oru {
namespace {

constexpr uint32_t kModule = 0x1011;

// Calls `visit(index, mask)` for each byte that contains bits from `first` up to, but not
// including, `end`.
void ForEachByte(uint64_t first, uint64_t end, auto visit) {
  while (first < end) {
    const uint64_t count = std::min(8 - first % 8, end - first);
    visit(first / 8, static_cast<uint8_t>((0xff00 >> count & 0xff) >> first % 8));
    first += count;
  }
}

int32_t Refuse(int32_t result, int32_t site, const char* why) {
  platform::Log("[DREB] ERROR [%04X][%d]%s\n", kModule, site, why);
  return result;
}

}  // namespace

int32_t OruFennoxBitmapBlock::CalcBitmapSize(uint64_t package_size, uint64_t block_size,
                                             uint64_t& bytes) {
  if (package_size == 0 || block_size == 0 || package_size % block_size != 0) return kBadArgument;
  bytes = (package_size / block_size - 1) / 8 + 1;
  return 0;
}

int32_t OruFennoxBitmapBlock::Attach(uint8_t* bits, uint64_t block_size, uint64_t package_size) {
  uint64_t bytes;
  if (bits == nullptr || CalcBitmapSize(package_size, block_size, bytes) < 0) return kBadArgument;
  bits_ = {bits, static_cast<size_t>(bytes)};
  block_size_ = block_size;
  package_size_ = package_size;
  modified_ = false;
  return 0;
}

int32_t OruFennoxBitmapBlock::CheckRange(int32_t site, uint64_t offset, uint64_t length) const {
  if (bits_.empty()) return Refuse(kFailed, site, "");
  const bool whole = offset % block_size_ == 0 && length % block_size_ == 0;
  return whole && offset <= package_size_ && length <= package_size_ - offset ? 0 : kBadArgument;
}

int32_t OruFennoxBitmapBlock::SetBits(uint64_t offset, uint64_t length) {
  if (const int32_t error = CheckRange(72, offset, length); error < 0) return error;
  ForEachByte(offset / block_size_, (offset + length) / block_size_, [&](size_t at, uint8_t mask) {
    modified_ |= (bits_[at] & mask) != mask;
    bits_[at] |= mask;
  });
  return 0;
}

int32_t OruFennoxBitmapBlock::CheckBits(uint64_t offset, uint64_t length) const {
  if (const int32_t error = CheckRange(160, offset, length); error < 0) return error;
  bool all = true;
  ForEachByte(offset / block_size_, (offset + length) / block_size_,
              [&](size_t at, uint8_t mask) { all &= (bits_[at] & mask) == mask; });
  return all ? 0 : kBlockMissing;
}

int32_t OruFennoxBitmapBlock::MergeBits(const OruFennoxBitmapBlock& other) {
  if (bits_.empty()) return Refuse(kFailed, 115, "");
  if (other.block_size_ != block_size_ || other.package_size_ > package_size_) return kBadArgument;
  ForEachByte(0, other.package_size_ / block_size_, [&](size_t at, uint8_t mask) {
    const uint8_t added = other.bits_[at] & mask & ~bits_[at];
    modified_ |= added != 0;
    bits_[at] |= added;
  });
  return 0;
}

int32_t OruFennoxBitmapBlock::CheckCountable(int32_t site) const {
  if (bits_.empty()) return Refuse(kBadData, site, "Buffer must not be null.");
  if (block_size_ == kFennoxBlockSize) return 0;
  return Refuse(kBadData, site + 5, "Blocksize must be 65536 bytes.");
}

int32_t OruFennoxBitmapBlock::GetBits(uint64_t& count) const {
  const int32_t result = CheckCountable(207);
  if (result == 0) count = CountCommon(*this);
  return result;
}

int32_t OruFennoxBitmapBlock::GetIntersectedBits(const OruFennoxBitmapBlock& mask,
                                                 uint64_t& count) const {
  if (const int32_t error = CheckCountable(234); error < 0) return error;
  if (mask.bits_.empty()) return Refuse(kBadArgument, 244, "mask.m_buff_addr == nullptr");
  if (mask.block_size_ != block_size_) {
    return Refuse(kBadArgument, 249, "mask.m_block_size != m_block_size");
  }
  if (mask.package_size_ != package_size_) {
    return Refuse(kBadArgument, 254, "mask.m_package_size != m_package_size");
  }
  count = CountCommon(mask);
  return 0;
}

uint64_t OruFennoxBitmapBlock::CountCommon(const OruFennoxBitmapBlock& other) const {
  const uint64_t blocks = package_size_ / block_size_;
  uint64_t count = 0;
  uint64_t done = 0;
  for (uint64_t mine, theirs; done + 64 <= blocks; done += 64) {
    memcpy(&mine, &bits_[done / 8], sizeof mine);
    memcpy(&theirs, &other.bits_[done / 8], sizeof theirs);
    count += std::popcount(mine & theirs);
  }
  ForEachByte(done, blocks, [&](size_t at, uint8_t mask) {
    count += std::popcount<uint8_t>(bits_[at] & other.bits_[at] & mask);
  });
  return count;
}

}  // namespace oru
