// A connection: one server, the socket to it, and the lease that lets one request at a time use
// that socket.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <memory_resource>
#include <string>
#include <string_view>

#include "base/mutex.h"
#include "http/client/objects/settings.h"
#include "http/transport/transport.h"
#include "platform/wait.h"

namespace http {

struct Server {
  bool tls = false;
  std::string_view host;
  uint16_t port = 0;
};

// A request as its connection knows it: the flag that is set when the request is aborted. The
// flag's address identifies the request.
using Lessee = std::atomic<bool>;

class Connection {
 public:
  // Begins with a copy of the settings `inherited`, and with a "Host" line for `server`. Throws
  // std::bad_alloc.
  Connection(std::pmr::memory_resource* memory, const Server& server,
             const KroHttpSettings& inherited);

  // Puts a "Host" line with this server's name into `headers`, in place of any other. Throws
  // std::bad_alloc.
  void NameHostIn(HeaderList& headers) const;

  // Takes the lease for a request, and waits for it until the deadline. Returns 0, kBusy if another
  // request still has the lease at that time, or kAborted if the request is aborted.
  int32_t Lease(const Lessee& lessee, platform::Deadline deadline) EXCLUDES(lock_);

  // Gives the lease back. If `watcher` isn't null, its waits report the connection's `id` when the
  // server closes the idle socket. CloseIfIdleAndDead must then be called.
  void Release(const std::shared_ptr<EpollHandle>& watcher) EXCLUDES(lock_);

  // Returns whether no request has the lease now.
  bool IsIdle() const EXCLUDES(lock_);

  // Waits until no request has the lease, at most for the connect time-out. Returns false if a
  // request still has it after that time.
  bool AwaitIdle() EXCLUDES(lock_);

  // Closes the socket if the server has closed it and no request has the lease.
  void CloseIfIdleAndDead() EXCLUDES(lock_);

  // Ends the reports to the watcher that was passed to Release. Called when the connection's id is
  // deleted, since the connection can't be found by its id any more.
  void EndReports() EXCLUDES(lock_);

  // Ends a request's wait for the lease, or what it is doing with the socket. Any thread may call
  // it, after it has set the request's flag. If `force` is set, the socket is aborted even if
  // another request or none has the lease.
  void Abort(const Lessee& lessee, bool force) EXCLUDES(lock_);

  int32_t id = 0;  // stays 0 in a connection that a request has made to follow a redirect
  const bool tls;
  const std::pmr::string host;
  const uint16_t port;
  SharedSettings settings;

  // The socket. Used by the request that has the lease. While no request has it, used by the thread
  // that holds `lock_`.
  Transport transport;
  // The proxy that the socket goes through. The socket isn't used for a request that needs another
  // proxy. Used only by the request that has the lease.
  Proxy socket_proxy;
  // The checks that the server's certificate had to pass when the socket was opened: bits of
  // KroSslOption. The socket isn't used for a request that wants more checks. Used only by the
  // request that has the lease.
  uint32_t socket_tls_options = 0;

 private:
  // Taken before the transport's own lock.
  mutable base::Mutex lock_;
  platform::Condition changed_;
  const Lessee* holder_ GUARDED_BY(lock_) = nullptr;  // the request that has the lease
  bool reports_ GUARDED_BY(lock_) = true;             // EndReports has not been called
};

}  // namespace http
