// Records the packets on one interface, as a stream in the pcap format. CloseSocket (socket.h) ends
// a recording. Nothing in this process makes a recording.
#pragma once

#include <cstdint>
#include <span>

#include "platform/errors.h"

namespace platform {

// Begins to record the packets of an interface, and returns the id of the recording. `buffer_size`
// is how many bytes of packets are kept until somebody reads them. If the interface doesn't exist,
// no packets ever come. Returns -kNotPermitted if the process has no right to see packets.
int32_t OpenCapture(const char* name, const char* interface_name, int32_t buffer_size);

// Reads packets into `buffer` and returns the number of bytes. The first read gives only the file
// header of 24 bytes. Every later one gives whole packets, each after its own header: as many as
// have arrived and fit. A packet that is larger than the whole buffer is cut off.
//
// If there is no packet, the call waits for one, or returns 0 if `wait` is false. `*lost` becomes
// true if packets were lost since the last read, and otherwise false. Returns -kInvalid if `buffer`
// has less than 24 bytes.
int32_t ReadCapture(int32_t capture, std::span<uint8_t> buffer, bool wait, bool* lost);

// Ends one read with -kAborted: the one that is under way, or else the next one.
int32_t AbortCapture(int32_t capture);

}  // namespace platform
