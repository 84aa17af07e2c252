// A thread whose work a subclass supplies, in ThreadMain.
//
//   none -Init-> initialised -Start-> running -Join-> joined -Start-> running ...
//
// Start and Join end the process if the thread isn't in one of the states shown above. This class
// has no way to stop a running thread: the subclass has to make ThreadMain return, and to call Join
// before its own members are destroyed. One owner makes the calls. IsInit, IsRunning and GetResult
// may be called from any thread.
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

  // Stores the settings for Start. The name is cut off after 31 characters.
  int32_t Init(const Param* param);
  int32_t Init(const char* name, int32_t priority, uint32_t stack_size, uint64_t affinity);
  // Waits for a running thread to return, and forgets the settings.
  int32_t Destroy();

  int32_t Start();
  // Waits until ThreadMain has returned. `result`, which may be null, gets what it returned.
  int32_t Join(int32_t* result);
  // Runs ThreadMain on the calling thread.
  int32_t DoThreadMain();

  bool IsInit() const { return m_state != STATE_NONE; }
  // Returns true from Start to Join, even if ThreadMain has already returned.
  bool IsRunning() const { return m_state == STATE_RUNNING; }
  // Returns what ThreadMain has returned last, or KRO_YN_EXT_ERROR_UNKNOWN before that.
  int32_t GetResult() const { return result_; }

 protected:
  virtual int32_t ThreadMain() = 0;

 private:
  enum State { STATE_NONE, STATE_INIT, STATE_RUNNING, STATE_JOINED };
  std::atomic<State> m_state = STATE_NONE;

  KroYnThread thread_{};
  char name_[32] = {};
  Param param_{};
  std::atomic<int32_t> result_ = KRO_YN_EXT_ERROR_UNKNOWN;
};

}  // namespace kro::yn
