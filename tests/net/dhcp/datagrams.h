// DHCP datagrams as tests write and compare them: in hexadecimal, without the code under test.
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

// Of four bytes.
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

// The header, the cookie and `options` as they are, without end or padding.
Bytes Datagram(const Fields& fields, std::string_view options);

// From the cookie to the end option, with a space between two options.
std::string OptionsOf(const Bytes& datagram);

// Every truncation of `datagram`, then `count` copies with a few random bytes changed or added.
std::vector<Bytes> Damaged(const Bytes& datagram, int count, std::mt19937& random);
