// Whether this process may change its network. Only the files of this folder use it.
#pragma once

namespace platform {

// True if the setting "own_network" of device.conf names the network namespace that the process is
// in, as `readlink /proc/self/ns/net` prints it. A name and not a yes: a device that was once
// started in a namespace must not change the host's network when it is started there.
bool OwnsNetwork();

}  // namespace platform
