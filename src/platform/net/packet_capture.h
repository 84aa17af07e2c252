// Copies of the packets on one interface, as a stream in the pcap format. CloseSocket ends a
// capture.
#pragma once

#include <cstdint>
#include <span>

#include "platform/errors.h"

namespace platform {

// `buffer_size` bytes of packets are kept between reads. An interface that doesn't exist gives a
// capture without packets. -kNotPermitted without the right to see the packets.
int32_t OpenCapture(const char* name, const char* interface_name, int32_t buffer_size);

// The first read gives the 24-byte file header alone, every later one whole packets, each behind
// its header: as many as there are and fit. A packet that would need more than the whole buffer is
// cut. Waits for a packet if `wait`, else 0 means that there is none. `lost` becomes true if
// packets were lost since the read before. -kInvalid for a buffer of less than 24 bytes.
int32_t ReadCapture(int32_t capture, std::span<uint8_t> buffer, bool wait, bool* lost);

// Ends one read with -kAborted: the current one, or else the next.
int32_t AbortCapture(int32_t capture);

}  // namespace platform
