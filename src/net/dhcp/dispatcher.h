// The DHCP client and the DHCP server each have a dispatcher: a thread that runs their timers, and
// calls them when a socket has something to read. The thread holds their lock, except while it
// waits.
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

  // Starts the thread. Called once. `name` is the name of the thread and of its epoll set. Results:
  // the socket layer's.
  int32_t Start(const char* name, std::initializer_list<int32_t> sockets);
  // Ends the thread, and returns when it has ended. The thread needs the lock for that, so the
  // caller must not hold it.
  void Stop();

  // The timers. Any thread that holds the lock may arm them.
  TimerList& timers() { return timers_; }

 private:
  void Run();
  // Wakes the thread, because there is a timer that is due earlier than it expects.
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
