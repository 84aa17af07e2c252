// Writes and reads DHCP datagrams for tests, in hexadecimal and without the code under test.
#pragma once

#include <cstdint>
#include <random>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/hex.h"
#include "support/bytes.h"

using Bytes = std::vector<uint8_t>;

// Returns the address that is in these four bytes, such as "10.7.0.50".
std::string Dotted(const void* address);

struct Fields {
  uint8_t operation = 1;
  uint32_t xid = 0x12345678;
  bool broadcast = false;
  std::string client = "0.0.0.0";
  std::string yours = "0.0.0.0";
  std::string server = "0.0.0.0";
  std::string relay = "0.0.0.0";
  std::string hardware = "020000000001";
};

// Returns a datagram with the header, the cookie and exactly these options: no end option and no
// padding.
Bytes Datagram(const Fields& fields, std::string_view options);

// Returns the datagram's options, up to the end option, with a space between two of them.
std::string OptionsOf(const Bytes& datagram);

// Returns `datagram` cut off at every length, then `count` copies with a few random bytes changed
// or added.
std::vector<Bytes> Damaged(const Bytes& datagram, int count, std::mt19937& random);
