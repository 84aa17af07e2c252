#include "net/libnet/thread.h"

#include "net/libnet/guard.h"
#include "platform/log.h"
#include "system/kernel/threads.h"
#include "system/kernel/time.h"

namespace {

void* libnet_thread_entry(void* record) {
  const auto& parameters = *static_cast<KroNetThreadParam*>(record);
  parameters.entry(parameters.argument);
  return nullptr;
}

}  // namespace

int32_t kroNetThreadCreate(pthread_t* thread, KroNetThreadParam* parameters, const char* name) {
  return net::Guarded([=] {
    if (thread == nullptr || parameters == nullptr) return net::kInvalid;
    const int32_t result = kroPthreadCreate(thread, nullptr, libnet_thread_entry, parameters, name);
    if (result < 0) platform::Log("[LIBNET] kroPthreadCreate -> %x", result);
    return result;
  });
}

int32_t kroNetThreadJoin(pthread_t thread) {
  return net::Guarded([=] { return kroPthreadJoin(thread, nullptr); });
}

void kroNetThreadExit() { kroPthreadExit(nullptr); }

int32_t kroNetUsleep(int32_t microseconds) {
  return net::Guarded([=] {
    if (microseconds >= 0) return kroKernelUsleep(microseconds);
    platform::Log("[LIBNET] usleep %d\n", microseconds);
    return net::kInvalid;
  });
}
