/*
 * Forwards network and updater events to the monitor channel. Each event is logged as text, then
 * handed to kroBymReport as the bytes of its record. bymInit opens the channel before it registers
 * the event callbacks, so that the first event already finds an open queue, and bymTerm removes
 * the callbacks before it closes the channel.
 */
#include "shell/ryx_core/monitor.h"

#include "net/netctl/ryx_callback.h"
#include "platform/log.h"
#include "shell/ryx_core/libbym/libbym_api.h"
#include "updater/core/updater_ryx.h"

namespace {

// The handles of the callbacks. The monitor channel also gets this object as the argument of its
// callback, because it refuses a null pointer.
struct {
  // Both handles are filled in by the registrations in bymInit, and bymTerm needs them to
  // unregister.
  int32_t network_handle;
  int32_t updater_handle;
} glue;

// Answers the commands of the monitor channel. This system has no answer to any of them.
int32_t kroBymCbFunc(KroBymCmdType, uint32_t, void*) { return 0; }

// Sends the record exactly as it lies in memory, so a change to its fields also changes the report
// that readers decode. A record larger than 256 bytes is refused. A failure is only logged, and
// the event is not sent again: with a full queue, the result -8 is logged as 0xfffffff8.
void Report(KroBymReportType type, const auto& event) {
  const int32_t result = kroBymReport(type, &event, sizeof event);
  if (result < 0) platform::Log("kroBymReport(0x%08x)\n", result);
}

void _libnetctlEventCbFunc(KroNetCtlRyxCallbackEvent event, void*) {
  platform::Log("[LibnetCallback] ryx callback eventType=%d, errorCode=0x%x, ipAdderess=%s\n",
                event.eventType, event.errorCode, event.ipAddress);
  Report(KRO_BYM_REPORT_NETWORK, event);
}

void _updaterEventCbFunc(KroUpdaterRyxCallbackEvent event, void*) {
  platform::Log(
      "[UpdaterCallback] ryx callback Type=%d, size=%d, error_code=%#x, result=%d, datetime='%s', "
      "title_id='%s', app_ver='%s'\n",
      event.type, event.size, event.error_code, event.result, event.datetime, event.title_id,
      event.app_ver);
  Report(KRO_BYM_REPORT_UPDATER, event);
}

// Hands the result back unchanged, so that a caller can log a step and test it in one expression.
int32_t Logged(const char* step, int32_t result) {
  if (result != 0) platform::Log("[KroRyxCore] %s: 0x%x\n", step, result);
  return result;
}

}  // namespace

int32_t bymInit() {
  int32_t result = Logged("kroBymInit", kroBymInit(kroBymCbFunc, &glue));
  if (result != 0) return result;
  result =
      Logged("kroNetCtlRegisterCallbackRyx",
             kroNetCtlRegisterCallbackRyx(_libnetctlEventCbFunc, nullptr, &glue.network_handle));
  if (result != 0) return result;
  result =
      Logged("kroUpdaterRyxRegisterCallback",
             kroUpdaterRyxRegisterCallback(_updaterEventCbFunc, nullptr, &glue.updater_handle));
  if (result != 0) return result;
  return Logged("kroStart", kroBymStart());
}

int32_t bymTerm() {
  kroNetCtlUnregisterCallbackRyx(glue.network_handle);
  kroUpdaterRyxUnregisterCallback(glue.updater_handle);
  if (const int32_t result = Logged("kroBymStop", kroBymStop())) return result;
  return Logged("kroBymTerm", kroBymTerm());
}
