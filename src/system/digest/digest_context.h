// The state of a digest whose message comes in pieces. The caller owns it.
//
// It is a plain record without pointers: its bytes may be copied or stored, and whoever has them
// can go on with the message. One thread at a time may use a context.
#pragma once

#include <cstddef>
#include <cstdint>

template <size_t words>
struct KroDigestContext {
  uint32_t state[words];
  uint16_t buffered;      // bytes of an unfinished block in `block`: 0 to 63
  uint16_t result_taken;  // `digest` belongs to the message as it stands
  uint64_t length;        // of the message so far, in bytes
  uint8_t block[64];
  uint8_t digest[4 * words];
};
