// The state of a digest whose message comes in pieces. The caller provides the memory for it.
//
// It contains no pointers, so it may be copied, or stored in a file: the transfer engine does that,
// and continues with the message when the process runs again. Only one thread at a time may use a
// context.
#pragma once

#include <cstddef>
#include <cstdint>

template <size_t words>
struct KroDigestContext {
  uint32_t state[words];      // the result of all complete blocks so far
  uint16_t buffered;          // how many bytes of an unfinished block are in `block`: 0 to 63
  uint16_t result_taken;      // 1 if `digest` is that of the message so far
  uint64_t length;            // how many bytes the message has so far
  uint8_t block[64];          // the beginning of the next block
  uint8_t digest[4 * words];  // the last digest that was computed
};
