// The module "Updater". It starts the update service, and hands the service's events to one client
// in the form in which the monitor channel sends them. While there is no client, it keeps the last
// ten events. Any thread may call it.
#pragma once

#include <cstdint>

#include "updater/events/records.h"
#include "updater/events/updater_error.h"

// An event. The monitor channel sends its bytes as they are. Fields that an event doesn't use are
// zero.
struct KroUpdaterRyxCallbackEvent {
  KroUpsrvEventType type;
  int32_t size;
  int32_t error_code;
  int32_t result;     // system check: 1 if an update is available; game check: KroGameUpdateStatus
  char datetime[32];  // the time of the next check, as in RFC 2822, in local time
  char title_id[13];
  char app_ver[6];
  uint8_t reserved[61];
};
static_assert(sizeof(KroUpdaterRyxCallbackEvent) == 128);

// Receives the events one by one. The module's lock is held meanwhile, so the callback must not
// call the module.
using KroUpdaterRyxCallback = void (*)(KroUpdaterRyxCallbackEvent event, void* argument);

// Starts the module and the update service. The module table calls it.
int32_t kroUpdaterRyxInit();
// Ends the module. The update service keeps running.
int32_t kroUpdaterRyxTerm();

// Registers the client. Before the function returns, it calls the callback for each event that was
// kept. Returns kBadParameter for a null pointer, and kRefused if there is a client already.
int32_t kroUpdaterRyxRegisterCallback(KroUpdaterRyxCallback callback, void* argument,
                                      int32_t* handle);
// Removes the client. If its callback is running, the function waits for it. Returns kBadParameter
// for an unknown handle.
int32_t kroUpdaterRyxUnregisterCallback(int32_t handle);
