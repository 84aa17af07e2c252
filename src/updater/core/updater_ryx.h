// The module "Updater": starts the update service, and gives its events to one client in the form
// that the monitor channel sends. While there is no client, the last ten wait.
// Safe from any thread.
#pragma once

#include <cstdint>

#include "updater/events/records.h"
#include "updater/events/updater_error.h"

// The monitor channel sends these bytes as they are. What an event doesn't use is zero.
struct KroUpdaterRyxCallbackEvent {
  KroUpsrvEventType type;
  int32_t size;
  int32_t error_code;
  int32_t result;     // 1 if a system update is available; of a game, its KroGameUpdateStatus
  char datetime[32];  // of the next check: RFC 2822, in local time
  char title_id[13];
  char app_ver[6];
  uint8_t reserved[61];
};
static_assert(sizeof(KroUpdaterRyxCallbackEvent) == 128);

// Runs under the module's lock, so events come one by one; it must not call the module.
using KroUpdaterRyxCallback = void (*)(KroUpdaterRyxCallbackEvent event, void* argument);

// Rows of the module table. The end leaves the update service running.
int32_t kroUpdaterRyxInit();
int32_t kroUpdaterRyxTerm();

// The events that wait are delivered before it returns. kBadParameter for a null pointer, kRefused
// for a second client.
int32_t kroUpdaterRyxRegisterCallback(KroUpdaterRyxCallback callback, void* argument,
                                      int32_t* handle);
// When it returns, the callback runs no more. kBadParameter for an unknown handle.
int32_t kroUpdaterRyxUnregisterCallback(int32_t handle);
