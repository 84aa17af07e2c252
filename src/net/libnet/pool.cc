#include "net/libnet/pool.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <new>

#include "base/no_destructor.h"
#include "base/text.h"

namespace net {
namespace {

constexpr int32_t kSmallestPool = 4096;
constexpr size_t kLongestName = 31;

struct NamedPool {
  NamedPool(std::unique_ptr<std::byte[]> block, size_t size, const char* name)
      : arena(std::move(block)), pool({arena.get(), size}, name) {}

  const std::unique_ptr<std::byte[]> arena;
  Pool pool;
  bool abandoned = false;
};

using PoolTable = std::array<std::unique_ptr<NamedPool>, kMostPools>;

PoolTable& NamedPools() REQUIRES(library_lock) {
  static base::NoDestructor<PoolTable> pools;
  return *pools;
}

int32_t libnet_pool_create(const char* name, int32_t size, int32_t flags) REQUIRES(library_lock) {
  if (flags != 0 || size < kSmallestPool || name == nullptr) return kInvalid;
  if (strlen(name) > kLongestName) return kNameTooLong;
  PoolTable& pools = NamedPools();
  for (std::unique_ptr<NamedPool>& old : pools) {
    if (old != nullptr && old->abandoned && old->pool.usage().used_bytes == 0) old.reset();
  }
  const auto slot = std::find(pools.begin(), pools.end(), nullptr);
  if (slot == pools.end()) return kTooManyPools;
  const size_t arena_size = size + Pool::kRecordBytes;
  std::unique_ptr<std::byte[]> arena(new (std::nothrow) std::byte[arena_size]);
  if (arena == nullptr) return kNoMemoryForPool;
  *slot = std::make_unique<NamedPool>(std::move(arena), arena_size, name);
  return kFirstPoolId + static_cast<int32_t>(slot - pools.begin());
}

int32_t libnet_pool_destroy(int32_t id) REQUIRES(library_lock) {
  Pool* const pool = libnet_pool_get(id);
  if (pool == nullptr) return kBadId;
  if (pool->usage().used_bytes != 0) return kPoolInUse;
  NamedPools()[id - kFirstPoolId].reset();
  return 0;
}

}  // namespace

Pool::Pool(std::span<std::byte> arena, const char* name) {
  base::CopyTerminated(name_, name);
  space_.Create(arena.data(), arena.size());
}

void* Pool::Allocate(int32_t size, int32_t flags) {
  void* const memory = size > 0 ? space_.Allocate(alignof(std::max_align_t), size) : nullptr;
  if (memory != nullptr && (flags & kZeroFilled) != 0) memset(memory, 0, size);
  return memory;
}

void Pool::Free(void* memory) {
  if (memory == nullptr) return;
  memset(memory, 0xdd, space_.UsableSize(memory));
  space_.Free(memory);
}

Pool::Usage Pool::usage() {
  const platform::SharedSpace::Use use = space_.use();
  return {.used_bytes = static_cast<int32_t>(use.used),
          .free_bytes = static_cast<int32_t>(use.size - use.used),
          .least_free_bytes = static_cast<int32_t>(use.size - use.peak)};
}

void* Pool::do_allocate(size_t size, size_t alignment) {
  void* const memory = space_.Allocate(alignment, size);
  if (memory == nullptr) throw std::bad_alloc();
  return memory;
}

void AbandonPool(int32_t id) {
  base::Lock hold(library_lock);
  if (libnet_pool_destroy(id) == kPoolInUse) NamedPools()[id - kFirstPoolId]->abandoned = true;
}

Pool& libnet_pool_get_main() {
  static std::byte arena[32768 + Pool::kRecordBytes];
  static base::NoDestructor<Pool> pool(arena, "");
  return *pool;
}

Pool* libnet_pool_get(int32_t id) {
  if (id < kFirstPoolId || id >= kFirstPoolId + kMostPools) return nullptr;
  const auto& slot = NamedPools()[id - kFirstPoolId];
  return slot == nullptr ? nullptr : &slot->pool;
}

}  // namespace net

using namespace net;

int32_t kroNetPoolCreate(const char* name, int32_t size, int32_t flags) {
  return Locked([=]() REQUIRES(library_lock) { return libnet_pool_create(name, size, flags); });
}

int32_t kroNetPoolDestroy(int32_t id) {
  return Locked([=]() REQUIRES(library_lock) { return libnet_pool_destroy(id); });
}

void* kroNetMemoryAllocate(int32_t size, int32_t flags) {
  return libnet_pool_get_main().Allocate(size, flags);
}

void kroNetMemoryFree(void* memory) { libnet_pool_get_main().Free(memory); }
