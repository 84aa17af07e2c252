// What the online clients need to know about the console. If a setting can't be read, the result is
// a code of system/regmgr/. For a null pointer, it is KRO_YN_ERROR_INVALID_ARGUMENT; only the
// functions for versions don't check their pointer. This process calls only kroYnUtilGetEnv; the
// rest is for other programs.
#pragma once

#include <cstdint>

#include "yn/ynext/yn_error.h"

constexpr uint32_t KRO_YN_ENV_NAME_SIZE = 17;

// Reads the name of the service environment that this console uses, such as "yn". It always ends
// with a NUL.
int32_t kroYnUtilGetEnv(char name[KRO_YN_ENV_NAME_SIZE]);
int32_t kroYnUtilGetSystemLanguage(int32_t* language);

// Returns 1 if the setting for debugging the online clients is on, and otherwise 0.
int32_t kroYnUtilGetYnDebug();
// Returns 1 if the setting for test patches is on, and otherwise 0.
int32_t kroYnUtilGetYnTestPatch();

// Sets `value` to 0: this setting is always off on the coprocessor.
int32_t kroYnUtilGetDbgCommerce(int32_t* value);
// Returns 0: this setting is always off on the coprocessor.
int32_t kroYnUtilGetDateSetAuto();

// Reads the version of the system software, such as "1.61". A failure is a code of system/kernel/.
int32_t kroYnGetSdkVersion(char text[8]);
// Stores in `text` the version that is sent to the ticket server. It is always "00.82".
int32_t kroYnGetNavSdkVersion(char text[8]);
