// The addresses of a host, in the order in which they should be tried.
#pragma once

#include <array>
#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <string_view>

#include "net/libnet/address.h"
#include "platform/net/wait_limit.h"

namespace net {

// What an attempt has shown about the server at an address, from good to bad. If a server doesn't
// accept connections, that says little: it may only be restarting. Trying it again costs a few
// seconds at most, because the next address follows. A handshake that hangs costs up to 45 seconds,
// and even more at the last address.
enum class Rating {
  kPreferred,    // it should also get the next requests, because they belong together
  kUseful,       // nothing speaks against it
  kDoubtful,     // no connection was possible, it refused a user, or it failed for another host
  kUseless,      // it didn't give a sensible answer
  kNoHandshake,  // the TLS handshake failed
};

// The server of a host at one of the host's addresses. Several hosts can share an address, and what
// answers there may work only for some of them.
struct ServerId {
  KroNetInAddr address = 0;
  uint32_t host = 0;  // a digest of the host's name, or 0 for no particular host
  bool operator==(const ServerId&) const = default;
};

class HostAddresses {
 public:
  HostAddresses() = default;
  explicit HostAddresses(KroNetInAddr only) { Add(only); }

  // A host can have more addresses than there is room for. The others are left out.
  void Add(KroNetInAddr address) {
    if (count_ < all_.size()) all_[count_++] = address;
  }
  std::span<KroNetInAddr> all() { return std::span(all_).first(count_); }

  KroNetInAddr current() const { return all_[current_]; }
  ServerId current_server() const { return {current(), host_}; }
  bool current_is_last() const { return current_ + 1 >= count_; }
  // Called only if the current address has failed and isn't the last.
  void GoToNext() {
    ++current_;
    one_has_failed_ = true;
  }

  // While the returned object exists, the calling thread waits for the current address for at most
  // five seconds, because there is another one to try. At the last address, there is no such limit.
  [[nodiscard]] platform::WaitLimit LimitConnect() const { return Limit(std::chrono::seconds(5)); }
  // Sets such a limit for a TLS handshake. It is longer, because a busy server can need more time
  // for that. If an address of this host has failed recently, the limit is even longer: perhaps all
  // its servers are that busy.
  [[nodiscard]] platform::WaitLimit LimitHandshake() const {
    return Limit(std::chrono::seconds(one_has_failed_ ? 45 : 15));
  }
  void set_one_has_failed(bool one_has_failed) { one_has_failed_ = one_has_failed; }

  // Says whose addresses these are. Only a digest of the name is kept.
  void set_host(std::string_view name) {
    host_ = static_cast<uint32_t>(std::hash<std::string_view>()(name));
  }

 private:
  platform::WaitLimit Limit(std::chrono::seconds time) const {
    using platform::WaitLimit;
    return WaitLimit(current_is_last() ? WaitLimit::kNone : WaitLimit::Clock::now() + time);
  }

  std::array<KroNetInAddr, 6> all_ = {};
  size_t count_ = 0;
  size_t current_ = 0;
  bool one_has_failed_ = false;
  uint32_t host_ = 0;
};

}  // namespace net
