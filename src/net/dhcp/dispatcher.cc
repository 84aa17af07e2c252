#include "net/dhcp/dispatcher.h"

#include <algorithm>
#include <utility>

#include "base/mutex.h"
#include "net/libnet/epoll.h"

namespace net::dhcp {
namespace {

// Waits until a socket is readable or the deadline has passed, and returns how many events there
// are. It may return 0 earlier, because a timer that is due sooner may have been armed.
int32_t Wait(int32_t set, KroNetEpollEvent (&events)[2], platform::Deadline deadline) {
  const int32_t result = AwaitEvents(set, events, deadline);
  // A set that fails is likely to fail again at once, so the thread pauses for a second.
  if (result < 0) kroNetUsleep(1'000'000);
  return std::max(result, 0);
}

}  // namespace

Dispatcher::Dispatcher(KroNetSync& lock, std::function<void(int32_t)> on_readable)
    : lock_(lock),
      on_readable_(std::move(on_readable)),
      timers_([this] { epoll_cancel_cb(); }),
      thread_parameters_{[](void* self) { static_cast<Dispatcher*>(self)->Run(); }, this} {}

int32_t Dispatcher::Start(const char* name, std::initializer_list<int32_t> sockets) {
  epoll_set_ = Socket(kroNetEpollCreate(name, 0));
  if (!epoll_set_) return epoll_set_.get();
  for (const int32_t socket : sockets) {
    const KroNetEpollEvent event = {.events = KRO_NET_EPOLLIN,
                                    .data = static_cast<uint64_t>(socket)};
    const int32_t added =
        kroNetEpollControl(epoll_set_.get(), KRO_NET_EPOLL_CTL_ADD, socket, &event);
    if (added < 0) return added;
  }
  pthread_t thread;
  const int32_t result = kroNetThreadCreate(&thread, &thread_parameters_, name);
  if (result == 0) thread_ = thread;
  return result;
}

void Dispatcher::Stop() {
  if (!thread_) return;
  stopping_ = true;
  kroNetEpollAbort(epoll_set_.get(), 0);
  kroNetThreadJoin(*thread_);
  thread_.reset();
}

void Dispatcher::Run() {
  base::Lock hold(lock_);
  while (!stopping_) {
    const platform::Deadline next_timer = timers_.dhcp_timeprocess();
    KroNetEpollEvent events[2];
    int32_t count;
    waiting_ = true;
    {
      base::Unlock meanwhile(lock_);
      count = Wait(epoll_set_.get(), events, next_timer);
    }
    waiting_ = false;
    for (int32_t i = 0; i < count && !stopping_; ++i) {
      on_readable_(static_cast<int32_t>(events[i].data));
    }
  }
}

void Dispatcher::epoll_cancel_cb() {
  if (waiting_) kroNetEpollAbort(epoll_set_.get(), 0);
}

}  // namespace net::dhcp
