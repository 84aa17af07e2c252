// The checksum of IP, UDP and ICMP (RFC 1071).
#pragma once

#include <arpa/inet.h>

#include <cstddef>
#include <cstdint>
#include <span>

namespace base {

// Returns the checksum of `bytes` in network order. If the checksum has to cover other data too,
// `sum` is the sum of that data's 16-bit words. UDP, for example, adds the addresses.
inline uint16_t InternetChecksum(std::span<const uint8_t> bytes, uint32_t sum = 0) {
  for (size_t i = 0; i < bytes.size(); ++i) sum += i % 2 == 0 ? bytes[i] << 8 : bytes[i];
  while (sum > 0xffff) sum = (sum & 0xffff) + (sum >> 16);
  return htons(static_cast<uint16_t>(~sum));
}

}  // namespace base
