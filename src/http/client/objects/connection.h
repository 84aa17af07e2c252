// One server, the way to it, and the lease that lets one request at a time use that.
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

// Who holds a lease or waits for it, known by its address: the flag that says it was aborted.
using Lessee = std::atomic<bool>;

class Connection {
 public:
  // With a copy of `inherited`, in which "Host" names `server`. Throws std::bad_alloc.
  Connection(std::pmr::memory_resource* memory, const Server& server,
             const KroHttpSettings& inherited);

  // Puts the server's "Host" line first, in place of any other. Throws std::bad_alloc.
  void NameHostIn(HeaderList& headers) const;

  // kBusy when somebody else still has the lease at the deadline; kAborted.
  int32_t Lease(const Lessee& lessee, platform::Deadline deadline) EXCLUDES(lock_);
  // `watcher`, if there is one, reports under `id` when the idle socket has something to say.
  void Release(const std::shared_ptr<EpollHandle>& watcher) EXCLUDES(lock_);
  // Whether the lease is free now, or within the connect time-out. It is not taken.
  bool IsIdle() const EXCLUDES(lock_);
  bool AwaitIdle() EXCLUDES(lock_);

  // For whoever gets that report.
  void CloseIfIdleAndDead() EXCLUDES(lock_);
  // When `id` names it no more, so that a report would reach nobody.
  void EndReports() EXCLUDES(lock_);

  // From any thread, after the lessee's flag was set: ends its wait for the lease, or its use of
  // the transport. With `force` the transport is aborted whoever has it.
  void Abort(const Lessee& lessee, bool force) EXCLUDES(lock_);

  int32_t id = 0;  // stays 0 in one that a request has made for itself
  const bool tls;
  const std::pmr::string host;
  const uint16_t port;
  SharedSettings settings;

  // The rest is for the holder of the lease.
  Transport transport;
  // What the socket was opened with. It serves no request that would open it otherwise.
  Proxy socket_proxy;
  uint32_t socket_tls_options = 0;

 private:
  // Before the transport's. While there is no holder, whoever has this lock may use the transport.
  mutable base::Mutex lock_;
  platform::Condition changed_;
  const Lessee* holder_ GUARDED_BY(lock_) = nullptr;
  bool reports_ GUARDED_BY(lock_) = true;
};

}  // namespace http
