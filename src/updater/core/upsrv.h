// The update service: it checks for updates of the system software and for patches of games.
//
// A check needs a handle. It runs on the caller's thread and may wait for the network. A handle
// serves one check at a time; meanwhile any other thread may cancel it. All other functions may be
// called from any thread.
//
// The results are those of events/updater_error.h. Every function returns kNotInitialized before
// the service is started, and kBadArgument for a null pointer or an unknown mode.
#pragma once

#include <cstdint>

#include "platform/clock.h"
#include "updater/events/records.h"
#include "updater/events/updater_error.h"

// Starts the service. The settings, the clock, power control, the JSON library and the transfer
// engine must already be running. Without the engine the checks work, but nothing is ever
// downloaded. The daily checks begin when a callback is registered.
int32_t kroUpsrvInitializeInt(void* unused);
int32_t kroUpsrvTerminateInt();

namespace kro::Updater {

// Waits until the service is started or the deadline has passed. Code that needs the service, but
// may run before it is started, calls this first.
void AwaitStart(platform::Deadline deadline);

}  // namespace kro::Updater

// Registers the callback that receives the service's events. There can be only one: a second one is
// refused with kRefused.
int32_t kroUpsrvUpdateCheckRegisterCallbackInt(KroUpsrvUpdateCheckCallback callback, void* argument,
                                               int32_t* handle);
int32_t kroUpsrvUpdateCheckUnregisterCallbackInt(int32_t handle);
// Despite its name it unregisters nothing: it hands an event to the registered callback, if there
// is one.
int32_t _kroUpsrvUpdateCheckUnregisterCallbackInt(const KroUpsrvUpdateCheckCallbackEvent* event);

struct UpsrvUpdateChecker;
// Makes a handle for checks. If there is no memory, the function still returns 0, and the handle is
// null.
int32_t kroUpsrvUpdateCheckCreateHandlerInt(UpsrvUpdateChecker** handle);
int32_t kroUpsrvUpdateCheckDestroyHandlerInt(UpsrvUpdateChecker* handle);
// Ends the check that is running with this handle. Every later check with it returns
// kHandleCanceled.
int32_t kroUpsrvUpdateCheckCancelInt(UpsrvUpdateChecker* handle);

// Finds out from the update list whether a system update is required or available. The list is
// cached for a day, unless it requires this console to update. Such a list keeps users from signing
// in, and a forged one must not do that for a whole day.
//
// Each fetch of the list is reported as an event, even if it fails. An answer from the cache is not
// reported. The flag NEVER_SKIP can't be combined with a mode that reads the cache.
int32_t kroUpsrvUpdateCheckDoCheckSystemInt(UpsrvUpdateChecker* handle,
                                            const KroUpsrvUpdateCheckParam* param,
                                            KroUpsrvUpdateCheckResult* result);
// Makes the same check as kroUpsrvUpdateCheckDoCheckSystemInt, but fails if the version of the
// installed system software can't be read.
int32_t kroUpsrvUpdateCheckDoCheckSystemForSettingsInt(UpsrvUpdateChecker* handle,
                                                       const KroUpsrvUpdateCheckParam* param,
                                                       KroUpsrvUpdateCheckResult* result);

// Finds out from a title's version file whether there is a newer patch. Returns 0 even if the check
// has failed; the error is in `resultCode` and in the event. Every result, even a failure, is
// cached until it is cleared, but without its texts and packages.
int32_t kroUpsrvUpdateCheckDoCheckGameInt(UpsrvUpdateChecker* handle,
                                          const KroUpsrvUpdateCheckGameUpdateParam* param,
                                          KroUpsrvUpdateCheckGameUpdateResult* result);
// Leaves the check for a newer patch to a thread of the service, and returns at once. Returns
// kTooManyRequests if 64 titles are waiting.
int32_t kroUpsrvUpdateCheckRequestCheckGameInt(const KroUpsrvUpdateCheckGameUpdateParam* param);
// Stores in `info` a package that the handle's last check has found. Index 0 is the lowest version.
// Returns kBadArgument if the last check wasn't one for patches.
int32_t kroUpsrvUpdateCheckGetPackageInfoInt(UpsrvUpdateChecker* handle, int32_t index,
                                             KroUpsrvUpdateCheckGameUpdatePackageInfo* info);

// Stores in `buffer` the address of the region's update list, even if the settings name another
// one. Returns kBadCheckArgument if there is no buffer.
int32_t kroUpsrvUpdateCheckGetUpdatelistURLInt(char* buffer, uint32_t size);
// Reads the time of the next daily check, in local time. As long as no time has been chosen, that
// is the first moment of the year 1.
int32_t kroUpsrvGetNextUpdateDateTimeInt(KroRtcDateTime* date);
// Always returns kNotSupported: the main system writes the file of played titles, not this process.
int32_t kroUpsrvUpdateAppdbForRyxInt();
