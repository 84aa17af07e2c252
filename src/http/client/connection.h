// One server, the way to it, and the lease that lets one request at a time use that.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <memory_resource>
#include <string>
#include <string_view>

#include "base/mutex.h"
#include "http/client/settings.h"
#include "http/transport/transport.h"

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

  // kBusy when somebody else still has the lease after `patience`; kAborted. The holder may ask
  // again.
  int32_t Lease(const Lessee& lessee, std::chrono::microseconds patience) EXCLUDES(lock_);
  bool IsLeasedBy(const Lessee& lessee) const EXCLUDES(lock_);
  void Release() EXCLUDES(lock_);
  // Whether the lease has become free within `patience`. It is not taken.
  bool AwaitIdle(std::chrono::microseconds patience) EXCLUDES(lock_);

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
  mutable base::Mutex lock_;  // before the transport's
  std::condition_variable_any changed_;
  const Lessee* holder_ GUARDED_BY(lock_) = nullptr;
};

}  // namespace http
