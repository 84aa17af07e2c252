// Asks the patch server, over HTTPS, whether an installed application has a newer patch.
//
// A handle serves one check: init, run, get the packages by index, term. While the run waits for
// the network, another thread may call abort or term.
//
// The functions return KRO_GAME_UPDATE_ERROR_* (events/updater_error.h), and the codes of the
// settings and the network unchanged.
#pragma once

#include <cstdint>

#include "updater/events/records.h"
#include "updater/events/updater_error.h"

struct KroGameUpdateInitParamInternal {
  void* (*allocate)(uint32_t size);  // returns memory for the check and its packages
  void (*free)(void* block);
  uint32_t reserved;  // must be 0
  char titleId[13];
  char appVersion[6];  // such as "01.05", or empty
  char contentId[48];
  uint32_t systemVersion;
  char patchTitleId[13];  // unless empty, patches are looked up under this id
  uint32_t userValue;     // not read
};

struct KroGameUpdateResultInternal {
  KroGameUpdateStatus status;
  char latestVersion[6];
  uint32_t requiredSystemVersion;
  char tagName[17];
  char title[128];          // of the newest package
  char changeInfoUrl[256];  // of the newest package
  uint32_t packageCount;
  uint32_t flags;  // bits of KroGameUpdateFlag
};

class GameUpdateContext;
struct KroGameUpdateHandleInternal {
  GameUpdateContext* context;  // null after a failed init and after term
};

// Prepares the check, but sends nothing yet. Returns KRO_GAME_UPDATE_ERROR_ARGUMENT for a wrong
// parameter, and also if device.conf has no "patch_host" or "patch_address_key".
int32_t kroGameUpdateInitInternal(const KroGameUpdateInitParamInternal* param,
                                  KroGameUpdateHandleInternal* handle);
// Runs the check. It writes `result` only if it succeeds. After the check a second run does nothing
// and returns 0.
int32_t kroGameUpdateRunInternal(KroGameUpdateHandleInternal* handle,
                                 KroGameUpdateResultInternal* result);
// Stores in `info` one of the packages that the run has found. Index 0 is the lowest of the newer
// versions.
int32_t kroGameUpdateGetPkgInfoInternal(KroGameUpdateHandleInternal* handle, int32_t index,
                                        KroGameUpdatePkgInfo* info);
// Makes the run return KRO_GAME_UPDATE_ERROR_ABORTED, even if it has not begun yet.
int32_t kroGameUpdateAbortInternal(KroGameUpdateHandleInternal* handle);
// Ends the handle. If a run is under way, it is aborted, and the call waits for its end.
int32_t kroGameUpdateTermInternal(KroGameUpdateHandleInternal* handle);
