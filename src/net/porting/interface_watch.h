// Collects the events of some interfaces (platform/net/interface_events.h) for one thread: the one
// that calls Start, which alone may use this object. An event is kept until somebody asks for it,
// so a thread that waits for one interface loses no event of another. `interface` is a name index
// (net/libnet/interface_name.h).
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

  // Starts to watch. An interface that isn't there yet is watched from the moment when it appears.
  // After a failure Stop must be called.
  int32_t Start();
  void Stop();

  // Fetches the events that have come in. If there are none, it waits for one for up to `timeout`
  // microseconds.
  void Collect(int32_t timeout = 0);
  // Returns those of the `wanted` events that Collect has fetched, and forgets them.
  uint64_t Take(int32_t interface, uint64_t wanted);
  // Puts back events that the caller couldn't handle, so that the next Take returns them again.
  void PutBack(int32_t interface, uint64_t events);
  // Forgets all events that have come in so far.
  void Discard();
  // Returns true if the caller should collect again after a while: there was an event, but reading
  // what has changed may have failed, and no further event would report it.
  bool wants_second_look() const { return wants_second_look_; }

  // Brings the interface up, and returns when it has reported that it is up. Returns the error that
  // it reports instead, or net::kTimedOut if it reports nothing for three seconds.
  int32_t BringUp(int32_t interface);
  // Brings the interface down, and returns when it has reported that it is down. Returns the error
  // that it reports instead, or net::kTimedOut if it reports nothing for three seconds.
  int32_t BringDown(int32_t interface);

  // Returns true if an interface that BringUp has brought up has disappeared since then. No event
  // reports this. A new interface of the same name doesn't count as the old one, because it is down
  // and has no address.
  bool HasLostInterface() const;

 private:
  struct Interface {
    bool watched = false;
    uint64_t events = 0;
    int32_t error = 0;         // the code that came with the last platform::kInterfaceError
    int32_t index_in_use = 0;  // the kernel's index from BringUp to BringDown, otherwise 0
    bool gone = false;
  };

  static uint64_t OnEvents(int32_t interface, uint64_t events, void* watch, void* wait_parameter);
  // Finds out which of the interfaces in use have disappeared. Returns false if this can't be
  // determined.
  bool NoteWhichHaveGone();
  // Makes `request`, which brings the interface up or down, and waits for the event `done` that
  // answers it.
  int32_t Switch(int32_t interface, int32_t (*request)(int32_t interface), uint64_t done);

  std::array<Interface, KRO_NET_IF_COUNT> interfaces_;
  bool some_may_have_gone_ = false;
  bool wants_second_look_ = false;
};

}  // namespace net
