// Reports what happens to the network interfaces: they are brought up or down, their cables are
// plugged in or pulled out, they appear or disappear.
//
// To get the events, create an InterfaceEvents object for each interface. A thread of the platform
// watches the host and puts the events into these objects.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <span>

#include "base/descriptor.h"
#include "platform/errors.h"

namespace platform {

// The events of a single interface.
enum InterfaceEvent : uint64_t {
  kInterfaceUp = 0x20000000,     // SetInterfaceUp (network_interface.h) has brought it up
  kInterfaceDown = 0x40000000,   // SetInterfaceUp has brought it down
  kInterfaceError = 0x04000000,  // its driver has failed, with an error code; only tests post this
  kEthernetLinkEvent = 0x1,      // the link came or went: ask for the link mode
  kStationLinkLost = 0x2,        // Wi-Fi: the joined access point is out of reach
  kAccessPointFailed = 0x100,    // Wi-Fi: the console's own access point broke down
};
// The events that a receiver gets if it watches kAllInterfaces. It gets no others.
enum InterfaceSetEvent : uint64_t { kInterfaceAppeared = 0x1, kInterfaceGone = 0x2 };
// Passed to Watch in place of an interface's index.
constexpr int32_t kAllInterfaces = -1;

// Collects the events of one interface for one receiver. Every receiver gets all of them, even if
// several watch the same interface. Only one thread at a time may use this object.
//
// An interface has a link while it is up and the other end of its connection is up too. A receiver
// gets a link event when that has changed since its last link event, or since Watch.
class InterfaceEvents {
 public:
  InterfaceEvents() = default;
  ~InterfaceEvents() { Stop(); }
  InterfaceEvents(const InterfaceEvents&) = delete;
  InterfaceEvents& operator=(const InterfaceEvents&) = delete;

  // Begins to collect the events of an interface, or of kAllInterfaces. GetInterfaceIndex
  // (network_interface.h) returns the index. If this object has watched another interface before,
  // the events that haven't been taken yet are kept.
  int32_t Watch(int32_t interface_index);
  // Stops collecting, and discards the events that haven't been taken.
  void Stop();
  bool watching() const { return static_cast<bool>(wake_); }

  // Returns the events that have come since the last call, or 0 if there are none. Sets `*error` to
  // the code of the last kInterfaceError, or to 0.
  uint64_t Take(int32_t* error);
  // Puts back events that the caller has taken but doesn't want to handle yet. The next Take
  // returns them again, together with those that have come since.
  void PutBack(uint64_t events);

  // Returns a descriptor for `poll` that is readable while there are events to take. May be called
  // only while watching().
  int descriptor() const { return wake_.get(); }

 private:
  // The monitor changes the members of this class, under its own lock.
  friend class InterfaceMonitor;

  // Readable while `pending_` isn't 0.
  base::Descriptor wake_;
  int32_t interface_index_ = 0;
  uint64_t pending_ = 0;
  int32_t error_ = 0;
  bool link_ = false;
};

// Waits until one of the receivers has events or the time is up. All of them must be watching().
// The time-out runs in real time.
void AwaitInterfaceEvents(std::span<const InterfaceEvents* const> receivers,
                          std::chrono::microseconds timeout);

// While this object lives, `tell` is called whenever any receiver gets new events, but not when
// somebody puts events back. A thread that handles a receiver's events can therefore sleep until
// then. `tell` may run on any thread, under the lock of all interface events, so it must do no more
// than wake another thread.
class InterfaceNews {
 public:
  explicit InterfaceNews(std::function<void()> tell);
  ~InterfaceNews();
  InterfaceNews(const InterfaceNews&) = delete;
  InterfaceNews& operator=(const InterfaceNews&) = delete;

 private:
  friend class InterfaceMonitor;

  const std::function<void()> tell_;
};

// Gives events to every receiver of the interface. `error` is the code that goes with
// kInterfaceError. Only tests call this.
void PostInterfaceEvents(int32_t interface_index, uint64_t events, int32_t error = 0);

// Gives kEthernetLinkEvent to every receiver of an Ethernet interface, even if its link hasn't
// changed. Returns -kInvalid if the interface isn't an Ethernet one.
int32_t PostPlugEvent(int32_t interface_index);

}  // namespace platform
