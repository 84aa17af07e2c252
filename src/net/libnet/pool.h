// The socket layer's memory: its own main pool of 32 KB, and up to 32 named pools that its clients
// create for their resolvers. Results: net_error.h.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <memory_resource>
#include <span>
#include <type_traits>
#include <utility>

#include "net/libnet/guard.h"
#include "platform/shared_space.h"

// Creates a named pool and returns its id, from 3000 to 3031. `size` must be at least 4096 bytes,
// `name` may have at most 31 characters, and `flags` must be 0.
int32_t kroNetPoolCreate(const char* name, int32_t size, int32_t flags);
// Frees a named pool. Returns net::kPoolInUse while anything in it is still allocated.
int32_t kroNetPoolDestroy(int32_t id);

// Allocates from the main pool. Returns null if that has no room. If `flags` contains 2, the memory
// is filled with zeros.
void* kroNetMemoryAllocate(int32_t size, int32_t flags);
// Frees memory of the main pool. `memory` may be null.
void kroNetMemoryFree(void* memory);

namespace net {

constexpr int32_t kFirstPoolId = 3000;
constexpr int32_t kMostPools = 32;
constexpr int32_t kZeroFilled = 2;

// A pool of memory in one block of bytes. Addresses are multiples of 8. Safe from any thread.
//
// As a std::pmr::memory_resource it throws std::bad_alloc when it has no room.
class Pool final : public std::pmr::memory_resource {
 public:
  // How much larger than its contents a pool must be, because it holds its own records too.
  static constexpr size_t kRecordBytes = 2048;

  // Manages the bytes of `arena`, which must outlive the pool.
  Pool(std::span<std::byte> arena, const char* name);
  ~Pool() override { space_.Destroy(); }
  Pool(const Pool&) = delete;
  Pool& operator=(const Pool&) = delete;

  // Returns null if there is no room, or if `size` is 0 or less. `flags` may be kZeroFilled.
  void* Allocate(int32_t size, int32_t flags = 0);
  // Frees memory, and fills it with 0xDD, so that a later use is noticed. `memory` may be null.
  void Free(void* memory);

  struct Usage {
    int32_t used_bytes;
    int32_t free_bytes;
    int32_t least_free_bytes;  // at any time so far
  };
  Usage usage();
  const char* name() const { return name_; }

 private:
  void* do_allocate(size_t size, size_t alignment) override;
  void do_deallocate(void* memory, size_t, size_t) override { Free(memory); }
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }

  platform::SharedSpace space_;
  char name_[32];
};

// Frees a named pool even if its last lookups may still be ending on other threads. If something in
// the pool is still allocated, a later kroNetPoolCreate frees it.
void AbandonPool(int32_t id) EXCLUDES(library_lock);

// The socket layer's own pool of 32 KB.
Pool& libnet_pool_get_main();
// Returns a named pool, or null if there is none with this id. The pool can't go away while the
// caller holds the lock or has something allocated in it.
Pool* libnet_pool_get(int32_t id) REQUIRES(library_lock);

// Destroys an object and returns its memory to its pool.
struct PoolDeleter {
  Pool* pool = nullptr;

  template <typename T>
  void operator()(T* object) const {
    std::destroy_at(object);
    pool->Free(object);
  }
};
// Owns an object that lives in a pool.
template <typename T>
using PoolPtr = std::unique_ptr<T, PoolDeleter>;

// Makes an object in a pool. Returns null if the pool has no room.
template <typename T, typename... Arguments>
PoolPtr<T> MakeInPool(Pool& pool, Arguments&&... arguments) {
  static_assert(alignof(T) <= 8);
  void* const memory = pool.Allocate(sizeof(T));
  if (memory == nullptr) return nullptr;
  return {new (memory) T(std::forward<Arguments>(arguments)...), {&pool}};
}

// Makes an array of `count` plain records in a pool, filled with zeros. Returns null if the pool
// has no room, or if `count` is 0.
template <typename T>
requires std::is_trivially_destructible_v<T> &&
    (alignof(T) <= 8) std::unique_ptr<T[], PoolDeleter> MakeArrayInPool(Pool& pool, size_t count) {
  if (count > INT32_MAX / sizeof(T)) return nullptr;
  const auto size = static_cast<int32_t>(count * sizeof(T));
  return {static_cast<T*>(pool.Allocate(size, kZeroFilled)), {&pool}};
}

}  // namespace net
