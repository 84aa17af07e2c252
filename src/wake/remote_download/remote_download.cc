#include "wake/remote_download/remote_download.h"

#include <string_view>

#include "base/text.h"
#include "platform/log.h"
#include "system/kernel/shutdown.h"
#include "yn_manager/service/yn_manager_hul.h"
#include "yn_push/service/yn_push.h"

namespace {

constexpr std::string_view kPrefix = "yn:service:remoteDownload:";

// The data of the boot request.
struct WakeRecord {
  int32_t user_id;
  char operation[32];
};
static_assert(sizeof(WakeRecord) == 36);

int32_t callback_id = -1;

// Logs the failure of `call`, and returns its result.
int32_t Reported(const char* call, int32_t result) {
  if (result < 0) platform::Log("[KroRyxCore] %s: 0x%x\n", call, result);
  return result;
}

void OnNotification(const KroYnPushAddress* to, const KroYnPushAddress*,
                    const KroYnPushDataType* data_type, const char*, uint32_t, void*) {
  WakeRecord record = {};
  if (Reported("kroYnManagerHulOnlineId2UserId",
               kroYnManagerHulOnlineId2UserId(&to->onlineId, &record.user_id)) < 0) {
    return;
  }
  const std::string_view order = data_type->data + kPrefix.size();
  if (!order.starts_with("new") && !order.starts_with("cancel")) return;
  base::CopyPadded(record.operation, order.starts_with("new") ? "add" : "cancel");
  Reported("kroKernelShutdownEx",
           kroKernelShutdownEx(KRO_KERNEL_SHUTDOWN_BOOT_MAIN, KRO_KERNEL_WAKEUP_REMOTE_DOWNLOAD,
                               sizeof record, &record));
}

}  // namespace

int32_t kroDrebRegisterPushNotificationCallback() {
  return Reported(
      "kroYnPushHulRegisterNotificationPacketCallback",
      kroYnPushHulRegisterNotificationPacketCallback(kPrefix.data(), KRO_YN_PUSH_MATCH_PREFIX,
                                                     OnNotification, nullptr, &callback_id));
}

int32_t kroDrebUnregisterPushNotificationCallback() {
  const int32_t result = kroYnPushHulUnregisterNotificationPacketCallback(callback_id);
  if (result >= 0) callback_id = -1;
  return Reported("kroYnPushHulUnregisterNotificationPacketCallback", result);
}
