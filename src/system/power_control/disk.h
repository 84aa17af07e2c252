// Switches the disk on and off, with its partitions. Only PowerControl calls these functions, under
// its lock. Every step that fails is printed.
#pragma once

#include <cstdint>

namespace disk {

// Switches the disk on and mounts its partitions. A step that fails doesn't keep the next ones from
// being tried. Returns 0 or the last failure.
//
// Does nothing if the disk is on already. So if a partition couldn't be mounted, that is tried
// again only after the disk has been switched off.
int32_t Mount();

// Unmounts the partitions and switches the disk off. If a partition can't be unmounted (a file on
// it may be open), the disk stays on, and the partitions that have been unmounted are mounted
// again. Returns 0 or the failure.
int32_t Unmount();

}  // namespace disk
