#include "net/libnet/resolver/lookup.h"

#include <algorithm>
#include <array>
#include <utility>

#include "base/text.h"
#include "net/libnet/clock.h"
#include "net/libnet/resolver/dns_cache.h"
#include "platform/random.h"

namespace net::dns {
namespace {

constexpr int32_t kTcpTimeout = 6'000'000;

// The number of the server that the next lookup asks first: the one that has answered the last
// lookup, or 0 if nobody has answered. It is also 0 after a denied name or a useless address,
// because the second server may be the wrong one to ask.
int32_t first_server GUARDED_BY(library_lock) = 0;
uint16_t last_query_id GUARDED_BY(library_lock) = 0;

// Nobody must be able to guess the id, or others could answer in the server's place.
uint16_t DrawQueryId() REQUIRES(library_lock) {
  uint16_t id;
  do {
    id = static_cast<uint16_t>(platform::RandomNumber());
  } while (id == 0 || id == last_query_id);
  return last_query_id = id;
}

RecordType TypeFor(Destination destination) {
  return IsForHostName(destination) ? RecordType::kHostName : RecordType::kAddress;
}

}  // namespace

int32_t Deliver(const Reply& answer, Destination destination) {
  if (KroNetInAddr* const* address = std::get_if<KroNetInAddr*>(&destination)) {
    **address = answer.addresses.current();
    return 0;
  }
  if (HostAddresses* const* addresses = std::get_if<HostAddresses*>(&destination)) {
    **addresses = answer.addresses;
    SharedCache().Sort(**addresses, MonotonicTime());
    return 0;
  }
  const auto buffer = std::get<std::span<char>>(destination);
  const std::string_view host = answer.host.text();
  if (host.size() >= buffer.size()) return kResolverNoRoom;
  base::CopyTerminated(buffer.first(host.size() + 1), host);
  return 0;
}

void BeginWithFirstServer() { first_server = 0; }

Lookup::Lookup(const Name& name, Destination destination, Patience patience,
               const char* socket_name)
    : question_{name, TypeFor(destination), 0},
      destination_(destination),
      patience_(patience),
      exchange_(socket_name) {}

void Lookup::Begin() {
  server_count_ = kroNetGetDnsInfo(&servers_, 0);
  if (server_count_ <= 0) {
    result_ = kResolverNoServer;
    return Follow(Outcome::kGivenUp);
  }
  question_.id = DrawQueryId();
  server_index_ = first_server < server_count_ ? first_server : 0;
  Follow(Attempt());
}

void Lookup::Advance() {
  if (ended_) return;
  const Outcome outcome = Listen();
  if (outcome != Outcome::kWaiting || time_left() > 0) return Follow(outcome);
  result_ = kResolverTimedOut;
  has_failed_ = false;
  Follow(exchange_.connecting() ? Outcome::kTcpFailed : Outcome::kNextServer);
}

int32_t Lookup::time_left() const {
  return ended_ ? 0 : static_cast<int32_t>(std::max<int64_t>(deadline_ - MonotonicTime(), 0));
}

// Makes attempts until one has to be waited for, or the lookup ends.
void Lookup::Follow(Outcome outcome) {
  for (;; outcome = Attempt()) {
    switch (outcome) {
      case Outcome::kWaiting:
        return;
      case Outcome::kNextServer:
        server_index_ = (server_index_ + 1) % server_count_;
        if (server_index_ == 0) ++round_;
        break;
      case Outcome::kTryTcp:
        transport_ = Transport::kTcp;
        break;
      case Outcome::kTcpFailed:
        transport_ = Transport::kUdpOnly;
        break;
      case Outcome::kSettled:
      case Outcome::kGivenUp:
        first_server = outcome == Outcome::kSettled ? server_index_ : 0;
        ended_ = true;
        return;
    }
  }
}

Lookup::Outcome Lookup::Attempt() {
  if (round_ > patience_.last_round) return Outcome::kGivenUp;
  int32_t timeout = patience_.Timeout(round_, server_count_);
  if (over_tcp()) {
    // A TCP connection gets more time than an attempt has. To make up for it, attempts are left out
    // until their time-outs add up to that time.
    tcp_credit_ += timeout;
    if (tcp_credit_ < kTcpTimeout) return Outcome::kNextServer;
    timeout = kTcpTimeout;
  }
  const int64_t now = MonotonicTime();
  deadline_ = now + timeout;

  std::array<uint8_t, kLargestMessage> buffer;
  const std::span<const uint8_t> cached = SharedCache().Fetch(server(), question_, now, buffer);
  if (!cached.empty()) return Judge(ReadReply(cached, question_, transport_));

  const int32_t result = exchange_.Send(server(), transport_, Query(question_, transport_));
  return result < 0 ? Fail(result) : Outcome::kWaiting;
}

Lookup::Outcome Lookup::Listen() {
  std::span<const uint8_t> message;
  const int32_t result = exchange_.Receive(&message);
  if (result < 0) return result == kWouldBlock ? Outcome::kWaiting : Fail(result);
  const Reply reply = ReadReply(message, question_, transport_);
  if (reply.kind == Reply::kAnswer) {
    SharedCache().Store(server(), question_, MonotonicTime(), message);
  }
  return Judge(reply);
}

Lookup::Outcome Lookup::Judge(const Reply& reply) {
  result_ = reply.error;
  switch (reply.kind) {
    case Reply::kAnswer:
      result_ = Deliver(reply, destination_);
      return Outcome::kSettled;
    case Reply::kDenial:
      return Outcome::kGivenUp;
    case Reply::kServerFailure:
      return Outcome::kNextServer;
    case Reply::kTruncated:
      return over_tcp() ? Outcome::kTcpFailed : Outcome::kTryTcp;
    case Reply::kCutShort:
      return over_tcp() ? Outcome::kTcpFailed : Outcome::kWaiting;
    case Reply::kUnusable:
      break;
  }
  return Outcome::kWaiting;
}

// Decides what to do after a failure of the socket, such as a firewall's rejection.
Lookup::Outcome Lookup::Fail(int32_t error) {
  result_ = error;
  if (over_tcp()) return Outcome::kTcpFailed;
  return std::exchange(has_failed_, true) ? Outcome::kGivenUp : Outcome::kNextServer;
}

}  // namespace net::dns
