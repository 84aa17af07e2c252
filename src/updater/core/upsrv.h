// The update service: checks for system updates and for the patches of games.
//
// A check needs a handle, runs on the caller's thread and may wait for the network. A handle serves
// one check at a time; any other thread may cancel it. All else is safe from any thread.
//
// Results: events/updater_error.h. Every call gives kNotInitialized before the start, and then
// kBadArgument for a null pointer or an unknown mode.
#pragma once

#include <cstdint>

#include "updater/events/records.h"
#include "updater/events/updater_error.h"

// Settings, clock, power control, JSON and the transfer engine are started before. Without the
// engine, checks work but nothing is ever downloaded. The daily checks begin when a callback has
// been registered.
int32_t kroUpsrvInitializeInt(void* unused);
int32_t kroUpsrvTerminateInt();

// There is room for one callback: kRefused for a second.
int32_t kroUpsrvUpdateCheckRegisterCallbackInt(KroUpsrvUpdateCheckCallback callback, void* argument,
                                               int32_t* handle);
int32_t kroUpsrvUpdateCheckUnregisterCallbackInt(int32_t handle);
// Whatever its name says: hands the event to the callback, if there is one.
int32_t _kroUpsrvUpdateCheckUnregisterCallbackInt(const KroUpsrvUpdateCheckCallbackEvent* event);

struct UpsrvUpdateChecker;
// Without memory the result is 0 all the same, and the handle null.
int32_t kroUpsrvUpdateCheckCreateHandlerInt(UpsrvUpdateChecker** handle);
int32_t kroUpsrvUpdateCheckDestroyHandlerInt(UpsrvUpdateChecker* handle);
// Ends the check that runs; every later one gives kHandleCanceled.
int32_t kroUpsrvUpdateCheckCancelInt(UpsrvUpdateChecker* handle);

// Asks the update list, which is cached for a day unless it keeps every user from signing in. Every
// fetch, a failed one too, is told as an event; answers from the cache are silent. NEVER_SKIP does
// not go with a mode that reads the cache.
int32_t kroUpsrvUpdateCheckDoCheckSystemInt(UpsrvUpdateChecker* handle,
                                            const KroUpsrvUpdateCheckParam* param,
                                            KroUpsrvUpdateCheckResult* result);
// The same, if the version of the system software can be read.
int32_t kroUpsrvUpdateCheckDoCheckSystemForSettingsInt(UpsrvUpdateChecker* handle,
                                                       const KroUpsrvUpdateCheckParam* param,
                                                       KroUpsrvUpdateCheckResult* result);

// Asks the title's version file. A check that fails returns 0: its code is in `resultCode` and in
// the event. Results are cached for good, failures too, but without their texts and packages.
int32_t kroUpsrvUpdateCheckDoCheckGameInt(UpsrvUpdateChecker* handle,
                                          const KroUpsrvUpdateCheckGameUpdateParam* param,
                                          KroUpsrvUpdateCheckGameUpdateResult* result);
// Leaves a fresh check to a thread of the service. kTooManyRequests when 64 titles wait.
int32_t kroUpsrvUpdateCheckRequestCheckGameInt(const KroUpsrvUpdateCheckGameUpdateParam* param);
// Of the game check that was the handle's last; index 0 is the lowest version.
int32_t kroUpsrvUpdateCheckGetPackageInfoInt(UpsrvUpdateChecker* handle, int32_t index,
                                             KroUpsrvUpdateCheckGameUpdatePackageInfo* info);

// The address of the region's list, whatever the settings put in its place. kBadCheckArgument
// without a buffer.
int32_t kroUpsrvUpdateCheckGetUpdatelistURLInt(char* buffer, uint32_t size);
// In local time; the first moment of the year 1 while none is chosen.
int32_t kroUpsrvGetNextUpdateDateTimeInt(KroRtcDateTime* date);
// kNotSupported: it is the main system that writes the file of played titles.
int32_t kroUpsrvUpdateAppdbForRyxInt();
