// One question's way round the name servers, from the cache or the first query to the answer. No
// call waits: its owner does, for the exchange's socket and the time that is left, and then calls
// Advance.
//
// Each server in turn has an attempt, round after round. A reply that can't be used doesn't end an
// attempt, since anybody may have sent it. A truncated one turns the lookup to TCP, and a failure
// of TCP turns it back for good.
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

// The caller's place for the answer: an address, or a host name.
using Destination = std::variant<KroNetInAddr*, std::span<char>>;

// 0, or kResolverNoRoom for a name that doesn't fit.
int32_t Deliver(const Reply& answer, Destination destination);

class Lookup {
 public:
  // `socket_name` outlives it.
  Lookup(const Name& name, Destination destination, Patience patience, const char* socket_name);

  void Begin() REQUIRES(library_lock);
  // Takes one message if there is one, and goes on to the next attempt if the time is over.
  // Harmless at any moment.
  void Advance() REQUIRES(library_lock);

  bool ended() const { return ended_; }
  // Once it has ended: net/libnet/net_error.h.
  int32_t result() const { return result_; }

  const Exchange& exchange() const { return exchange_; }
  // In microseconds; 0 when it has ended.
  int32_t time_left() const;

 private:
  enum class Outcome {
    kWaiting,
    kNextServer,
    kTryTcp,     // the same attempt again, with another transport
    kTcpFailed,  // likewise
    kSettled,    // by what the server said
    kGivenUp,
  };

  void Follow(Outcome outcome) REQUIRES(library_lock);
  Outcome Attempt() REQUIRES(library_lock);
  Outcome Listen() REQUIRES(library_lock);
  Outcome Judge(const Reply& reply);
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
  int64_t tcp_credit_ = 0;  // the time of all attempts since the turn to TCP
  bool was_refused_ = false;

  bool ended_ = false;
  int32_t result_ = 0;  // until the end: what the last attempt came to
  Exchange exchange_;
};

}  // namespace net::dns
