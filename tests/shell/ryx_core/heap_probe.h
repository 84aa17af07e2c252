// Tells a test how much memory the process uses. The program probed_core consists of the process's
// own object files and a probe. For each byte that a test writes to kHeapProbeDescriptor, the probe
// answers with a HeapUse.
#pragma once

#include <cstddef>

constexpr int kHeapProbeDescriptor = 200;

struct HeapUse {
  size_t own_bytes;     // in use in the services' heaps and pools
  size_t malloc_bytes;  // in use in the C library's heap, from which the services' heaps come

  bool operator==(const HeapUse&) const = default;
};
