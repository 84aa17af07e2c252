// The object behind a resolver's id. It runs one lookup at a time, on the caller's thread or inside
// the waits of an epoll set, and other threads can abort it. Results: net/libnet/net_error.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "net/libnet/guard.h"
#include "net/libnet/resolver/lookup.h"
#include "net/libnet/socket.h"

namespace net::dns {

// What a lookup is started with.
struct Request {
  Name name;
  Destination destination;
  Patience patience;
  bool blocking;
  std::optional<Reply> known_answer;  // set if no name server has to be asked
};

class ResolverContext {
 public:
  static constexpr size_t kLongestName = 31;

  // `id` comes from platform::OpenResolverId.
  ResolverContext(Socket id, std::string_view name);

  // Starts a lookup. A blocking one returns when the lookup has ended, and releases the lock while
  // it waits.
  int32_t Start(const Request& request) REQUIRES(library_lock);
  // Continues an asynchronous lookup, after an event of the id. Returns true while the lookup isn't
  // finished.
  bool Advance() REQUIRES(library_lock);
  // Ends the running lookup. `flags` can make it end the next one too (KroNetResolverAbortFlag).
  int32_t Abort(int32_t flags) REQUIRES(library_lock);

  // True while a lookup runs. The context must then not be destroyed: another thread may be using
  // it without holding the lock.
  bool busy() const { return lookup_.has_value(); }
  int32_t last_result() const { return last_result_; }

 private:
  int32_t Await() REQUIRES(library_lock);
  int32_t Watch();
  int32_t Finish(int32_t result);

  const Socket id_;
  char name_[kLongestName + 1];
  bool ever_started_ = false;
  int32_t last_result_ = 0;
  int32_t kept_aborts_ = 0;  // the flags of aborts that wait for a start

  std::optional<Lookup> lookup_;
  bool watching_ = false;  // the lookup is asynchronous: events of the id continue it
  // The epoll set in which blocking lookups wait. The first one creates it. A wait for the socket
  // alone would miss an abort that comes just before it; an epoll set remembers the abort.
  Socket waiting_set_;
  bool aborted_ = false;
};

}  // namespace net::dns
