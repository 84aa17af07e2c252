// Collects the events of some interfaces (platform/net/interface_events.h) for the thread that
// started it, which alone uses it. An event waits until it is asked for, so whoever waits for one
// interface loses nothing of another. `interface` is a name index (net/libnet/interface_name.h).
#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>

#include "net/libnet/interface_name.h"

namespace net {

class InterfaceWatch {
 public:
  explicit InterfaceWatch(std::initializer_list<int32_t> interfaces);
  InterfaceWatch(const InterfaceWatch&) = delete;
  InterfaceWatch& operator=(const InterfaceWatch&) = delete;

  // An interface that isn't there is watched from when it appears. Stop also after a failure.
  int32_t Start();
  void Stop();

  // Fetches what has happened; if nothing has, waits up to `timeout` microseconds.
  void Collect(int32_t timeout = 0);
  // Takes those of the `wanted` events that have been collected, and returns them.
  uint64_t Take(int32_t interface, uint64_t wanted);
  // Keeps events that couldn't be dealt with for the next Take.
  void PutBack(int32_t interface, uint64_t events) { interfaces_[interface].events |= events; }
  // Forgets all that has happened so far.
  void Discard();

  // These return when the interface has said that it is up or down, with its error if it gives one,
  // and with net::kTimedOut if it stays silent for some seconds.
  int32_t BringUp(int32_t interface);
  int32_t BringDown(int32_t interface);

  // Whether one that has been brought up, and not down again, has gone. No event tells of that, and
  // a new one of the same name is no substitute: it is down and has no address.
  bool HasLostInterface() const;

 private:
  struct Interface {
    bool watched = false;
    uint64_t events = 0;
    int32_t error = 0;         // that came with platform::kInterfaceError
    int32_t index_in_use = 0;  // the kernel's, from BringUp to BringDown
    bool gone = false;
  };

  static uint64_t OnEvents(int32_t interface, uint64_t events, void* watch, void* wait_parameter);
  // False if it couldn't be found out.
  bool NoteWhichHaveGone();
  int32_t Switch(int32_t interface, int32_t (*request)(int32_t interface), uint64_t done);

  std::array<Interface, KRO_NET_IF_COUNT> interfaces_;
  bool some_may_have_gone_ = false;
};

}  // namespace net
