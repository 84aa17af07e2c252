#include "shell/ryx_core/monitor.h"

#include <cstdio>

#include "shell/ryx_core/libbym/libbym_api.h"

namespace {

// The peer may ask, but this system has nothing to answer.
int32_t kroBymCbFunc(KroBymCmdType, uint32_t, void*) { return 0; }

int32_t Logged(const char* step, int32_t result) {
  if (result != 0) printf("[KroRyxCore] %s: 0x%x\n", step, result);
  return result;
}

}  // namespace

int32_t bymInit() {
  static int32_t user_data;  // not used, but the channel insists on some
  if (const int32_t result = Logged("kroBymInit", kroBymInit(kroBymCbFunc, &user_data))) {
    return result;
  }
  return Logged("kroStart", kroBymStart());
}

int32_t bymTerm() {
  if (const int32_t result = Logged("kroBymStop", kroBymStop())) return result;
  return Logged("kroBymTerm", kroBymTerm());
}
