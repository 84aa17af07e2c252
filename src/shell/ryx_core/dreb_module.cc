/*
 * Starts the transfer engine before registering for push notifications, and undoes the two steps
 * in reverse order. If the engine fails to start, its error is returned and registration is not
 * tried.
 */
#include "shell/ryx_core/dreb_module.h"

#include "dreb/engine/dreb.h"
#include "platform/log.h"
#include "wake/remote_download/remote_download.h"

int32_t drebInit() {
  const KroDrebInitParam param = {};
  if (const int32_t result = kroDrebInit(&param); result < 0) {
    platform::Log("[KroRyxCore] kroDrebInit: 0x%x\n", result);
    return result;
  }
  const int32_t result = kroDrebRegisterPushNotificationCallback();
  if (result < 0)
    platform::Log("[KroRyxCore] kroDrebRegisterPushNotificationCallback: 0x%x\n", result);
  return result;
}

int32_t drebTerm() {
  kroDrebUnregisterPushNotificationCallback();
  return kroDrebTerm();
}
