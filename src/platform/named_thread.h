// The one way to start a thread. The libraries' own thread classes are faces on it.
#pragma once

#include <pthread.h>

#include <cstddef>
#include <cstdint>
#include <functional>

namespace platform {

// Start, Join and the end are the owner's; they are not safe from several threads at once.
class Thread {
 public:
  // What becomes of both here: thread.h.
  struct Options {
    size_t stack_size = 0;
    int32_t priority = 0;
  };

  Thread() = default;
  ~Thread() { Join(); }
  Thread(const Thread&) = delete;
  Thread& operator=(const Thread&) = delete;

  // 0 or the thread library's error number, positive; kBusy if the last one is not joined yet.
  // `name` may be null. `body` may destroy this object.
  int32_t Start(const char* name, std::function<void()> body, Options options);
  int32_t Start(const char* name, std::function<void()> body) {
    return Start(name, std::move(body), {});
  }

  // Waits until the thread has ended; at once if there is none. A thread that joins itself is let
  // go instead.
  void Join();

  // From a successful Start to Join.
  bool joinable() const { return joinable_; }
  // Also for the thread itself.
  pthread_t id() const { return id_; }
  bool IsCurrent() const;

 private:
  pthread_t id_{};
  bool joinable_ = false;
};

}  // namespace platform
