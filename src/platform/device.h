// The device folder: all that the process knows of its hardware and its deployment.
//
//   device.conf       one "name = value" a line; "#" begins a comment line
//   root/             what the process sees as "/"; the disk's partitions are the folders
//                     root/dev/da0x13.crypt and root/dev/da0x14.crypt
//   boot_requests     one line for each request: cause, then the data in hex
//   access_points     the Wi-Fi networks in range, one a line
//   clock             if there is one, a pipe by which the clocks are moved (clock_pipe.h)
#pragma once

#include <string>
#include <string_view>

namespace platform {

// The folder that the environment variable RYX_DEVICE names. Without it, or when it is no device
// folder, the process says so on standard error and ends with status 1. `main` asks first, so a
// wrong start ends before any service runs. Safe from any thread.
const std::string& DeviceFolder();

// A setting of device.conf, or `fallback` when it has no such line. The file is read once.
std::string_view DeviceSetting(std::string_view name, std::string_view fallback = {});

}  // namespace platform
