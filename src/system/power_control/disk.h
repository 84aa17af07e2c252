// Switches the disk on and off, with its partitions. Only PowerControl calls these functions, under
// its lock. Every step that fails is printed.
#pragma once

#include <cstdint>

namespace disk {

// Switches the disk on and mounts its partitions. If a step fails, the next ones are still tried.
// Returns 0 or the last failure.
//
// Does nothing if the disk is already on. A partition that couldn't be mounted is therefore tried
// again only after the disk has been switched off.
int32_t Mount();

// Unmounts the partitions and switches the disk off. If a partition can't be unmounted (a file on
// it may be open), the disk stays on, and the partitions that have been unmounted are mounted
// again. Returns 0 or the failure.
int32_t Unmount();

}  // namespace disk
