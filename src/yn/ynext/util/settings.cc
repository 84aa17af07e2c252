#include "yn/ynext/util/settings.h"

#include <cstdio>
#include <cstring>

#include "base/mutex.h"
#include "base/text.h"
#include "system/kernel/process.h"
#include "system/regmgr/regmgr.h"

namespace {

constexpr size_t kVersionSize = 8;

base::Mutex environment_mutex;
bool environment_known GUARDED_BY(environment_mutex) = false;
char environment[KRO_YN_ENV_NAME_SIZE] GUARDED_BY(environment_mutex);

}  // namespace

int32_t kroYnUtilGetEnv(char name[KRO_YN_ENV_NAME_SIZE]) {
  if (name == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  base::Lock hold(environment_mutex);
  int32_t result = 0;
  if (!environment_known) {
    result = kroRegMgrGetStr(setting::kOnlineEnvironment, environment, sizeof(environment));
    environment_known = result >= 0;
  }
  base::CopyTerminated({name, KRO_YN_ENV_NAME_SIZE},
                       environment_known ? base::FieldText(environment) : "");
  return result;
}

int32_t kroYnUtilGetSystemLanguage(int32_t* language) {
  if (language == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  return kroRegMgrGetInt(setting::kSystemLanguage, language);
}

int32_t kroYnUtilGetYnDebug() { return IntegerSetting(setting::kOnlineDebug).value_or(0) != 0; }
int32_t kroYnUtilGetYnTestPatch() {
  return IntegerSetting(setting::kOnlineTestPatch).value_or(0) != 0;
}

int32_t kroYnUtilGetDbgCommerce(int32_t* value) {
  if (value == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  *value = 0;
  return 0;
}

int32_t kroYnUtilGetDateSetAuto() { return 0; }

int32_t kroYnGetSdkVersion(char text[kVersionSize]) {
  memset(text, 0, kVersionSize);
  KroKernelSwVersion record{sizeof(record), {}, 0};
  if (const int32_t result = kroKernelGetSystemSwVersion(&record); result < 0) return result;
  const auto decimal = [](uint8_t digits) { return (digits >> 4) * 10 + (digits & 0xf); };
  snprintf(text, kVersionSize, "%d.%02d", decimal(record.version >> 24),
           decimal(record.version >> 16));
  return 0;
}

int32_t kroYnGetNavSdkVersion(char text[kVersionSize]) {
  base::CopyTerminated({text, kVersionSize}, "00.82");
  return 0;
}
