#include "platform/net/resolver_id.h"

#include <sys/epoll.h>
#include <sys/timerfd.h>

#include "platform/net/event_set.h"
#include "platform/net/socket_table.h"

namespace platform {
namespace {

// A resolver id is an epoll set with a timer and the query's socket in it. It is therefore ready as
// soon as one of them is, and can itself be a member of an event set.
class ResolverId : public SocketWatcher {
 public:
  ResolverId(int32_t id, base::Descriptor timer) : id_(id), timer_(std::move(timer)) {}

  // Lets the id notice that the time is up. Must be called once, before the first query.
  int32_t ListenForTimer() { return Control(EPOLL_CTL_ADD, timer_.get(), EPOLLIN); }

  void OnClose(int32_t socket) override {
    if (socket == query_) Forget();
  }
  // Nothing more to do: whoever aborts a query also aborts the resolver id, and event sets report
  // the latter.
  bool OnAbort(int32_t socket) override { return socket == query_; }
  int32_t OnActive(int32_t socket) override {
    return socket == query_ ? Listen(socket, SocketKind::kTcp) : 0;
  }

  int32_t Watch(int32_t id, const Socket* socket, int64_t timeout_microseconds) {
    if (id != query_) {
      Forget();
      const int32_t result = socket != nullptr && !socket->idle ? Listen(id, socket->kind) : 0;
      if (result < 0) return result;
      query_ = id;
    }
    itimerspec time = {};
    if (timeout_microseconds >= 0) {
      time.it_value = {timeout_microseconds / 1'000'000,
                       static_cast<long>(timeout_microseconds % 1'000'000 * 1'000)};
      if (timeout_microseconds == 0) time.it_value.tv_nsec = 1;
    }
    return ResultOf(timerfd_settime(timer_.get(), 0, &time, nullptr));
  }

  uint32_t TakeEvents() {
    epoll_event ready[2];
    const int count = epoll_wait(id_, ready, std::size(ready), 0);
    uint32_t events = 0;
    for (int i = 0; i < count; ++i) {
      events |= kResolverEvent;
      if (ready[i].data.fd == timer_.get()) {
        uint64_t expirations;
        if (read(timer_.get(), &expirations, sizeof expirations) > 0) events |= kResolverTimeout;
      } else if ((ready[i].events & EPOLLOUT) != 0) {
        Control(EPOLL_CTL_MOD, query_, EPOLLIN);
      }
    }
    return events;
  }

 private:
  // A TCP socket becomes writable when it is connected. TakeEvents reports that once.
  int32_t Listen(int32_t socket, SocketKind kind) {
    return Control(EPOLL_CTL_ADD, socket, kind == SocketKind::kTcp ? EPOLLIN | EPOLLOUT : EPOLLIN);
  }

  void Forget() {
    if (query_ >= 0) epoll_ctl(id_, EPOLL_CTL_DEL, query_, nullptr);
    query_ = -1;
  }

  int32_t Control(int operation, int descriptor, uint32_t events) {
    epoll_event event = {events, {.fd = descriptor}};
    return ResultOf(epoll_ctl(id_, operation, descriptor, &event));
  }

  const int32_t id_;
  const base::Descriptor timer_;
  int32_t query_ = -1;
};

ResolverId* FindResolver(SocketTable& table, int32_t id) REQUIRES(table.lock) {
  const Socket* const socket = table.Find(id);
  if (socket == nullptr || socket->kind != SocketKind::kResolver) return nullptr;
  return static_cast<ResolverId*>(socket->watcher.get());
}

}  // namespace

uint32_t TakeResolverEvents(int32_t resolver) {
  SocketTable& table = SocketTable::Get();
  base::Lock hold(table.lock);
  ResolverId* const known = FindResolver(table, resolver);
  return known == nullptr ? 0 : known->TakeEvents();
}

int32_t OpenResolverId(const char* name) {
  base::Descriptor set(epoll_create1(EPOLL_CLOEXEC));
  if (!set) return ResultOf(-1);
  base::Descriptor timer(timerfd_create(CLOCK_MONOTONIC, TFD_CLOEXEC | TFD_NONBLOCK));
  if (!timer) return ResultOf(-1);
  auto watcher = std::make_unique<ResolverId>(set.get(), std::move(timer));
  if (const int32_t result = watcher->ListenForTimer(); result < 0) return result;
  return SocketTable::Get().Add(
      std::move(set), {.kind = SocketKind::kResolver, .name = name, .watcher = std::move(watcher)});
}

int32_t WatchQuery(int32_t resolver, int32_t query_socket, int64_t timeout_microseconds) {
  SocketTable& table = SocketTable::Get();
  base::Lock hold(table.lock);
  ResolverId* const known = FindResolver(table, resolver);
  const Socket* const socket = table.Find(query_socket);
  if (known == nullptr || (socket == nullptr && query_socket != -1)) return -kBadDescriptor;
  return known->Watch(query_socket, socket, timeout_microseconds);
}

}  // namespace platform
