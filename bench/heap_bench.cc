// Allocating and freeing in a framework heap, compared with malloc.
#include <algorithm>
#include <array>
#include <cstdlib>
#include <random>
#include <vector>

#include "common_lib/qam/misc/allocator/heap_allocator.h"
#include "peer_ratio.h"

namespace {

struct Malloc {
  void* Allocate(uint32_t size) { return malloc(size); }
  void Free(void* memory) { free(memory); }
};

struct Heap {
  qam::memory::HeapAllocator heap{nullptr, 4 << 20, "heap_bench", nullptr};
  void* Allocate(uint32_t size) { return heap.kro_qam_malloc(size); }
  void Free(void* memory) { heap.kro_qam_free(memory); }
};

// Strings and nodes mostly, a few buffers: half are below 90 bytes, one in a hundred is above 1450.
std::vector<uint32_t> TypicalSizes() {
  std::mt19937 random(1);
  std::lognormal_distribution<double> size(4.5, 1.2);
  std::vector<uint32_t> sizes(1 << 16);
  for (uint32_t& next : sizes) next = std::min(static_cast<uint32_t>(size(random)) + 1, 16384u);
  return sizes;
}

// A document is read, used and dropped: 500 blocks come and go together.
template <typename Allocator>
void BuildAndDrop(benchmark::State& state) {
  const std::vector<uint32_t> sizes = TypicalSizes();
  Allocator allocator;
  std::array<void*, 500> blocks;
  size_t i = 0;
  for (auto _ : state) {
    for (void*& block : blocks) block = allocator.Allocate(sizes[i++ % sizes.size()]);
    benchmark::DoNotOptimize(blocks);
    for (void* block : blocks) allocator.Free(block);
  }
}
BENCHMARK(BuildAndDrop<Heap>)->Name("ours/500 blocks built and dropped");
BENCHMARK(BuildAndDrop<Malloc>)->Name("malloc/500 blocks built and dropped");

// Any one of a thousand blocks is replaced with one of another size.
template <typename Allocator>
void ReplaceAny(benchmark::State& state) {
  const std::vector<uint32_t> sizes = TypicalSizes();
  Allocator allocator;
  std::array<void*, 1000> blocks{};
  size_t i = 0;
  for (auto _ : state) {
    void*& block = blocks[i * 7919 % blocks.size()];
    allocator.Free(block);
    block = allocator.Allocate(sizes[i++ % sizes.size()]);
    benchmark::DoNotOptimize(block);
  }
  for (void* block : blocks) allocator.Free(block);
}
BENCHMARK(ReplaceAny<Heap>)->Name("ours/any of 1,000 blocks replaced");
BENCHMARK(ReplaceAny<Malloc>)->Name("malloc/any of 1,000 blocks replaced");

// The best case of malloc's cache: the block that was freed last.
template <typename Allocator>
void ReuseOneBlock(benchmark::State& state) {
  Allocator allocator;
  for (auto _ : state) {
    void* block = allocator.Allocate(64);
    benchmark::DoNotOptimize(block);
    allocator.Free(block);
  }
}
BENCHMARK(ReuseOneBlock<Heap>)->Name("ours/one block reused");
BENCHMARK(ReuseOneBlock<Malloc>)->Name("malloc/one block reused");

}  // namespace

int main(int argc, char** argv) { return RunAgainstPeers(argc, argv); }
