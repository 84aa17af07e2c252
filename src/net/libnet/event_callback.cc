#include "net/libnet/event_callback.h"

#include <pthread.h>

#include <algorithm>
#include <array>
#include <span>

#include "base/no_destructor.h"
#include "net/libnet/guard.h"
#include "net/libnet/interface_name.h"
#include "net/libnet/pool.h"
#include "platform/log.h"

using namespace net;

namespace {

constexpr size_t kMostPerInterface = 4;
constexpr size_t kInterfaceCount = 1 + KRO_NET_IF_COUNT;  // with KRO_NET_IF_ALL

struct Callback {
  pthread_t owner = pthread_self();
  KroNetEventCallback function = nullptr;
  void* argument = nullptr;
  int32_t last_error = 0;
  platform::InterfaceEvents events;  // not watching while the interface isn't there
};

using Slot = PoolPtr<Callback>;

// Returns the places for an interface's callbacks, or none if there is no such interface.
std::span<Slot> SlotsOf(int32_t interface) REQUIRES(library_lock) {
  static base::NoDestructor<std::array<std::array<Slot, kMostPerInterface>, kInterfaceCount>> table;
  if (interface != KRO_NET_IF_ALL && !IsNameIndex(interface)) return {};
  return (*table)[interface - KRO_NET_IF_ALL];
}

// Returns the place that has the calling thread's callback for an interface, or null.
Slot* OwnSlot(int32_t interface) REQUIRES(library_lock) {
  for (Slot& slot : SlotsOf(interface)) {
    if (slot != nullptr && pthread_equal(slot->owner, pthread_self())) return &slot;
  }
  return nullptr;
}

Callback* OwnCallback(int32_t interface) REQUIRES(library_lock) {
  Slot* const slot = OwnSlot(interface);
  return slot == nullptr ? nullptr : slot->get();
}

// Watches the interface under the kernel index that it has now, or stops watching if it isn't
// there. A failure changes nothing.
int32_t Follow(Callback& callback, int32_t interface) {
  if (interface == KRO_NET_IF_ALL) {
    return FromPlatform(callback.events.Watch(platform::kAllInterfaces));
  }
  const int32_t index = kroNetGetNameToIndex(interface);
  if (index >= 0) return FromPlatform(callback.events.Watch(index));
  if (index != kNotPresent) return index;
  callback.events.Stop();
  return 0;
}

// Lets the calling thread's callbacks follow the interfaces that exist now. Returns false if that
// has failed for one of them.
bool check_topology() REQUIRES(library_lock) {
  bool complete = true;
  for (int32_t interface = 0; interface < KRO_NET_IF_COUNT; ++interface) {
    Callback* const callback = OwnCallback(interface);
    if (callback != nullptr && Follow(*callback, interface) != 0) complete = false;
  }
  return complete;
}

// Runs the calling thread's callback for an interface. Returns false if there is no event for it.
bool event_callback_handler(int32_t interface, void* wait_parameter) REQUIRES(library_lock) {
  Callback* callback = OwnCallback(interface);
  if (callback == nullptr || !callback->events.watching()) return false;
  int32_t error = 0;
  const uint64_t events = callback->events.Take(&error);
  if (events == 0) return false;
  callback->last_error = error;
  const uint64_t pending =
      callback->function(interface, events, callback->argument, wait_parameter);

  callback = OwnCallback(interface);  // it may have destroyed itself
  if (callback != nullptr) callback->events.PutBack(pending);
  return true;
}

bool RunCallbacks(void* wait_parameter) REQUIRES(library_lock) {
  const bool interfaces_changed = event_callback_handler(KRO_NET_IF_ALL, wait_parameter);
  bool any = interfaces_changed;
  for (int32_t interface = 0; interface < KRO_NET_IF_COUNT; ++interface) {
    any |= event_callback_handler(interface, wait_parameter);
  }
  // This comes last, so that callbacks still get the events of an interface from before it
  // disappeared.
  if (interfaces_changed && !check_topology()) {
    // The next wait has to try again, because the kernel reports only once that an interface has
    // appeared.
    Callback* const of_all = OwnCallback(KRO_NET_IF_ALL);
    if (of_all != nullptr) of_all->events.PutBack(platform::kInterfaceAppeared);
  }
  return any;
}

int32_t libnet_event_callback_create(int32_t interface, KroNetEventCallback function,
                                     void* argument) REQUIRES(library_lock) {
  const std::span<Slot> slots = SlotsOf(interface);
  if (function == nullptr || slots.empty()) return kInvalid;
  const auto free = std::find(slots.begin(), slots.end(), nullptr);
  if (free == slots.end() || OwnSlot(interface) != nullptr) return kExists;

  Slot callback = MakeInPool<Callback>(libnet_pool_get_main());
  if (callback == nullptr) return kPoolExhausted;
  callback->function = function;
  callback->argument = argument;
  const int32_t result = Follow(*callback, interface);
  if (result == 0) *free = std::move(callback);
  return result;
}

int32_t libnet_event_callback_wait_cb(int32_t timeout, void* wait_parameter)
    REQUIRES(library_lock) {
  if (RunCallbacks(wait_parameter)) return 0;

  std::array<const platform::InterfaceEvents*, kInterfaceCount> receivers;
  size_t count = 0;
  for (int32_t interface = KRO_NET_IF_ALL; interface < KRO_NET_IF_COUNT; ++interface) {
    const Callback* const callback = OwnCallback(interface);
    if (callback != nullptr && callback->events.watching()) receivers[count++] = &callback->events;
  }
  if (count == 0) return kNoEntry;
  if (timeout == 0) return kNotPresent;
  if (timeout < 0) {
    platform::Log("[LIBNET] wait cb %d\n", timeout);
    return kInvalid;
  }
  {
    // The receivers stay: only this thread can destroy them.
    base::Unlock wait(library_lock);
    platform::AwaitInterfaceEvents({receivers.data(), count}, std::chrono::microseconds(timeout));
  }
  RunCallbacks(wait_parameter);
  return 0;
}

}  // namespace

int32_t kroNetEventCallbackCreate(int32_t interface, KroNetEventCallback callback, void* argument,
                                  int32_t flags) {
  return Locked([=]() REQUIRES(library_lock) {
    return flags != 0 ? kInvalid : libnet_event_callback_create(interface, callback, argument);
  });
}

int32_t kroNetEventCallbackDestroy(int32_t interface, int32_t flags) {
  return Locked([=]() REQUIRES(library_lock) {
    Slot* const slot = OwnSlot(interface);
    if (flags != 0 || slot == nullptr) return kInvalid;
    slot->reset();
    return 0;
  });
}

int32_t kroNetEventCallbackWaitCB(int32_t timeout, void* wait_parameter, int32_t flags) {
  return Locked([=]() REQUIRES(library_lock) {
    return flags != 0 ? kInvalid : libnet_event_callback_wait_cb(timeout, wait_parameter);
  });
}

int32_t kroNetEventCallbackGetError(int32_t interface, int32_t* error, int32_t flags) {
  return Locked([=]() REQUIRES(library_lock) {
    const Callback* const callback = OwnCallback(interface);
    if (flags != 0 || error == nullptr || callback == nullptr) return kInvalid;
    *error = callback->last_error;
    return 0;
  });
}
