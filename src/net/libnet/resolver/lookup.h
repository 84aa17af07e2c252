// Asks the name servers one question. If none of them answers, it gives up, at the latest when the
// time allowed by `Patience` is over. No call waits: the owner waits until the exchange's socket is
// ready or time_left() has passed, and then calls Advance.
//
// The servers are tried in turn, each for a limited time, round after round (patience.h). A reply
// that can't be used doesn't end a server's turn, because anybody may have sent it. After a
// truncated reply, the lookup continues over TCP. If the connection fails or brings an incomplete
// reply too, it returns to UDP permanently.
#pragma once

#include <cstdint>
#include <span>
#include <variant>

#include "net/libnet/guard.h"
#include "net/libnet/resolver/dns_message.h"
#include "net/libnet/resolver/dns_servers.h"
#include "net/libnet/resolver/exchange.h"
#include "net/libnet/resolver/patience.h"

namespace net::dns {

// Where the answer is written: a host's first address, all its addresses with the best one first,
// or the text of a host name.
using Destination = std::variant<KroNetInAddr*, HostAddresses*, std::span<char>>;

inline bool IsForHostName(Destination destination) {
  return std::holds_alternative<std::span<char>>(destination);
}

// Writes an answer to its destination. Returns kResolverNoRoom if the host name doesn't fit, and
// otherwise 0.
int32_t Deliver(const Reply& answer, Destination destination) REQUIRES(library_lock);

// Lets the next lookup begin with the first name server, even if the second one has answered last.
void BeginWithFirstServer() REQUIRES(library_lock);

class Lookup {
 public:
  // `socket_name` must outlive the lookup.
  Lookup(const Name& name, Destination destination, Patience patience, const char* socket_name);

  // Takes the answer from the cache, or sends the first query. Called once.
  void Begin() REQUIRES(library_lock);
  // Reads one message if one has arrived, or continues with the next server if the time is up. It
  // may be called at any moment, and changes nothing if neither is the case.
  void Advance() REQUIRES(library_lock);

  bool ended() const { return ended_; }
  // 0 or a code of net/libnet/net_error.h. Valid only once the lookup has ended.
  int32_t result() const { return result_; }

  const Exchange& exchange() const { return exchange_; }
  // How many microseconds the server has left to answer; 0 when the lookup has ended.
  int32_t time_left() const;

 private:
  enum class Outcome {
    kWaiting,
    kNextServer,
    kTryTcp,     // the same server is asked again, over TCP
    kTcpFailed,  // the same server is asked again, over UDP
    kSettled,    // the server has answered, so the lookup ends
    kGivenUp,    // a server has denied the name, or nobody has answered, so the lookup ends
  };

  void Follow(Outcome outcome) REQUIRES(library_lock);
  Outcome Attempt() REQUIRES(library_lock);
  Outcome Listen() REQUIRES(library_lock);
  Outcome Judge(const Reply& reply) REQUIRES(library_lock);
  Outcome Fail(int32_t error);

  KroNetInAddr server() const { return servers_.servers[server_index_]; }
  bool over_tcp() const { return transport_ == Transport::kTcp; }

  Question question_;
  const Destination destination_;
  const Patience patience_;
  KroNetDnsInfo servers_ = {};
  int32_t server_count_ = 0;

  int32_t server_index_ = 0;
  int64_t round_ = 0;
  int64_t deadline_ = 0;
  Transport transport_ = Transport::kUdp;
  int64_t tcp_credit_ = 0;   // the time-outs of all attempts since the lookup switched to TCP
  bool has_failed_ = false;  // whether the socket has failed since the last time-out

  bool ended_ = false;
  int32_t result_ = 0;  // until the lookup ends, the result of the last attempt
  Exchange exchange_;
};

}  // namespace net::dns
