/*
 * Runs a subclass's ThreadMain on a thread of its own and keeps what it returns. Init stores the
 * settings, Start creates the thread from them, and Join leaves the settings in place, so Start
 * works again without another Init.
 */
#include "yn/ynext/thread/thread.h"

#include "base/text.h"
#include "yn/ynext/panic.h"

namespace kro::yn {

int32_t Thread::Init(const Param* param) {
  return Init(param->name, param->priority, param->stack_size, param->affinity);
}

int32_t Thread::Init(const char* name, int32_t priority, uint32_t stack_size, uint64_t affinity) {
  if (IsInit()) return KRO_YN_EXT_ERROR_ALREADY_INITIALIZED;
  base::CopyTerminated(name_, name);
  // Points at the member copy of the name, so the caller's string isn't needed after Init.
  param_ = {name_, stack_size, priority, affinity};
  result_ = KRO_YN_EXT_ERROR_UNKNOWN;
  m_state = STATE_INIT;
  return 0;
}

int32_t Thread::Destroy() {
  if (IsRunning()) Join(nullptr);
  m_state = STATE_NONE;
  return 0;
}

int32_t Thread::Start() {
  KRO_YN_ASSERT(m_state == STATE_INIT || m_state == STATE_JOINED);
  const auto entry = [](void* self) -> void* {
    static_cast<Thread*>(self)->DoThreadMain();
    return nullptr;
  };
  const State before = m_state.exchange(STATE_RUNNING);  // before the thread can call IsRunning
  const int32_t result = kroYnCreateThread(&thread_, entry, this, param_.priority,
                                           param_.stack_size, param_.affinity, param_.name);
  // No thread exists after a failure. Were the state left at running, Destroy would try to join
  // one.
  if (result < 0) m_state = before;
  return result;
}

int32_t Thread::Join(int32_t* result) {
  KRO_YN_ASSERT(m_state == STATE_RUNNING);
  if (const int32_t joined = kroYnJoinThread(thread_, nullptr); joined < 0) return joined;
  m_state = STATE_JOINED;
  if (result != nullptr) *result = result_;
  return 0;
}

int32_t Thread::DoThreadMain() { return result_ = ThreadMain(); }

}  // namespace kro::yn
