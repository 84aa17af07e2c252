/*
 * Starts and ends the input and output halves of the monitor channel as one unit, with a single
 * flag to reject a repeated start or stop. Reports do not consult that flag: they go straight to
 * the output queue, which refuses them itself while it is closed.
 */
#include "shell/ryx_core/libbym/libbym_api.h"

#include "shell/ryx_core/libbym/libbym_debug.h"
#include "shell/ryx_core/libbym/libbym_input.h"
#include "shell/ryx_core/libbym/libbym_output.h"

namespace {

bool initialized = false;

}  // namespace

int32_t kroBymInit(KroBymCallback callback, void* userData) {
  if (initialized) {
    BYM_ERROR("LibBym CORE is already initialized\n");
    return KRO_BYM_ERROR_INITIALIZED;
  }
  if (callback == nullptr || userData == nullptr) {
    BYM_ERROR("invalid parameter\n");
    return KRO_BYM_ERROR_ARGUMENT;
  }
  // The input thread runs from here on, so the callback may be called before this function
  // returns.
  if (const int32_t result = bymInputInit(callback, userData); result != 0) {
    BYM_ERROR("bymInputInit failed (0x%08x)\n", result);
    return result;
  }
  if (const int32_t result = bymOutputInit(); result != 0) {
    BYM_ERROR("bymOutputInit failed (0x%08x)\n", result);
    // Without this, a failed start would leave the input thread running and calling the callback.
    bymInputTerm();
    return result;
  }
  initialized = true;
  return 0;
}

int32_t kroBymTerm() {
  if (!initialized) {
    BYM_ERROR("libKroRyxCoreMonitor has not been initialized yet\n");
    return KRO_BYM_ERROR_NOT_INITIALIZED;
  }
  bymInputTerm();
  bymOutputTerm();
  initialized = false;
  return 0;
}

int32_t kroBymStart() { return 0; }

int32_t kroBymStop() { return 0; }

int32_t kroBymReport(int32_t type, const void* data, int32_t size) {
  // The size is tested while it is still signed, because -1 would become a huge length as size_t.
  if (data == nullptr || size <= 0) return KRO_BYM_ERROR_ARGUMENT;
  return bymOutputReport(type, {static_cast<const uint8_t*>(data), static_cast<size_t>(size)});
}
