// An epoll handle: what a caller waits on for its non-blocking requests (client/http_epoll.h). It
// is an epoll set of the socket layer, and the ids that the caller has attached, each with an
// argument of its own. The results are those of http/http_error.h and of the socket layer. Nothing
// in this process creates an epoll handle.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <memory_resource>
#include <optional>
#include <set>
#include <span>

#include "base/mutex.h"
#include "net/libnet/epoll.h"
#include "net/libnet/socket.h"

namespace http {

// Safe from any thread. Its lock is taken after all others of the HTTP library, and before those of
// the socket layer.
//
// The caller may destroy the handle at any time, even while another thread waits on it. A wait
// therefore holds a std::shared_ptr to it, and requests hold a std::weak_ptr.
class EpollHandle {
 public:
  // Creates a handle, whose lists of ids are stored in `memory`. The handle keeps `memory` alive.
  static int32_t Create(std::shared_ptr<std::pmr::memory_resource> memory,
                        std::shared_ptr<EpollHandle>& handle);

  // Attaches an id. If it is attached already, only its argument changes.
  int32_t Attach(int32_t id, void* argument) EXCLUDES(lock_);

  // Detaches an id, and does nothing if it isn't attached. Called when a request is deleted.
  void Detach(int32_t id) EXCLUDES(lock_);

  // Returns the argument of an id, or nothing if the id isn't attached.
  std::optional<void*> ArgumentOf(int32_t id) const EXCLUDES(lock_);

  struct Event {
    int32_t id;       // as it was given to Transport::Watch, even if it isn't attached here
    uint32_t events;  // bits of KroNetEpollEventBit
  };

  // Waits for events, and returns how many it has written, or 0 if `timeout` has passed. Each wait
  // reports an event again for as long as its cause lasts. `timeout` is in microseconds; a negative
  // one means that there is no limit.
  int32_t Wait(std::span<Event> events, int32_t timeout) EXCLUDES(lock_);

  // Ends all running waits with net::kAborted, from any thread. All later waits return kAborted.
  int32_t Abort() EXCLUDES(lock_);

 private:
  friend class EpollWatch;

  EpollHandle(std::shared_ptr<std::pmr::memory_resource> memory, net::Socket set);
  int32_t Wake() REQUIRES(lock_);
  int32_t SetReadable(int32_t id, bool readable) EXCLUDES(lock_);
  size_t AddReadable(std::span<Event> events, size_t count) REQUIRES(lock_);

  const std::shared_ptr<std::pmr::memory_resource> memory_;
  const net::Socket set_;
  mutable base::Mutex lock_;
  std::pmr::map<int32_t, void*> arguments_ GUARDED_BY(lock_);
  // The ids that are reported as readable even if their sockets are empty, because bytes that were
  // received earlier wait in a buffer.
  std::pmr::set<int32_t> readable_ GUARDED_BY(lock_);
  int32_t waits_ GUARDED_BY(lock_) = 0;  // how many threads wait now
  bool aborted_ GUARDED_BY(lock_) = false;
};

// One socket or resolver that a handle watches. The owner must clear the watch before it closes the
// socket or resolver.
class EpollWatch {
 public:
  struct Target {
    int32_t source = -1;    // the socket or resolver
    int32_t id = 0;         // the id with which its events are reported
    uint32_t events = 0;    // bits of KroNetEpollEventBit
    bool readable = false;  // it is reported as readable, even if nothing is left in the socket
  };

  EpollWatch() = default;
  ~EpollWatch() { Clear(); }
  EpollWatch(const EpollWatch&) = delete;
  EpollWatch& operator=(const EpollWatch&) = delete;

  // Lets `handle` watch `target`, in place of what was watched before.
  int32_t Set(const std::shared_ptr<EpollHandle>& handle, const Target& target);
  // Ends the watch, if there is one.
  void Clear();

 private:
  std::weak_ptr<EpollHandle> handle_;
  Target target_;
};

}  // namespace http
