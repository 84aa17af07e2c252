// Functions about the process itself and the system software. They return the results that error.h
// describes.
#pragma once

#include <cstdint>

// The version of the system software that is running: 1.610.001. Versions are numbers with one
// hexadecimal digit for each decimal one: two before the first dot, and three after each dot.
constexpr uint32_t kRunningVersion = 0x01610001;

struct KroKernelSwVersion {
  uint32_t size;           // for the caller's use; nothing here reads or changes it
  char versionString[28];  // " 1.610.001"
  uint32_t version;        // kRunningVersion
};

// Reads the version of the system software that is running, even if the setting
// SystemSoftwareVersion has another value.
int32_t kroKernelGetSystemSwVersion(KroKernelSwVersion* record);

// Despite its name, it names the calling thread.
int32_t kroKernelSetProcessName(const char* name);

// Makes the path of a socket by which processes talk to each other: "/system_tmp/" and the first 31
// characters of `name`. `path` must have room for 44 bytes.
int32_t kroKernelGetIpcPath(const char* name, char* path);

// Loads the settings (regmgr/regmgr.h). The module table calls this before all other modules start.
// Always returns 0: if the settings can't be loaded, reading any of them fails later.
int32_t kroKernelRyxInit();
