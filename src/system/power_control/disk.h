// The steps that bring the disk up and down. Each failing step is printed. Callers serialise them.
#pragma once

#include <cstdint>

namespace disk {

// Powers the disk on and mounts its partitions. A disk that is on is taken to be mounted. All steps
// are tried; the last failure is returned.
int32_t Mount();

// Unmounts the partitions and powers the disk off. If a step fails, what was unmounted is mounted
// again and the disk stays on: its power is never cut under a mounted partition.
int32_t Unmount();

}  // namespace disk
