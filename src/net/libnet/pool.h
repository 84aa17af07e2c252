// The socket layer's memory: its own main pool of 32 KB, and up to 32 named pools that its clients
// make for their resolvers. Results: net_error.h.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <memory_resource>
#include <span>
#include <type_traits>
#include <utility>

#include "base/mutex.h"
#include "net/libnet/guard.h"

// Returns an id from 3000 to 3031. `size` is at least 4096, `name` has at most 31 characters and
// `flags` is 0.
int32_t kroNetPoolCreate(const char* name, int32_t size, int32_t flags);
// net::kPoolInUse while a block of it is allocated.
int32_t kroNetPoolDestroy(int32_t id);

// From the main pool; null when it has no room. Flag 2 fills the block with zeros.
void* kroNetMemoryAllocate(int32_t size, int32_t flags);
void kroNetMemoryFree(void* memory);

namespace net {

constexpr int32_t kFirstPoolId = 3000;
constexpr int32_t kMostPools = 32;
constexpr int32_t kZeroFilled = 2;

// First fit by address over one block. An allocation costs its size, rounded up to 8, and 16 bytes;
// it is aligned to 8. Safe from any thread. As a memory resource it throws std::bad_alloc.
class Pool final : public std::pmr::memory_resource {
 public:
  // `arena` is aligned to 8 and outlives the pool.
  Pool(std::span<std::byte> arena, const char* name);
  Pool(const Pool&) = delete;
  Pool& operator=(const Pool&) = delete;

  // Null without room, and for a size of 0 or less.
  void* Allocate(int32_t size, int32_t flags = 0) EXCLUDES(lock_);
  // Null is allowed. What is freed is filled with 0xDD.
  void Free(void* memory) EXCLUDES(lock_);

  struct Usage {
    int32_t free_bytes;
    int32_t least_free_bytes;
    int32_t blocks;
  };
  Usage usage() const EXCLUDES(lock_);
  const char* name() const { return name_; }

 private:
  struct Block;
  Block& At(int32_t offset) const;
  // Makes one of a free block and the next free one, if they touch.
  void JoinWithNext(int32_t offset) REQUIRES(lock_);

  void* do_allocate(size_t size, size_t alignment) override;
  void do_deallocate(void* memory, size_t, size_t) override { Free(memory); }
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }

  std::byte* const arena_;
  char name_[32];
  mutable base::Mutex lock_;
  int32_t first_free_ GUARDED_BY(lock_) = 0;  // free blocks are linked by offsets, lowest first
  Usage usage_ GUARDED_BY(lock_);
};

Pool& libnet_pool_get_main();
// Null unless `id` is a named pool's. It stays while the lock is held or a block of it is
// allocated.
Pool* libnet_pool_get(int32_t id) REQUIRES(library_lock);

// Owners of what lives in a pool.
struct PoolDeleter {
  Pool* pool = nullptr;

  template <typename T>
  void operator()(T* object) const {
    std::destroy_at(object);
    pool->Free(object);
  }
};
template <typename T>
using PoolPtr = std::unique_ptr<T, PoolDeleter>;

// Null when the pool has no room.
template <typename T, typename... Arguments>
PoolPtr<T> MakeInPool(Pool& pool, Arguments&&... arguments) {
  static_assert(alignof(T) <= 8);
  void* const memory = pool.Allocate(sizeof(T));
  if (memory == nullptr) return nullptr;
  return {new (memory) T(std::forward<Arguments>(arguments)...), {&pool}};
}

// `count` plain records filled with zeros; null when the pool has no room, and for no records.
template <typename T>
requires std::is_trivially_destructible_v<T> &&
    (alignof(T) <= 8) std::unique_ptr<T[], PoolDeleter> MakeArrayInPool(Pool& pool, size_t count) {
  if (count > INT32_MAX / sizeof(T)) return nullptr;
  const auto size = static_cast<int32_t>(count * sizeof(T));
  return {static_cast<T*>(pool.Allocate(size, kZeroFilled)), {&pool}};
}

}  // namespace net
