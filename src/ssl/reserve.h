// A block that each context and each connection sets aside in the pool and never touches. The pool
// sizes of all services count with it, so it is what bounds the number of their connections.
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
