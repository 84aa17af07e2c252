#include "net/dhcp/datagrams.h"

#include <arpa/inet.h>

#include <algorithm>
#include <cstring>

std::string Dotted(const void* address) {
  char text[INET_ADDRSTRLEN];
  return inet_ntop(AF_INET, address, text, sizeof text);
}

Bytes Datagram(const Fields& fields, std::string_view options) {
  Bytes bytes = {fields.operation, 1, 6};
  bytes.resize(236);
  const uint32_t xid = htonl(fields.xid);
  memcpy(&bytes[4], &xid, sizeof xid);
  bytes[10] = fields.broadcast ? 0x80 : 0;
  inet_pton(AF_INET, fields.client.c_str(), &bytes[12]);
  inet_pton(AF_INET, fields.yours.c_str(), &bytes[16]);
  inet_pton(AF_INET, fields.server.c_str(), &bytes[20]);
  inet_pton(AF_INET, fields.relay.c_str(), &bytes[24]);
  std::ranges::copy(FromHex(fields.hardware), &bytes[28]);
  std::ranges::copy(FromHex("63825363" + std::string(options)), std::back_inserter(bytes));
  return bytes;
}

std::string OptionsOf(const Bytes& datagram) {
  if (datagram.size() < 240) return "none";
  const std::span<const uint8_t> bytes(datagram);
  std::string text = base::ToHex(bytes.subspan(236, 4));
  size_t at = 240;
  while (datagram.at(at) != 0xff) {
    const size_t size = 2 + datagram.at(at + 1);
    text += ' ';
    text += base::ToHex(bytes.subspan(at, size));
    at += size;
  }
  const bool clean = std::ranges::all_of(bytes.subspan(at + 1), [](uint8_t b) { return b == 0; });
  return text + (clean ? " ff" : " ff and more");
}

std::vector<Bytes> Damaged(const Bytes& datagram, int count, std::mt19937& random) {
  std::vector<Bytes> all;
  for (auto end = datagram.begin(); end != datagram.end(); ++end) {
    all.emplace_back(datagram.begin(), end);
  }
  for (int i = 0; i < count; ++i) {
    Bytes& bytes = all.emplace_back(datagram);
    if (random() % 8 == 0) {
      std::generate_n(std::back_inserter(bytes), random() % 2400, std::ref(random));
    }
    for (auto changes = 1 + random() % 4; changes > 0; --changes) {
      // Most of the header is never looked at.
      const size_t at =
          random() % 4 == 0 ? random() % 34 : 236 + random() % (datagram.size() - 236);
      bytes[at] = static_cast<uint8_t>(random() % 2 == 0 ? random() : random() % 9);
    }
  }
  return all;
}
