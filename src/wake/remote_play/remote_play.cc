#include "wake/remote_play/remote_play.h"

#include <atomic>

#include "common_lib/frame/event_flag.h"
#include "common_lib/frame/instance.h"
#include "platform/log.h"
#include "platform/named_thread.h"
#include "system/kernel/shutdown.h"
#include "system/user_service/user_service.h"
#include "yn_manager/service/yn_manager_hul.h"
#include "yn_push/service/yn_push.h"

// Logs an error with an empty line after it.
#define LOG_ERROR(format, result) \
  platform::LogError("[ERROR][%s L.%d]: " format "\n\n", __FILE_NAME__, __LINE__, result)

namespace {

class RemotePlay {
 public:
  int32_t Start() {
    int32_t result = thread_.Start(nullptr, [this] { Run(); });
    if (result != 0) {
      LOG_ERROR("[KroRyxCore] pthread_create() failed (0x%08x)", result);
      return YN_PUSH_RCV_ERROR_NO_THREAD;
    }
    result = kroYnPushHulRegisterNotificationPacketCallback(
        "yn:service:wakeup:velmo", KRO_YN_PUSH_MATCH_EXACT, OnNotification, this, &callback_id_);
    if (result < 0) {
      LOG_ERROR("[KroRyxCore] kroYnPushHulRegisterNotificationPacketCallback() failed (0x%08x)",
                result);
    }
    return 0;
  }

  void Terminate() {
    kroYnPushHulUnregisterNotificationPacketCallback(callback_id_);
    events_.Set(kStop);
    thread_.Join();
  }

 private:
  static constexpr uint64_t kStop = 1;
  static constexpr uint64_t kWake = 2;

  static void OnNotification(const KroYnPushAddress* to, const KroYnPushAddress*,
                             const KroYnPushDataType*, const char*, uint32_t, void* self) {
    static_cast<RemotePlay*>(self)->Wake(to->onlineId);
  }

  void Wake(const KroYnOnlineId& online_id) {
    if (user_id_ != kNoUser) return;
    int32_t user_id;
    if (const int32_t result = kroYnManagerHulOnlineId2UserId(&online_id, &user_id); result < 0) {
      LOG_ERROR("kroYnManagerHulOnlineId2UserId() failed. ret = 0x%08x", result);
      return;
    }
    user_id_ = user_id;
    events_.Set(kWake);
  }

  void Run() {
    while (events_.Wait(kStop | kWake) && events_.Take(kStop | kWake) == kWake) {
      const int32_t user_id = user_id_;
      const int32_t result = kroKernelShutdownEx(
          KRO_KERNEL_SHUTDOWN_BOOT_MAIN, KRO_KERNEL_WAKEUP_REMOTE_PLAY, sizeof user_id, &user_id);
      if (result >= 0) continue;
      user_id_ = kNoUser;
      LOG_ERROR("[KroRyxCore] kroKernelShutdownEx failed (0x%08x)", result);
    }
  }

  // The user for whom a boot is requested. The callback sets it, and it is cleared only if the boot
  // request is refused.
  std::atomic<int32_t> user_id_ = kNoUser;
  int32_t callback_id_ = 0;
  frame::EventFlag events_;
  platform::Thread thread_;
};

using Module =
    frame::Instance<RemotePlay, frame::Refusals{
                                    .not_initialized = YN_PUSH_RCV_ERROR_NOT_STARTED,
                                    .already_initialized = YN_PUSH_RCV_ERROR_ALREADY_STARTED,
                                    .null_pointer = 0,
                                    .no_memory = YN_PUSH_RCV_ERROR_NO_THREAD,
                                }>;

}  // namespace

int32_t ynPushRcvInit() {
  return Module::Init([](RemotePlay& module) { return module.Start(); });
}

int32_t ynPushRcvTerm() {
  const int32_t result = Module::Term(YN_PUSH_RCV_ERROR_NOT_STARTED);
  if (result < 0) LOG_ERROR("[KroRyxCore] %s has not been initialized yet", "YnPushReceive");
  return result;
}
