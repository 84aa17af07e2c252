// A block of memory that each context and each connection takes from the context's pool and never
// uses. OpenSSL's own memory doesn't come from the pool. Without this block, a pool would therefore
// have room for far more connections than its service has planned for.
#pragma once

#include <cstddef>
#include <memory_resource>

namespace ssl {

class Reserve {
 public:
  static constexpr size_t kSize = 16384;

  explicit Reserve(std::pmr::memory_resource* memory)
      : memory_(memory), block_(memory->allocate(kSize)) {}
  ~Reserve() { memory_->deallocate(block_, kSize); }
  Reserve(const Reserve&) = delete;
  Reserve& operator=(const Reserve&) = delete;

 private:
  std::pmr::memory_resource* const memory_;
  void* const block_;
};

}  // namespace ssl
