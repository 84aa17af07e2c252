// Whether this process may change its network. Only the files of this folder use it.
#pragma once

namespace platform {

// Returns whether the setting "own_network" of device.conf names the network namespace that the
// process is in, as `readlink /proc/self/ns/net` prints it. The setting is a name and not a "yes",
// because the device folder may later be used outside that namespace, where the process must not
// change the host's network.
bool OwnsNetwork();

}  // namespace platform
