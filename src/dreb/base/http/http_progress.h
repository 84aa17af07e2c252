// Counts bytes up to a total, and reports each change.
#pragma once

#include <algorithm>
#include <cstdint>

namespace oru {

class OruHttpProgress {
 public:
  virtual ~OruHttpProgress() = default;
  virtual void onProgress(uint32_t size, uint32_t total) = 0;

  void setTotal(uint32_t total) { total_ = total; }
  // A size above the total is ignored.
  void setSize(uint32_t size) {
    if (size > total_ || size == size_) return;
    size_ = size;
    notify();
  }
  // Adds to the size, which never exceeds the total.
  void appnedSize(uint32_t bytes) { setSize(std::min<uint64_t>(uint64_t{size_} + bytes, total_)); }
  void notify() { onProgress(size_, total_); }

 private:
  uint32_t size_ = 0;
  uint32_t total_ = 0;
};

}  // namespace oru
