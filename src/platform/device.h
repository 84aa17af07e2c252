// The device folder: everything that the process knows about its hardware and its deployment.
//
//   device.conf       one "name = value" per line; "#" begins a comment line
//   root/             what the process sees as "/"; the disk's partitions are the folders
//                     root/dev/da0x13.crypt and root/dev/da0x14.crypt
//   boot_requests     one line for each request: cause, then the data in hex
//   access_points     the Wi-Fi networks in range, one per line
//   clock             a pipe that moves the clocks (clock_pipe.h); it may be missing
#pragma once

#include <string>
#include <string_view>

namespace platform {

// Returns the folder that the environment variable RYX_DEVICE names. If there is no such variable,
// or the folder lacks its device.conf or a partition, the process says so on standard error and
// ends with status 1. `main` calls this first, so that this happens before any service runs. Any
// thread may call it.
const std::string& DeviceFolder();

// Returns a setting of device.conf, or `fallback` if the file has no such line. The file is read
// only once, so a running process doesn't notice changes.
std::string_view DeviceSetting(std::string_view name, std::string_view fallback = {});

}  // namespace platform
