// Writes DNS queries and reads replies (RFC 1035). A reply may hold any bytes at all.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "net/libnet/address.h"
#include "net/libnet/resolver/dns_name.h"
#include "net/libnet/resolver/host_addresses.h"

namespace net::dns {

// The size of the largest reply that a resolver has room for.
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
  kUdpOnly,  // after TCP has failed: a truncated reply is accepted as it is
};

class Query {
 public:
  // Writes the query for a question. Over TCP it also says how large the reply may be (RFC 6891).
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
    kDenial,         // there is no such name
    kServerFailure,  // this server can't or won't answer, but another one may
    kTruncated,      // the reply was too long for UDP, but is available over TCP
    kCutShort,       // the reply ends inside a record, but doesn't say that it is truncated
    kUnusable,       // for another question, damaged, or without the record that was asked for
  };

  Kind kind;
  int32_t error = 0;             // a code of net_error.h; 0 only for kAnswer
  HostAddresses addresses = {};  // the answer to a question of type kAddress
  Name host = {};                // the answer to a question of type kHostName
};

// Reads a reply that has come over `transport`, and decides whether it answers the question.
Reply ReadReply(std::span<const uint8_t> message, const Question& question, Transport transport);

// Returns for how many seconds a reply is valid: the shortest time to live of all its records.
// Returns 0 if one of the records can't be read. An options record has flags in place of a time to
// live. They are normally 0, and then so is the result.
uint32_t Lifetime(std::span<const uint8_t> message);

// Changes a reply that has been read before so that it answers another query: it gets the id of
// that query, and is no longer marked as truncated.
void Readdress(std::span<uint8_t> message, uint16_t id);

}  // namespace net::dns
