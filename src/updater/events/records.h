// What an update check is asked, what it answers, and the event that tells of it.
#pragma once

#include <cstdint>

#include "system/rtc/rtc.h"

// What a system check wants to know: whether the update list requires an update at one of its
// levels, or just offers one.
enum KroUpsrvUpdateCheckForceLevel : int32_t {
  KRO_UPSRV_FORCE_LEVEL_NONE = 0,  // never required
  KRO_UPSRV_FORCE_LEVEL_SYSTEM_0 = 1,
  KRO_UPSRV_FORCE_LEVEL_SYSTEM_1 = 2,
  KRO_UPSRV_FORCE_LEVEL_TITLE_1 = 3,  // these two: the system's level 1, or the title's own
  KRO_UPSRV_FORCE_LEVEL_TITLE_2 = 4,
  KRO_UPSRV_FORCE_LEVEL_AVAILABLE = 5,
};

enum KroUpsrvUpdateCheckMode : int32_t {
  KRO_UPSRV_CHECK_MODE_FRESH = 0,
  KRO_UPSRV_CHECK_MODE_CACHED_OR_FRESH = 1,
  KRO_UPSRV_CHECK_MODE_CACHED = 2,
  KRO_UPSRV_CHECK_MODE_CLEAR_CACHE = 3,
  KRO_UPSRV_CHECK_MODE_DUMP_CACHE = 4,  // for games only; prints nothing
};

enum KroUpsrvUpdateCheckFlag : uint8_t {
  KRO_UPSRV_CHECK_IGNORE_AUTO_DOWNLOAD = 1,  // download whatever the setting AutomaticDownload says
  KRO_UPSRV_CHECK_OBEY_AUTO_DOWNLOAD = 1,    // in a game's check the same bit means the opposite
  KRO_UPSRV_CHECK_NEVER_SKIP = 2,            // whatever the settings UpdateCheck and PatchCheck say
  KRO_UPSRV_CHECK_DOWNLOAD = 4,              // have what a fresh check finds downloaded
};

struct KroUpsrvUpdateCheckParam {
  KroUpsrvUpdateCheckForceLevel forceLevel;
  KroUpsrvUpdateCheckMode mode;
  char titleId[16];  // for the title levels
  uint8_t flags;
};

enum KroUpsrvUpdateCheckResult : int32_t {
  KRO_UPSRV_CHECK_RESULT_NOT_CACHED = -2,
  KRO_UPSRV_CHECK_RESULT_CACHE_CLEARED = -1,
  KRO_UPSRV_CHECK_RESULT_NONE = 0,
  KRO_UPSRV_CHECK_RESULT_UPDATE = 1,    // available or required, as was asked
  KRO_UPSRV_CHECK_RESULT_WITHHELD = 2,  // required, but a shop's demonstration unit takes none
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
  KRO_GAME_UPDATE_FLAG_MANDATORY = 0x2,  // also when the server has no version file to give
  KRO_GAME_UPDATE_FLAG_TEST = 0x10,
};

struct KroUpsrvUpdateCheckGameUpdateResult {
  KroGameUpdateStatus status;
  char latestVersion[6];
  char tagName[17];
  char title[128];  // these two are the newest package's
  char changeInfoUrl[256];
  uint32_t packageCount;
  uint32_t flags;
  uint32_t requiredSystemVersion;
  int32_t resultCode;  // how the check itself has ended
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

// What an event's type doesn't use is zero.
struct KroUpsrvUpdateCheckCallbackEvent {
  KroUpsrvEventType type;
  int32_t errorCode;
  int32_t result;  // of a system check: 1 if an update is available
  KroUpsrvUpdateCheckGameUpdateParam gameParam;
  KroUpsrvUpdateCheckGameUpdateResult gameResult;
  KroRtcTick nextCheckTime;
};

// Runs on the thread that made the check, under no lock; on several at once, if they do.
using KroUpsrvUpdateCheckCallback = void (*)(const KroUpsrvUpdateCheckCallbackEvent* event,
                                             void* argument);
