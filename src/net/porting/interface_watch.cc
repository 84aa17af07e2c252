#include "net/porting/interface_watch.h"

#include <algorithm>

#include "net/config/interface_config.h"
#include "net/libnet/clock.h"
#include "net/libnet/event_callback.h"
#include "net/libnet/net_error.h"

namespace net {
namespace {

constexpr int64_t kLongestSwitch = 3'000'000;  // microseconds
constexpr int32_t kSwitchSlice = 100'000;      // microseconds

}  // namespace

InterfaceWatch::InterfaceWatch(std::initializer_list<int32_t> interfaces) {
  for (int32_t interface : interfaces) interfaces_[interface].watched = true;
}

int32_t InterfaceWatch::Start() {
  // With this callback the socket layer notices when an interface appears.
  int32_t result = kroNetEventCallbackCreate(KRO_NET_IF_ALL, OnEvents, this, 0);
  for (int32_t interface = 0; interface < KRO_NET_IF_COUNT && result >= 0; ++interface) {
    if (interfaces_[interface].watched) {
      result = kroNetEventCallbackCreate(interface, OnEvents, this, 0);
    }
  }
  return result;
}

void InterfaceWatch::Stop() {
  kroNetEventCallbackDestroy(KRO_NET_IF_ALL, 0);
  for (int32_t interface = 0; interface < KRO_NET_IF_COUNT; ++interface) {
    if (interfaces_[interface].watched) kroNetEventCallbackDestroy(interface, 0);
  }
}

// It only stores the events, because it runs with the socket layer's lock held.
uint64_t InterfaceWatch::OnEvents(int32_t interface, uint64_t events, void* watch, void*) {
  auto& self = *static_cast<InterfaceWatch*>(watch);
  if (interface == KRO_NET_IF_ALL) {
    self.some_may_have_gone_ = true;
    return 0;
  }
  Interface& notes = self.interfaces_[interface];
  notes.events |= events;
  if ((events & platform::kInterfaceError) != 0) {
    const int32_t result = kroNetEventCallbackGetError(interface, &notes.error, 0);
    if (result < 0) notes.error = result;
  }
  return 0;
}

bool InterfaceWatch::NoteWhichHaveGone() {
  for (int32_t interface = 0; interface < KRO_NET_IF_COUNT; ++interface) {
    Interface& notes = interfaces_[interface];
    if (notes.index_in_use == 0) continue;
    const int32_t index = kroNetGetNameToIndex(interface);
    if (index < 0 && index != kNotPresent) return false;
    notes.gone = index != notes.index_in_use;
  }
  return true;
}

bool InterfaceWatch::HasLostInterface() const {
  return std::ranges::any_of(interfaces_, &Interface::gone);
}

void InterfaceWatch::Collect(int32_t timeout) {
  const bool has_news = kroNetEventCallbackWaitCB(timeout, nullptr, 0) == 0;
  if (some_may_have_gone_) some_may_have_gone_ = !NoteWhichHaveGone();
  wants_second_look_ = has_news || some_may_have_gone_;
}

void InterfaceWatch::PutBack(int32_t interface, uint64_t events) {
  interfaces_[interface].events |= events;
  wants_second_look_ = true;
}

uint64_t InterfaceWatch::Take(int32_t interface, uint64_t wanted) {
  uint64_t& events = interfaces_[interface].events;
  const uint64_t taken = events & wanted;
  events &= ~wanted;
  return taken;
}

void InterfaceWatch::Discard() {
  Collect();
  for (Interface& interface : interfaces_) interface.events = 0;
}

int32_t InterfaceWatch::BringUp(int32_t interface) {
  const int32_t index = kroNetGetNameToIndex(interface);
  interfaces_[interface].index_in_use = std::max(index, 0);
  const int32_t result = Switch(interface, kroNetConfigUpInterface, platform::kInterfaceUp);
  // Without its index, nobody would notice that the interface has disappeared.
  return result == 0 ? std::min(index, 0) : result;
}

int32_t InterfaceWatch::BringDown(int32_t interface) {
  interfaces_[interface].index_in_use = 0;
  interfaces_[interface].gone = false;
  return Switch(interface, kroNetConfigDownInterface, platform::kInterfaceDown);
}

int32_t InterfaceWatch::Switch(int32_t interface, int32_t (*request)(int32_t), uint64_t done) {
  const uint64_t answers = done | platform::kInterfaceError;
  Collect();
  Take(interface, answers);
  // No event follows a request that has failed.
  if (const int32_t result = request(interface); result < 0) return result;

  for (const int64_t deadline = MonotonicTime() + kLongestSwitch;;) {
    Collect(kSwitchSlice);
    const uint64_t answer = Take(interface, answers);
    if ((answer & platform::kInterfaceError) != 0) return std::min(interfaces_[interface].error, 0);
    if (answer != 0) return 0;
    if (MonotonicTime() > deadline) return kTimedOut;
  }
}

}  // namespace net
