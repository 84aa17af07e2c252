// Watches the host's interfaces and gives their events to the receivers of interface_events.h. Only
// the files of this folder use it.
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

  // After SetInterfaceUp. What that did to the link is told at once, not some time later.
  void OnSwitched(int32_t interface_index, bool up) EXCLUDES(lock_);
  void Post(int32_t interface_index, uint64_t events, int32_t error) EXCLUDES(lock_);
  int32_t PostPlug(int32_t interface_index) EXCLUDES(lock_);

 private:
  int32_t Start() REQUIRES(lock_);
  void Run(int changes);
  bool LockAndUpdate() EXCLUDES(lock_);
  // Looks at the interfaces and tells what is new. False if they can't be read: then nothing has
  // changed, and the next call tells.
  bool Update() REQUIRES(lock_);
  void PostLocked(int32_t interface_index, uint64_t events, int32_t error) REQUIRES(lock_);
  void Give(InterfaceEvents* receiver, uint64_t events) REQUIRES(lock_);
  static void MakePending(InterfaceEvents* receiver, uint64_t events);

  base::Mutex lock_;
  // Tells the monitor's thread that somebody has changed an interface. Open while that runs.
  base::Descriptor changes_;
  Thread thread_;
  std::vector<InterfaceEvents*> receivers_ GUARDED_BY(lock_);
  std::vector<const InterfaceNews*> listeners_ GUARDED_BY(lock_);
  std::map<int32_t, InterfaceRecord> interfaces_ GUARDED_BY(lock_);  // as last seen
};

}  // namespace platform
