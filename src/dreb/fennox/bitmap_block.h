// One bit for each block of a package, the highest bit of a byte first, in memory that is somebody
// else's. It has no lock. Ranges are in bytes: whole blocks inside the package, else kBadArgument.
#pragma once

#include <cstdint>
#include <span>

namespace oru {

class OruFennoxBitmapBlock {
 public:
  // Both give kBadArgument unless the package consists of whole blocks, one at least.
  static int32_t CalcBitmapSize(uint64_t package_size, uint64_t block_size, uint64_t& bytes);
  int32_t Attach(uint8_t* bits, uint64_t block_size, uint64_t package_size);
  int32_t Detach() {
    *this = {};
    return 0;
  }

  int32_t SetBits(uint64_t offset, uint64_t length);
  // Sets those that `other` has, whose package is no larger.
  int32_t MergeBits(const OruFennoxBitmapBlock& other);
  // kBlockMissing unless all are set.
  int32_t CheckBits(uint64_t offset, uint64_t length) const;
  bool AreAllBitsOnes() const { return CheckBits(0, package_size_) >= 0; }
  // How many are set; how many here and in `mask`.
  int32_t GetBits(uint64_t& count) const;
  int32_t GetIntersectedBits(const OruFennoxBitmapBlock& mask, uint64_t& count) const;

  uint64_t block_size() const { return block_size_; }
  uint64_t package_size() const { return package_size_; }
  // A bit has been set since Attach, or since somebody has said otherwise.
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
