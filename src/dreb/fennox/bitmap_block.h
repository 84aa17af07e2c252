// One bit for each block of a package, the highest bit of a byte first. The object has neither a
// lock nor memory of its own: the bits belong to whoever has attached them.
//
// Ranges are given in bytes. If a range doesn't consist of whole blocks or reaches beyond the
// package, the result is kBadArgument.
#pragma once

#include <cstdint>
#include <span>

namespace oru {

class OruFennoxBitmapBlock {
 public:
  // Calculates how many bytes the bits need. Returns kBadArgument unless the package consists of
  // one or more whole blocks.
  static int32_t CalcBitmapSize(uint64_t package_size, uint64_t block_size, uint64_t& bytes);
  // Uses the memory at `bits`, which has as many bytes as CalcBitmapSize says. Returns kBadArgument
  // unless the package consists of one or more whole blocks.
  int32_t Attach(uint8_t* bits, uint64_t block_size, uint64_t package_size);
  int32_t Detach() {
    *this = {};
    return 0;
  }

  int32_t SetBits(uint64_t offset, uint64_t length);
  // Sets the bits that `other` has. Its package may be smaller, but not larger.
  int32_t MergeBits(const OruFennoxBitmapBlock& other);
  // Returns 0 if all bits of the range are set, and otherwise kBlockMissing.
  int32_t CheckBits(uint64_t offset, uint64_t length) const;
  bool AreAllBitsOnes() const { return CheckBits(0, package_size_) >= 0; }
  // Counts the bits that are set.
  int32_t GetBits(uint64_t& count) const;
  // Counts the bits that are set both here and in `mask`.
  int32_t GetIntersectedBits(const OruFennoxBitmapBlock& mask, uint64_t& count) const;

  uint64_t block_size() const { return block_size_; }
  uint64_t package_size() const { return package_size_; }
  // Returns whether a bit was set since Attach, or since the last set_modified(false).
  bool modified() const { return modified_; }
  void set_modified(bool modified) { modified_ = modified; }

 private:
  int32_t CheckRange(int32_t site, uint64_t offset, uint64_t length) const;
  int32_t CheckCountable(int32_t site) const;
  uint64_t CountCommon(const OruFennoxBitmapBlock& other) const;

  std::span<uint8_t> bits_;
  uint64_t block_size_ = 0;
  uint64_t package_size_ = 0;
  bool modified_ = false;
};

}  // namespace oru
