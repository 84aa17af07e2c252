#include "shell/ryx_core/wek_core.h"

#include <iterator>

#include "platform/log.h"
#include "yn/ynext/memory/heap.h"
#include "yn_manager/service/yn_manager_hul.h"
#include "yn_push/service/yn_push.h"

namespace {

struct Call {
  const char* name;
  int32_t (*function)();
};

struct Step {
  Call start;
  Call undo;
};

int32_t EndPlatformLibrary() {
  kroYnArchTerm();
  return 0;
}

// The steps of the start. Two things decide their order: kroYnPushServiceInit must come before
// kroYnPushCoreStart, because the running push client accepts no handlers, and
// kroYnManagerHulInitSyncUsers must come after kroYnPushCoreInit, because the push client has to be
// told about the users.
constexpr Step kSteps[] = {
    {{"kroYnArchInit", kroYnArchInit}, {"kroYnArchTerm", EndPlatformLibrary}},
    {{"kroYnManagerHulInit", kroYnManagerHulInit}, {"kroYnManagerHulTerm", kroYnManagerHulTerm}},
    {{"kroYnPushCoreInit", kroYnPushCoreInit}, {"kroYnPushCoreTerm", kroYnPushCoreTerm}},
    {{"kroYnPushServiceInit", kroYnPushServiceInit},
     {"kroYnPushServiceTerm", kroYnPushServiceTerm}},
    {{"kroYnManagerHulInitSyncUsers", kroYnManagerHulInitSyncUsers}, {}},
    {{"kroYnPushCoreStart", kroYnPushCoreStart}, {"kroYnPushCoreStop", kroYnPushCoreStop}},
};

size_t steps_done = 0;

// Makes a call, and logs its failure.
int32_t Run(const char* caller, const Call& call) {
  const int32_t result = call.function();
  if (result < 0)
    platform::Log("[KroWekCore] %s() %s() failed. ret = 0x%08x \n", caller, call.name, result);
  return result;
}

}  // namespace

int32_t kroWekCoreInit() {
  for (; steps_done < std::size(kSteps); ++steps_done) {
    const Call& start = kSteps[steps_done].start;
    if (const int32_t result = Run("_kroWekCoreInit", start); result < 0) {
      platform::Log("[KroWekCore] kroWekCoreInit() Failed to init WekCore\n");
      kroWekCoreTerm();
      return result;
    }
    platform::Log("[KroWekCore] _kroWekCoreInit() %s() finished\n", start.name);
  }
  return 0;
}

int32_t kroWekCoreTerm() {
  while (steps_done > 0) {
    const Call& undo = kSteps[--steps_done].undo;
    if (undo.function != nullptr) Run("_kroWekCoreTerm", undo);
  }
  return 0;
}
