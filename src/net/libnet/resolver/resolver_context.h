// What stands behind a resolver's id: runs one lookup at a time, on the caller's thread or inside
// the waits of an epoll set, and lets other threads abort it. Results: net/libnet/net_error.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "net/libnet/guard.h"
#include "net/libnet/resolver/lookup.h"
#include "net/libnet/socket.h"

namespace net::dns {

struct Request {
  Name name;
  Destination destination;
  Patience patience;
  bool blocking;
  std::optional<Reply> known_answer;  // for what no server is asked
};

class ResolverContext {
 public:
  static constexpr size_t kLongestName = 31;

  // `id` is from platform::OpenResolverId.
  ResolverContext(Socket id, std::string_view name);

  // A blocking one gives the lock back while it waits.
  int32_t Start(const Request& request) REQUIRES(library_lock);
  // For an event of the id. True while the lookup goes on.
  bool Advance() REQUIRES(library_lock);
  // `flags` are KroNetResolverAbortFlags.
  int32_t Abort(int32_t flags) REQUIRES(library_lock);

  // A busy context may be in use by a thread that doesn't hold the lock.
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
  bool watching_ = false;  // the lookup is one that the id's events move on
  // Where blocking lookups wait, from the first one on. Unlike a socket, an epoll set remembers an
  // abort that comes just before the wait.
  Socket waiting_set_;
  bool aborted_ = false;
};

}  // namespace net::dns
