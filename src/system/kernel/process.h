// The process and its system. Results: error.h.
#pragma once

#include <cstdint>

struct KroKernelSwVersion {
  uint32_t size;  // the caller's; not touched
  char versionString[28];
  uint32_t version;
};

int32_t kroKernelGetSystemSwVersion(KroKernelSwVersion* record);

// Names the calling thread.
int32_t kroKernelSetProcessName(const char* name);

// "/system_tmp/" and the first 31 characters of `name`. `path` has room for 44 bytes.
int32_t kroKernelGetIpcPath(const char* name, char* path);

// The layer's start-up, which the module table runs first: loads the settings. Always 0; a failed
// load shows in every later query of a setting.
int32_t kroKernelRyxInit();
