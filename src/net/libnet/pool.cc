#include "net/libnet/pool.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <new>

#include "base/no_destructor.h"
#include "base/poison.h"
#include "base/text.h"

namespace net {

// Stands before each block's memory.
struct Pool::Block {
  int32_t next_free;  // of a free block: the offset of the next one, or kNone
  int32_t size;       // without this record
  uint8_t reserved[8];

  std::byte* memory() { return reinterpret_cast<std::byte*>(this + 1); }
};

namespace {

constexpr int32_t kNone = INT32_MAX;  // above all offsets
constexpr int32_t kRecordSize = 16;
constexpr int32_t kAlignment = 8;
constexpr int32_t kSmallestPool = 4096;
constexpr size_t kLongestName = 31;

struct NamedPool {
  NamedPool(std::unique_ptr<std::byte[]> block, size_t size, const char* name)
      : arena(std::move(block)), pool({arena.get(), size}, name) {}

  const std::unique_ptr<std::byte[]> arena;
  Pool pool;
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
  const auto slot = std::find(pools.begin(), pools.end(), nullptr);
  if (slot == pools.end()) return kTooManyPools;
  std::unique_ptr<std::byte[]> arena(new (std::nothrow) std::byte[size]);
  if (arena == nullptr) return kNoMemoryForPool;
  *slot = std::make_unique<NamedPool>(std::move(arena), size, name);
  return kFirstPoolId + static_cast<int32_t>(slot - pools.begin());
}

int32_t libnet_pool_destroy(int32_t id) REQUIRES(library_lock) {
  const Pool* const pool = libnet_pool_get(id);
  if (pool == nullptr) return kBadId;
  if (pool->usage().blocks != 0) return kPoolInUse;
  NamedPools()[id - kFirstPoolId].reset();
  return 0;
}

}  // namespace

Pool::Pool(std::span<std::byte> arena, const char* name) : arena_(arena.data()) {
  static_assert(sizeof(Block) == kRecordSize);
  base::CopyTerminated(name_, name);
  // 7 and not 8: the statistics have always shown these figures.
  const auto length = static_cast<int32_t>(arena.size() / 7 * 7);
  usage_ = {.free_bytes = length, .least_free_bytes = length, .blocks = 0};
  Block* const all = new (arena_) Block{kNone, length - kRecordSize, {}};
  ASAN_POISON_MEMORY_REGION(all->memory(), all->size);
}

void* Pool::Allocate(int32_t size, int32_t flags) {
  if (size <= 0 || size > INT32_MAX - kAlignment) return nullptr;
  const int32_t needed = (size + kAlignment - 1) / kAlignment * kAlignment;

  base::Lock hold(lock_);
  int32_t* link = &first_free_;
  while (*link != kNone && At(*link).size < needed) link = &At(*link).next_free;
  if (*link == kNone) return nullptr;

  Block& block = At(*link);
  const int32_t rest = block.size - needed - kRecordSize;
  if (rest > 0) {
    ASAN_UNPOISON_MEMORY_REGION(block.memory() + needed, kRecordSize);
    new (block.memory() + needed) Block{block.next_free, rest, {}};
    block.size = needed;
    *link += kRecordSize + needed;
  } else {
    *link = block.next_free;
  }
  usage_.free_bytes -= kRecordSize + block.size;
  usage_.least_free_bytes = std::min(usage_.least_free_bytes, usage_.free_bytes);
  ++usage_.blocks;

  ASAN_UNPOISON_MEMORY_REGION(block.memory(), block.size);
  if ((flags & kZeroFilled) != 0) memset(block.memory(), 0, size);
  return block.memory();
}

void Pool::Free(void* memory) {
  if (memory == nullptr) return;
  const auto offset = static_cast<int32_t>(static_cast<std::byte*>(memory) - arena_) - kRecordSize;

  base::Lock hold(lock_);
  Block& block = At(offset);
  memset(memory, 0xdd, block.size);
  ASAN_POISON_MEMORY_REGION(memory, block.size);
  usage_.free_bytes += kRecordSize + block.size;
  --usage_.blocks;

  int32_t before = kNone;
  int32_t* link = &first_free_;
  for (; *link < offset; link = &At(before).next_free) before = *link;
  block.next_free = std::exchange(*link, offset);
  JoinWithNext(offset);
  if (before != kNone) JoinWithNext(before);
}

Pool::Usage Pool::usage() const {
  base::Lock hold(lock_);
  return usage_;
}

Pool::Block& Pool::At(int32_t offset) const { return *reinterpret_cast<Block*>(arena_ + offset); }

void Pool::JoinWithNext(int32_t offset) {
  Block& block = At(offset);
  if (block.next_free == kNone || block.next_free != offset + kRecordSize + block.size) return;
  const Block& next = At(block.next_free);
  block.size += kRecordSize + next.size;
  block.next_free = next.next_free;
  ASAN_POISON_MEMORY_REGION(&next, kRecordSize);
}

void* Pool::do_allocate(size_t size, size_t alignment) {
  const bool possible = size <= INT32_MAX && alignment <= kAlignment;
  void* const memory = possible ? Allocate(std::max(static_cast<int32_t>(size), 1)) : nullptr;
  if (memory == nullptr) throw std::bad_alloc();
  return memory;
}

Pool& libnet_pool_get_main() {
  alignas(kAlignment) static std::byte arena[32768];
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
