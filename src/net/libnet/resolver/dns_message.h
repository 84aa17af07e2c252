// Writes DNS queries and reads replies (RFC 1035). A reply may hold any bytes at all.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "net/libnet/address.h"
#include "net/libnet/resolver/dns_name.h"

namespace net::dns {

// What a resolver has room for.
constexpr size_t kLargestMessage = 768;

enum class RecordType : uint16_t { kAddress = 1, kAlias = 5, kHostName = 12, kOptions = 41 };

struct Question {
  Name name;
  RecordType type;  // kAddress or kHostName
  uint16_t id;
};

enum class Transport {
  kUdp,
  kTcp,      // after a truncated reply
  kUdpOnly,  // after TCP has failed: a truncated reply is taken as it is
};

class Query {
 public:
  // Over TCP it also tells how large a reply may be (RFC 6891).
  Query(const Question& question, Transport transport);

  std::span<const uint8_t> bytes() const { return {bytes_.data(), size_}; }

 private:
  void Put8(size_t number);
  void Put16(size_t number);

  std::array<uint8_t, Name::kLongest + 32> bytes_;
  size_t size_ = 0;
};

struct Reply {
  enum Kind {
    kAnswer,
    kDenial,         // the server's last word: no such name, or it won't say
    kServerFailure,  // another server may know
    kTruncated,      // the whole of it comes over TCP
    kCutShort,       // it ends inside a record without saying so
    kUnusable,       // not for this question, damaged, or without the record that was asked for
  };

  Kind kind;
  int32_t error = 0;         // net_error.h; 0 only for an answer
  KroNetInAddr address = 0;  // the answer is one of these two, by the question's type
  Name host = {};
};

Reply ReadReply(std::span<const uint8_t> message, const Question& question, Transport transport);

// The shortest time to live of all its records, in seconds; 0 if one of them can't be read. The
// options record has flags in that place, which are 0.
uint32_t Lifetime(std::span<const uint8_t> message);

// Gives a reply that has been read before the id of another query, and clears its mark "truncated".
void Readdress(std::span<uint8_t> message, uint16_t id);

}  // namespace net::dns
