// What a caller waits on for its non-blocking requests: an epoll set, and the ids that the caller
// has attached, each with an argument of its own. Results: http/http_error.h, and those of the
// socket layer.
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

// Safe from any thread; its lock comes after all of the HTTP library's and before the socket
// layer's. It ends with its last holder, so a wait holds it. Whoever else remembers it does so by a
// std::weak_ptr: its owner may destroy it at any time.
class EpollHandle {
 public:
  // The lists of ids live in `memory`, which the handle keeps alive.
  static int32_t Create(std::shared_ptr<std::pmr::memory_resource> memory,
                        std::shared_ptr<EpollHandle>& handle);

  // Replaces the argument of an id that is attached already.
  int32_t Attach(int32_t id, void* argument) EXCLUDES(lock_);
  // Any id is allowed. Whoever deletes an object detaches its id.
  void Detach(int32_t id) EXCLUDES(lock_);
  // Nothing unless the id is attached.
  std::optional<void*> ArgumentOf(int32_t id) const EXCLUDES(lock_);

  struct Event {
    int32_t id;       // of the watch (Transport::Watch), attached or not
    uint32_t events;  // KroNetEpollEventBit
  };
  // Returns how many events it has written, 0 when the time is over. What stays true is reported
  // again. `timeout` is in microseconds; a negative one is no limit.
  int32_t Wait(std::span<Event> events, int32_t timeout) EXCLUDES(lock_);

  // All waits end with net::kAborted, and all later ones give kAborted.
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
  std::pmr::set<int32_t> readable_ GUARDED_BY(lock_);  // whatever their sockets say
  int32_t waits_ GUARDED_BY(lock_) = 0;
  bool aborted_ GUARDED_BY(lock_) = false;
};

// One socket's or resolver's place in a handle. Its owner clears it before it closes that.
class EpollWatch {
 public:
  struct Target {
    int32_t source = -1;  // the socket or resolver
    int32_t id = 0;
    uint32_t events = 0;
    bool readable = false;  // reported as that, whatever the source says
  };

  EpollWatch() = default;
  ~EpollWatch() { Clear(); }
  EpollWatch(const EpollWatch&) = delete;
  EpollWatch& operator=(const EpollWatch&) = delete;

  int32_t Set(const std::shared_ptr<EpollHandle>& handle, const Target& target);
  void Clear();

 private:
  std::weak_ptr<EpollHandle> handle_;
  Target target_;
};

}  // namespace http
