// What happens to the network interfaces: brought up or down, plugged in or out, appeared or gone.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <span>

#include "base/descriptor.h"
#include "platform/errors.h"

namespace platform {

// Events of one interface.
enum InterfaceEvent : uint64_t {
  kInterfaceUp = 0x20000000,  // by SetInterfaceUp (network_interface.h), also if it was up before
  kInterfaceDown = 0x40000000,
  kInterfaceError = 0x04000000,  // with an error code; nothing here posts it by itself
  kEthernetLinkEvent = 0x1,      // the link came or went: ask for the link mode
  kStationLinkLost = 0x2,        // Wi-Fi: the joined access point is out of reach
  kAccessPointFailed = 0x100,    // Wi-Fi: the console's own access point broke down
};
// Events of kAllInterfaces, which gets no others.
enum InterfaceSetEvent : uint64_t { kInterfaceAppeared = 0x1, kInterfaceGone = 0x2 };
constexpr int32_t kAllInterfaces = -1;

// Collects the events of one interface for one receiver. Receivers don't take events from each
// other. One thread at a time uses it; events come from any.
//
// A link event tells of a change since the last one that this receiver got, or since Watch: the
// link counts as present while the interface is up and its cable or access point answers.
class InterfaceEvents {
 public:
  InterfaceEvents() = default;
  ~InterfaceEvents() { Stop(); }
  InterfaceEvents(const InterfaceEvents&) = delete;
  InterfaceEvents& operator=(const InterfaceEvents&) = delete;

  // Begins with the interface of this index (GetInterfaceIndex), or kAllInterfaces. If it watched
  // another one before, what is pending stays.
  int32_t Watch(int32_t interface_index);
  // Forgets what is pending.
  void Stop();
  bool watching() const { return static_cast<bool>(wake_); }

  // Takes all pending events; 0 when there are none. `error` gets the code of the last
  // kInterfaceError, or 0.
  uint64_t Take(int32_t* error);
  // Hands back events that are to stay pending, beside those that have come since.
  void PutBack(uint64_t events);

  // For `poll`: readable while events are pending. Only while watching().
  int descriptor() const { return wake_.get(); }

 private:
  friend class InterfaceMonitor;

  // Readable while `pending_` isn't 0. The other members are the monitor's, under its lock.
  base::Descriptor wake_;
  int32_t interface_index_ = 0;
  uint64_t pending_ = 0;
  int32_t error_ = 0;
  bool link_ = false;
};

// Returns when one of the receivers, which are all watching, has events, or when the time is over.
void AwaitInterfaceEvents(std::span<const InterfaceEvents* const> receivers,
                          std::chrono::microseconds timeout);

// While this object lives, `tell` is called whenever any receiver gets new events, so that whoever
// looks after a receiver can sleep until then. It is not called for events that are put back.
// `tell` runs on any thread, under the lock of all interface events, so it only pokes somebody.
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

// Gives events to every receiver of the interface. `error` goes with kInterfaceError.
void PostInterfaceEvents(int32_t interface_index, uint64_t events, int32_t error = 0);

// Tells every receiver of an Ethernet interface to look at the link, whether it changed or not.
// -kInvalid for other interfaces.
int32_t PostPlugEvent(int32_t interface_index);

}  // namespace platform
