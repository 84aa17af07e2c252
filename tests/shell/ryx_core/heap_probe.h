// The process doesn't tell what its heaps hold. probed_core is the same objects, linked with a
// probe that answers each byte on kHeapProbeDescriptor with a HeapUse.
#pragma once

#include <cstddef>

constexpr int kHeapProbeDescriptor = 200;

struct HeapUse {
  size_t own_bytes;     // in the services' heaps and pools
  size_t malloc_bytes;  // the blocks that those live in are among them

  bool operator==(const HeapUse&) const = default;
};
