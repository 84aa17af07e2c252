/*
 * Lets requests take turns on one server's socket. A request calls Lease, uses the transport
 * without holding the lock, then calls Release, which wakes the waiting requests. The lock guards
 * the holder, and also the transport while nobody holds the lease. Between leases, the socket may
 * be watched so that a close by the server gets noticed.
 */
#include "http/client/objects/connection.h"

#include "http/header/request_header.h"
#include "http/http_error.h"
#include "net/libnet/epoll.h"

namespace http {

Connection::Connection(std::pmr::memory_resource* memory, const Server& server,
                       const KroHttpSettings& inherited)
    : tls(server.tls),
      host(server.host.substr(0, kLongestHost), memory),
      port(server.port),
      settings(memory),
      transport(memory, inherited.receive_block_size),
      socket_proxy(memory) {
  settings.With([&](KroHttpSettings& own) {
    own.CopyFrom(inherited);
    // Must follow the copy, whose inherited headers may name another host.
    NameHostIn(own.headers);
  });
}

void Connection::NameHostIn(HeaderList& headers) const {
  std::pmr::string value(host.get_allocator());
  ThrowIfNoMemory(_kroHttpCreateHostHeader(tls, host, port, value));
  ThrowIfNoMemory(headers.Add("Host", value, KRO_HTTP_HEADER_OVERWRITE));
}

int32_t Connection::Lease(const Lessee& lessee, platform::Deadline deadline) {
  base::Lock hold(lock_);
  const bool in_time = changed_.WaitUntil(
      lock_, deadline, [&]() REQUIRES(lock_) { return holder_ == nullptr || lessee; });
  if (!in_time) return kBusy;
  // The wait also ends when the flag is set, so an aborted request never becomes the holder, even
  // if the lease is free.
  if (lessee) return kAborted;
  holder_ = &lessee;
  // Forgets an abort that was meant for the last holder. One that is meant for the new holder can't
  // have come yet, because Abort takes the lock too.
  transport.ForgetAbort();
  transport.Unwatch();
  return 0;
}

void Connection::Release(const std::shared_ptr<EpollHandle>& watcher) {
  base::Lock hold(lock_);
  transport.Unwatch();
  // Without an id, a report couldn't name this connection.
  if (watcher != nullptr && reports_ && id != 0) transport.Watch(watcher, id, KRO_NET_EPOLLIN);
  holder_ = nullptr;
  changed_.NotifyAll();
}

bool Connection::IsIdle() const {
  base::Lock hold(lock_);
  return holder_ == nullptr;
}

bool Connection::AwaitIdle() {
  const std::chrono::microseconds patience(
      settings.With([](const KroHttpSettings& own) { return own.transport.connect_timeout; }));
  base::Lock hold(lock_);
  return changed_.WaitUntil(lock_, platform::After(patience),
                            [&]() REQUIRES(lock_) { return holder_ == nullptr; });
}

void Connection::CloseIfIdleAndDead() {
  base::Lock hold(lock_);
  if (holder_ == nullptr && !transport.IsAlive()) transport.Close();
}

void Connection::EndReports() {
  base::Lock hold(lock_);
  reports_ = false;
  // If a request has the lease, Lease has already stopped the watch, and Release won't start
  // another.
  if (holder_ == nullptr) transport.Unwatch();
}

void Connection::Abort(const Lessee& lessee, bool force) {
  base::Lock hold(lock_);
  if (force || holder_ == &lessee) transport.Abort();
  // Wakes the request if it is still waiting for the lease; its wait then sees the flag.
  changed_.NotifyAll();
}

}  // namespace http
