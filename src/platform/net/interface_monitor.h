// Watches the host's interfaces and gives their events to the receivers of interface_events.h,
// whose functions all call the ones here. Only the files of this folder use it.
#pragma once

#include <map>
#include <vector>

#include "base/mutex.h"
#include "platform/named_thread.h"
#include "platform/net/interface_events.h"
#include "platform/net/network_interface.h"

namespace platform {

class InterfaceMonitor {
 public:
  static InterfaceMonitor& Get();

  int32_t Add(InterfaceEvents* receiver, int32_t interface_index) EXCLUDES(lock_);
  void Remove(InterfaceEvents* receiver) EXCLUDES(lock_);
  uint64_t Take(InterfaceEvents* receiver, int32_t* error) EXCLUDES(lock_);
  void PutBack(InterfaceEvents* receiver, uint64_t events) EXCLUDES(lock_);
  void AddListener(const InterfaceNews* listener) EXCLUDES(lock_);
  void RemoveListener(const InterfaceNews* listener) EXCLUDES(lock_);

  // SetInterfaceUp calls this when it has brought an interface up or down. The receivers therefore
  // get the event, and any change of the link, before SetInterfaceUp returns.
  void OnSwitched(int32_t interface_index, bool up) EXCLUDES(lock_);
  // Does the work of PostInterfaceEvents.
  void Post(int32_t interface_index, uint64_t events, int32_t error) EXCLUDES(lock_);
  // Does the work of PostPlugEvent.
  int32_t PostPlug(int32_t interface_index) EXCLUDES(lock_);

 private:
  int32_t Start() REQUIRES(lock_);
  void Run(int changes);
  bool LockAndUpdate() EXCLUDES(lock_);
  // Reads the state of all interfaces and gives the receivers the events for what has changed.
  // Returns false if the state can't be read now; the next call then finds those changes, too.
  bool Update() REQUIRES(lock_);
  // Gives events to every receiver of the interface.
  void PostLocked(int32_t interface_index, uint64_t events, int32_t error) REQUIRES(lock_);
  // Gives events to one receiver, and calls the listeners.
  void Give(InterfaceEvents* receiver, uint64_t events) REQUIRES(lock_);
  // Adds events to those that the receiver can take, and makes its descriptor readable.
  static void MakePending(InterfaceEvents* receiver, uint64_t events);

  base::Mutex lock_;
  // The socket on which the host informs the monitor's thread that an interface has changed. It is
  // open as soon as that thread runs.
  base::Descriptor changes_;
  Thread thread_;
  std::vector<InterfaceEvents*> receivers_ GUARDED_BY(lock_);
  std::vector<const InterfaceNews*> listeners_ GUARDED_BY(lock_);
  std::map<int32_t, InterfaceRecord> interfaces_ GUARDED_BY(lock_);  // by index, as last read
};

}  // namespace platform
