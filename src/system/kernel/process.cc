#include "system/kernel/process.h"

#include <pthread.h>

#include <cstdio>
#include <span>

#include "base/text.h"
#include "platform/thread.h"
#include "system/kernel/error.h"
#include "system/regmgr/regmgr.h"

int32_t kroKernelGetSystemSwVersion(KroKernelSwVersion* record) {
  if (record == nullptr) return kroKernelError(platform::kInvalid);
  int32_t stored;
  if (kroRegMgrGetInt(setting::kSystemSoftwareVersion, &stored) != 0) {
    return kroKernelError(platform::kNotConfigured);
  }
  char text[sizeof record->versionString];
  snprintf(text, sizeof text, "%2x.%03x.%03x", kRunningVersion >> 24, kRunningVersion >> 12 & 0xfff,
           kRunningVersion & 0xfff);
  base::CopyTerminated(record->versionString, text);
  record->version = kRunningVersion;
  return 0;
}

int32_t kroKernelSetProcessName(const char* name) {
  if (name == nullptr) return kroKernelError(platform::kBadAddress);
  platform::SetThreadName(pthread_self(), name);
  return 0;
}

int32_t kroKernelGetIpcPath(const char* name, char* path) {
  if (name == nullptr || path == nullptr) return kroKernelError(platform::kInvalid);
  constexpr size_t kRoom = 44;
  snprintf(path, kRoom, "/system_tmp/%.31s", name);
  return 0;
}

int32_t kroKernelRyxInit() {
  kroRegMgrModuleStart();
  return 0;
}
