// A thread whose work a subclass supplies.
//
//   none -Init-> initialised -Start-> running -Join-> joined -Start-> running ...
//
// Start and Join in another state are fatal. Nothing here asks a thread to stop: a subclass makes
// ThreadMain return, and joins before its own members go. One owner calls; the questions may come
// from any thread.
#pragma once

#include <atomic>
#include <cstdint>

#include "yn/ynext/memory/object.h"
#include "yn/ynext/thread/primitives.h"

namespace kro::yn {

class Thread : public Object {
 public:
  struct Param {
    const char* name;
    uint32_t stack_size;
    int32_t priority;   // 0: the default
    uint64_t affinity;  // 0: any processor
  };

  ~Thread() override { Destroy(); }

  // Keeps 31 characters of the name.
  int32_t Init(const Param* param);
  int32_t Init(const char* name, int32_t priority, uint32_t stack_size, uint64_t affinity);
  // Joins a running thread first.
  int32_t Destroy();

  int32_t Start();
  // `result`, which may be null, receives what ThreadMain returned.
  int32_t Join(int32_t* result);
  // Does the thread's work on the caller's.
  int32_t DoThreadMain();

  bool IsInit() const { return m_state != STATE_NONE; }
  // From Start to Join, also when ThreadMain has returned.
  bool IsRunning() const { return m_state == STATE_RUNNING; }
  // KRO_YN_EXT_ERROR_UNKNOWN until a ThreadMain has returned.
  int32_t GetResult() const { return result_; }

 protected:
  virtual int32_t ThreadMain() = 0;

 private:
  // Assertions print these names.
  enum State { STATE_NONE, STATE_INIT, STATE_RUNNING, STATE_JOINED };
  std::atomic<State> m_state = STATE_NONE;

  KroYnThread thread_{};
  char name_[32] = {};
  Param param_{};
  std::atomic<int32_t> result_ = KRO_YN_EXT_ERROR_UNKNOWN;
};

}  // namespace kro::yn
