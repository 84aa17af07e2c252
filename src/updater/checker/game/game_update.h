// Asks the patch server, over HTTPS, whether an installed application has a newer patch.
//
// A handle serves one check: init, run, the packages by index, term. While the run waits for the
// network, another thread may abort or term it. Results: KRO_GAME_UPDATE_ERROR_* of
// events/updater_error.h; those of the settings and of the network pass through.
#pragma once

#include <cstdint>

#include "updater/events/records.h"
#include "updater/events/updater_error.h"

struct KroGameUpdateInitParamInternal {
  void* (*allocate)(uint32_t size);  // for the check's state and its packages
  void (*free)(void* block);
  uint32_t reserved;  // 0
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
  char title[128];  // these two are the newest package's
  char changeInfoUrl[256];
  uint32_t packageCount;
  uint32_t flags;  // KroGameUpdateFlag
};

class GameUpdateContext;
struct KroGameUpdateHandleInternal {
  GameUpdateContext* context;  // null after a failed init and after term
};

// Sends nothing yet. _ARGUMENT also when the deployment lacks "patch_host" or "patch_address_key".
int32_t kroGameUpdateInitInternal(const KroGameUpdateInitParamInternal* param,
                                  KroGameUpdateHandleInternal* handle);
// Writes `result` only when it succeeds. A second run does nothing and gives 0.
int32_t kroGameUpdateRunInternal(KroGameUpdateHandleInternal* handle,
                                 KroGameUpdateResultInternal* result);
// After the run. Index 0 is the lowest of the newer versions.
int32_t kroGameUpdateGetPkgInfoInternal(KroGameUpdateHandleInternal* handle, int32_t index,
                                        KroGameUpdatePkgInfo* info);
// The run gives _ABORTED, also one that has yet to begin.
int32_t kroGameUpdateAbortInternal(KroGameUpdateHandleInternal* handle);
// Aborts a run and waits for its end.
int32_t kroGameUpdateTermInternal(KroGameUpdateHandleInternal* handle);
