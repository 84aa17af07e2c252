#include "updater/core/upsrv.h"

#include <algorithm>
#include <new>

#include "base/mutex.h"
#include "base/no_destructor.h"
#include "base/text.h"
#include "platform/wait.h"
#include "updater/core/upsrv_core.h"
#include "updater/update/console.h"

using namespace kro::Updater;

namespace {

struct Start {
  base::Mutex lock;
  platform::Condition done;
};

Start& TheStart() {
  static base::NoDestructor<Start> start;
  return *start;
}

}  // namespace

int32_t kroUpsrvInitializeInt(void*) {
  const int32_t result = TheCore::Init([](UpsrvCore& core) {
    core.Start();
    return 0;
  });
  base::Lock hold(TheStart().lock);
  TheStart().done.NotifyAll();
  return result == kNoMemory ? kCannotCreate : result;
}

void kro::Updater::AwaitStart(platform::Deadline deadline) {
  Start& start = TheStart();
  base::Lock hold(start.lock);
  start.done.WaitUntil(start.lock, deadline, [] { return TheCore::Get() != nullptr; });
}

int32_t kroUpsrvTerminateInt() { return TheCore::Term(kNotInitialized); }

int32_t kroUpsrvUpdateCheckRegisterCallbackInt(KroUpsrvUpdateCheckCallback callback, void* argument,
                                               int32_t* handle) {
  return TheCore::With({handle}, [&](UpsrvCore& core) {
    if (callback == nullptr) return kBadArgument;
    const int32_t result = core.events().Register(callback, argument, handle);
    core.timer().Release();
    return result;
  });
}

int32_t kroUpsrvUpdateCheckUnregisterCallbackInt(int32_t handle) {
  return TheCore::With({}, [&](UpsrvCore& core) { return core.events().Unregister(handle); });
}

int32_t _kroUpsrvUpdateCheckUnregisterCallbackInt(const KroUpsrvUpdateCheckCallbackEvent* event) {
  return TheCore::With({event}, [&](UpsrvCore& core) {
    core.events().Deliver(*event);
    return 0;
  });
}

int32_t kroUpsrvUpdateCheckCreateHandlerInt(UpsrvUpdateChecker** handle) {
  return TheCore::With({handle}, [&](UpsrvCore&) {
    *handle = new (std::nothrow) UpsrvUpdateChecker;
    return 0;
  });
}

int32_t kroUpsrvUpdateCheckDestroyHandlerInt(UpsrvUpdateChecker* handle) {
  return TheCore::With({handle}, [&](UpsrvCore&) {
    delete handle;
    return 0;
  });
}

int32_t kroUpsrvUpdateCheckCancelInt(UpsrvUpdateChecker* handle) {
  return TheCore::With({handle}, [&](UpsrvCore&) {
    handle->cancellation.Cancel();
    return 0;
  });
}

int32_t kroUpsrvUpdateCheckDoCheckSystemInt(UpsrvUpdateChecker* handle,
                                            const KroUpsrvUpdateCheckParam* param,
                                            KroUpsrvUpdateCheckResult* result) {
  return TheCore::With({handle, param, result}, [&](UpsrvCore& core) {
    return core.DoCheckSystem(*handle, *param, result);
  });
}

int32_t kroUpsrvUpdateCheckDoCheckSystemForSettingsInt(UpsrvUpdateChecker* handle,
                                                       const KroUpsrvUpdateCheckParam* param,
                                                       KroUpsrvUpdateCheckResult* result) {
  return TheCore::With({handle, param, result}, [&](UpsrvCore& core) {
    *result = KRO_UPSRV_CHECK_RESULT_NONE;
    uint32_t version;
    const int32_t code = GetCurrentSdkVersion(&version);
    return code != 0 ? code : core.DoCheckSystem(*handle, *param, result);
  });
}

int32_t kroUpsrvUpdateCheckDoCheckGameInt(UpsrvUpdateChecker* handle,
                                          const KroUpsrvUpdateCheckGameUpdateParam* param,
                                          KroUpsrvUpdateCheckGameUpdateResult* result) {
  return TheCore::With({handle, param, result},
                       [&](UpsrvCore& core) { return core.DoCheckGame(*handle, *param, result); });
}

int32_t kroUpsrvUpdateCheckRequestCheckGameInt(const KroUpsrvUpdateCheckGameUpdateParam* param) {
  return TheCore::With({param},
                       [&](UpsrvCore& core) { return core.patch_cache().RequestCheck(*param); });
}

int32_t kroUpsrvUpdateCheckGetPackageInfoInt(UpsrvUpdateChecker* handle, int32_t index,
                                             KroUpsrvUpdateCheckGameUpdatePackageInfo* info) {
  return TheCore::With({handle, info}, [&](UpsrvCore&) {
    return handle->patch_checker ? handle->patch_checker->GetPackageInfo(index, info)
                                 : kBadArgument;
  });
}

int32_t kroUpsrvUpdateCheckGetUpdatelistURLInt(char* buffer, uint32_t size) {
  return TheCore::With({}, [&](UpsrvCore&) {
    if (buffer == nullptr || size == 0) return kBadCheckArgument;
    std::string url;
    const int32_t result = Checker::GetCdnUrl(&url);
    if (result == 0) base::CopyTerminated({buffer, std::min(size, 512u)}, url);
    return result;
  });
}

int32_t kroUpsrvGetNextUpdateDateTimeInt(KroRtcDateTime* date) {
  return TheCore::With({date}, [&](UpsrvCore& core) {
    const KroRtcTick moment = core.timer().next_check();
    return kroRtcSetTick(date, &moment);
  });
}

int32_t kroUpsrvUpdateAppdbForRyxInt() {
  return TheCore::With({}, [](UpsrvCore&) { return kNotSupported; });
}
