// Requests to boot the main processor, or to reboot or halt this one. Nothing is done to the host:
// each request becomes a line of the device's file "boot_requests". The line is "reboot", "halt",
// or the cause of a boot in decimal, followed by a blank and the data in hex if there are any.
//
// The callers see to it that these functions don't run at the same time.
#pragma once

#include <cstdint>
#include <span>

namespace platform {

// Asks for a boot of the main processor, and tells it the cause and some data. When the function
// returns 0, the request is on the disk.
int32_t BootMainProcessor(uint32_t cause, std::span<const uint8_t> data);

// Asks for a reboot of the coprocessor and ends the process with status 0. Returns only if the
// request can't be written.
int32_t RebootCoprocessor();
// Asks to switch the coprocessor off and ends the process with status 0. Returns only if the
// request can't be written.
int32_t HaltCoprocessor();

}  // namespace platform
