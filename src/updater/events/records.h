// The records of the update checks: what a caller asks, what the check answers, and the event that
// reports it.
#pragma once

#include <cstdint>

#include "system/rtc/rtc.h"

// What a system check has to find out: whether the update list requires an update at one of its
// levels, or whether it offers one at all.
enum KroUpsrvUpdateCheckForceLevel : int32_t {
  KRO_UPSRV_FORCE_LEVEL_NONE = 0,  // at this level no update is ever required
  KRO_UPSRV_FORCE_LEVEL_SYSTEM_0 = 1,
  KRO_UPSRV_FORCE_LEVEL_SYSTEM_1 = 2,
  KRO_UPSRV_FORCE_LEVEL_TITLE_1 = 3,    // required by SYSTEM_1 or by level 1 of the title
  KRO_UPSRV_FORCE_LEVEL_TITLE_2 = 4,    // required by SYSTEM_1 or by level 2 of the title
  KRO_UPSRV_FORCE_LEVEL_AVAILABLE = 5,  // offered
};

enum KroUpsrvUpdateCheckMode : int32_t {
  KRO_UPSRV_CHECK_MODE_FRESH = 0,
  KRO_UPSRV_CHECK_MODE_CACHED_OR_FRESH = 1,
  KRO_UPSRV_CHECK_MODE_CACHED = 2,
  KRO_UPSRV_CHECK_MODE_CLEAR_CACHE = 3,
  KRO_UPSRV_CHECK_MODE_DUMP_CACHE = 4,  // accepted only for games; does nothing
};

enum KroUpsrvUpdateCheckFlag : uint8_t {
  // In a system check: download even if the setting AutomaticDownload is off.
  KRO_UPSRV_CHECK_IGNORE_AUTO_DOWNLOAD = 1,
  // In a game's check, where the same bit means the opposite: download only if the setting
  // AutomaticDownload is on.
  KRO_UPSRV_CHECK_OBEY_AUTO_DOWNLOAD = 1,
  // Check even if the settings UpdateCheck or PatchCheck switch the check off.
  KRO_UPSRV_CHECK_NEVER_SKIP = 2,
  // Download what the check finds, unless it is answered from the cache.
  KRO_UPSRV_CHECK_DOWNLOAD = 4,
};

struct KroUpsrvUpdateCheckParam {
  KroUpsrvUpdateCheckForceLevel forceLevel;
  KroUpsrvUpdateCheckMode mode;
  char titleId[16];  // only for the levels TITLE_1 and TITLE_2
  uint8_t flags;
};

enum KroUpsrvUpdateCheckResult : int32_t {
  KRO_UPSRV_CHECK_RESULT_NOT_CACHED = -2,
  KRO_UPSRV_CHECK_RESULT_CACHE_CLEARED = -1,
  KRO_UPSRV_CHECK_RESULT_NONE = 0,
  KRO_UPSRV_CHECK_RESULT_UPDATE = 1,  // an update is available or required, whichever was asked
  // An update is required, but this console is a shop's demonstration unit, which gets no updates.
  KRO_UPSRV_CHECK_RESULT_WITHHELD = 2,
};

struct KroUpsrvUpdateCheckGameUpdateParam {
  uint8_t marker;  // not read
  char titleId[13];
  char appVersion[6];  // such as "01.05"
  char contentId[48];
  char patchTitleId[13];  // unless empty, patches are looked up under this id
  uint8_t reserved[3];
  uint32_t userValue;  // not read
  uint32_t flags;
  KroUpsrvUpdateCheckMode mode;
};

enum KroGameUpdateStatus : int32_t {
  KRO_GAME_UPDATE_NO_PATCH = 0,
  KRO_GAME_UPDATE_PATCH = 1,
  KRO_GAME_UPDATE_PATCH_NEEDS_SYSTEM_UPDATE = 2,
};

enum KroGameUpdateFlag : uint32_t {
  KRO_GAME_UPDATE_FLAG_MANDATORY = 0x2,  // also set if the server has no version file for the title
  KRO_GAME_UPDATE_FLAG_TEST = 0x10,      // the result is made up, because OnlineTestPatch is on
};

struct KroUpsrvUpdateCheckGameUpdateResult {
  KroGameUpdateStatus status;
  char latestVersion[6];
  char tagName[17];
  char title[128];          // of the newest package
  char changeInfoUrl[256];  // of the newest package
  uint32_t packageCount;
  uint32_t flags;
  uint32_t requiredSystemVersion;
  int32_t resultCode;  // 0, or why the check has failed
};

enum KroGameUpdatePkgType : int32_t {
  KRO_GAME_UPDATE_PKG_CUMULATIVE = 0,
  KRO_GAME_UPDATE_PKG_INCREMENTAL = 1,
};

struct KroGameUpdatePkgInfo {
  uint64_t size;
  uint8_t digest[32];
  char manifestUrl[256];
  uint8_t reserved[12];
  KroGameUpdatePkgType type;
};
using KroUpsrvUpdateCheckGameUpdatePackageInfo = KroGameUpdatePkgInfo;

enum KroUpsrvEventType : int32_t {
  KRO_UPSRV_EVENT_NEXT_CHECK = 1,
  KRO_UPSRV_EVENT_SYSTEM_CHECK = 2,
  KRO_UPSRV_EVENT_GAME_CHECK = 3,
};

// Fields that an event's type doesn't use are zero.
struct KroUpsrvUpdateCheckCallbackEvent {
  KroUpsrvEventType type;
  int32_t errorCode;
  int32_t result;  // of a system check: 1 if an update is available
  KroUpsrvUpdateCheckGameUpdateParam gameParam;
  KroUpsrvUpdateCheckGameUpdateResult gameResult;
  KroRtcTick nextCheckTime;
};

// Receives an event. It is called on the thread that runs the check, while no lock is held. If
// several threads run checks, it may be called on several threads at the same time.
using KroUpsrvUpdateCheckCallback = void (*)(const KroUpsrvUpdateCheckCallbackEvent* event,
                                             void* argument);
