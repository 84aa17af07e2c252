// The thread of the client or of the server: it runs their timers and tells them when a socket has
// something to read. It holds their lock except while it waits.
#pragma once

#include <pthread.h>

#include <atomic>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <optional>

#include "net/dhcp/timer.h"
#include "net/libnet/socket.h"
#include "net/libnet/sync.h"
#include "net/libnet/thread.h"

namespace net::dhcp {

class Dispatcher {
 public:
  Dispatcher(KroNetSync& lock, std::function<void(int32_t socket)> on_readable);
  ~Dispatcher() { Stop(); }

  // Once. `name` is that of the thread and its epoll set. Results: the socket layer's.
  int32_t Start(const char* name, std::initializer_list<int32_t> sockets);
  // Returns when the thread has ended, so the caller doesn't hold the lock.
  void Stop();

  // Any thread that holds the lock may arm timers.
  TimerList& timers() { return timers_; }

 private:
  void Run();
  void epoll_cancel_cb();

  KroNetSync& lock_;
  const std::function<void(int32_t)> on_readable_;
  TimerList timers_;
  Socket epoll_set_;
  KroNetThreadParam thread_parameters_;
  std::optional<pthread_t> thread_;
  std::atomic<bool> waiting_ = false;
  std::atomic<bool> stopping_ = false;
};

}  // namespace net::dhcp
