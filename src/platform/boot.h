// Requests to the other side of the console. They are recorded in the device's file
// "boot_requests" and never done to the host. Callers make one request at a time.
//
// Each request is a line: "reboot", "halt", or the wake cause of a boot in decimal, followed by a
// blank and the data in hex if there are any.
#pragma once

#include <cstdint>
#include <span>

namespace platform {

// Boots the main processor with a wake cause and a data block. Returns to the caller; the record is
// on the disk by then.
int32_t BootMainProcessor(uint32_t cause, std::span<const uint8_t> data);

// Reboots the coprocessor, or halts it and switches it off. The request is recorded, then the
// process ends with status 0. Returns only a failure to record it.
int32_t RebootCoprocessor();
int32_t HaltCoprocessor();

}  // namespace platform
