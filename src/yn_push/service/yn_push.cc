#include "yn_push/service/yn_push.h"

#include "base/scope_exit.h"
#include "yn_push/channel/memory.h"
#include "yn_push/channel/network.h"
#include "yn_push/channel/protocol.h"
#include "yn_push/core/ctl.h"
#include "yn_push/service/dispatcher.h"

using namespace kro::yn::push;

namespace {

constexpr uint32_t kHeapSize = 0x80000;

}  // namespace

int32_t kroYnPushCoreInit() {
  if (Ctl::GetInstance() != nullptr) return KRO_YN_PUSH_ERROR_ALREADY_INITIALIZED;
  if (const int32_t result = ChooseProtocolConfig(); result < 0) return result;
  if (const int32_t result = kroYnPushMemoryInit(kHeapSize); result < 0) return result;
  base::ScopeExit end_memory(kroYnPushMemoryTerm);
  if (const int32_t result = NetInit(); result < 0) return result;
  base::ScopeExit end_network(NetTerm);
  if (const int32_t result = InitCallout(); result < 0) return result;
  base::ScopeExit end_callout(TermCallout);
  if (const int32_t result = Ctl::InitInstance(); result < 0) return result;
  end_callout.Dismiss();
  end_network.Dismiss();
  end_memory.Dismiss();
  return 0;
}

int32_t kroYnPushCoreTerm() {
  if (Ctl::GetInstance() == nullptr) return KRO_YN_PUSH_ERROR_NOT_INITIALIZED;
  Ctl::DestroyInstance();
  TermCallout();
  NetTerm();
  kroYnPushMemoryTerm();
  return 0;
}

int32_t kroYnPushCoreStart() {
  Ctl* const ctl = Ctl::GetInstance();
  if (ctl == nullptr) return KRO_YN_PUSH_ERROR_NOT_INITIALIZED;
  return ctl->IsStarted() ? KRO_YN_PUSH_ERROR_ALREADY_STARTED : ctl->Start();
}

int32_t kroYnPushCoreStop() {
  Ctl* const ctl = Ctl::GetInstance();
  if (ctl == nullptr) return KRO_YN_PUSH_ERROR_NOT_INITIALIZED;
  ctl->Stop();
  return 0;
}

int32_t kroYnPushServiceInit() {
  return TheDispatcher::Init([](Dispatcher& dispatcher) { return dispatcher.Init(); });
}

int32_t kroYnPushServiceTerm() { return TheDispatcher::Term(KRO_YN_PUSH_ERROR_NOT_INITIALIZED); }

int32_t kroYnPushHulRegisterNotificationPacketCallback(
    const char* data_type, uint32_t flags, KroYnPushHulNotificationPacketCallback callback,
    void* argument, int32_t* callback_id) {
  return TheDispatcher::With({data_type, callback_id}, [&](Dispatcher& dispatcher) {
    return dispatcher.RegisterHulNotificationPacketCallback(data_type, flags, callback, argument,
                                                            callback_id);
  });
}

int32_t kroYnPushHulUnregisterNotificationPacketCallback(int32_t callback_id) {
  return TheDispatcher::With({}, [&](Dispatcher& dispatcher) {
    return dispatcher.UnregisterHulNotificationPacketCallback(callback_id);
  });
}
