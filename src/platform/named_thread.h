// Starts threads. New code should use this class.
#pragma once

#include <pthread.h>

#include <cstddef>
#include <cstdint>
#include <functional>

namespace platform {

// A thread with a name, which debuggers and `top` show. The owner of this object must make sure
// that Start, Join and the destructor never run at the same time. The destructor joins.
class Thread {
 public:
  struct Options {
    size_t stack_size = 0;  // every thread gets at least 1 MiB (SetStackSize in thread.h)
    int32_t priority = 0;   // changes nothing for ordinary threads (SetPriority in thread.h)
  };

  Thread() = default;
  ~Thread() { Join(); }
  Thread(const Thread&) = delete;
  Thread& operator=(const Thread&) = delete;

  // Starts a thread that runs `body`, which may even destroy this object. Returns 0 or a positive
  // error number: kBusy if the previous thread has not been joined. `name` may be null.
  int32_t Start(const char* name, std::function<void()> body, Options options);
  // Starts a thread with the default options.
  int32_t Start(const char* name, std::function<void()> body) {
    return Start(name, std::move(body), {});
  }

  // Waits until the thread has ended. Returns at once if there is none. If the thread itself calls
  // this, it is detached instead: it keeps running, and nobody can wait for it any more.
  void Join();

  // Returns true from a successful Start until Join, even if the thread has ended by itself.
  bool joinable() const { return joinable_; }
  // Returns the handle that the functions of thread.h take. `body` may already call this.
  pthread_t id() const { return id_; }
  // Returns whether the calling thread is this one.
  bool IsCurrent() const;

 private:
  pthread_t id_{};
  bool joinable_ = false;
};

}  // namespace platform
