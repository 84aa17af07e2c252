#include <optional>

#include "system/kernel/threads.h"
#include "system/kernel/time.h"
#include "system/rtc/rtc_util.h"

namespace {

constexpr uint32_t kMicrosecondsBetweenLooks = 500'000;

std::optional<pthread_t> utility_thread;

// Can be cancelled only in its sleep, where it holds nothing.
void* Run(void*) {
  kroPthreadSetcancelstate(PTHREAD_CANCEL_DISABLE, nullptr);
  for (;;) {
    kroRtcUtilUpdateConf();
    kroPthreadSetcancelstate(PTHREAD_CANCEL_ENABLE, nullptr);
    kroKernelUsleep(kMicrosecondsBetweenLooks);
    kroPthreadSetcancelstate(PTHREAD_CANCEL_DISABLE, nullptr);
  }
}

}  // namespace

int32_t kroRtcUtilInitialize() {
  if (utility_thread) return 0;
  pthread_t thread{};
  const int32_t result = kroPthreadCreate(&thread, nullptr, Run, nullptr, "KroRtcUtilThread");
  if (result == 0) utility_thread = thread;
  return result;
}

int32_t kroRtcUtilTerminate() {
  if (!utility_thread) return kroKernelError(platform::kNoProcess);
  const int32_t result = kroPthreadCancel(*utility_thread);
  if (result == 0) kroPthreadJoin(*utility_thread, nullptr);
  utility_thread.reset();
  return result;
}
