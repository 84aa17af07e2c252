// Requests to boot the main processor, or to reboot or halt the coprocessor. Nothing is done to the
// host: each request becomes a line of the device's file "boot_requests". The line is "reboot",
// "halt", or the cause of a boot in decimal, followed by a space and the data in hexadecimal if
// there is any.
//
// Callers must make sure that no two of these functions run at the same time.
#pragma once

#include <cstdint>
#include <span>

namespace platform {

// Asks for a boot of the main processor, for the given cause and with some data for it. When the
// function returns 0, the request is on the disk.
int32_t BootMainProcessor(uint32_t cause, std::span<const uint8_t> data);

// Asks for a reboot of the coprocessor and ends the process with status 0. Returns only if the
// request can't be written.
int32_t RebootCoprocessor();
// Asks to switch the coprocessor off and ends the process with status 0. Returns only if the
// request can't be written.
int32_t HaltCoprocessor();

}  // namespace platform
