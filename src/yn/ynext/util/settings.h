// What the online clients ask about the console. If a setting can't be read, the result is the code
// of system/regmgr/. A null pointer gives KRO_YN_ERROR_INVALID_ARGUMENT, except for the versions,
// which need a buffer. This process calls only kroYnUtilGetEnv; the rest is for other programs.
#pragma once

#include <cstdint>

#include "yn/ynext/yn_error.h"

constexpr uint32_t KRO_YN_ENV_NAME_SIZE = 17;

// Gives the name of the service environment that this console uses, such as "yn". It always ends
// with a NUL.
int32_t kroYnUtilGetEnv(char name[KRO_YN_ENV_NAME_SIZE]);
int32_t kroYnUtilGetSystemLanguage(int32_t* language);

// Returns 1 if the setting for debugging the online clients is on, and else 0.
int32_t kroYnUtilGetYnDebug();
// Returns 1 if the setting for test patches is on, and else 0.
int32_t kroYnUtilGetYnTestPatch();

// Gives 0: this setting is always off on the coprocessor.
int32_t kroYnUtilGetDbgCommerce(int32_t* value);
// Returns 0: this setting is always off on the coprocessor.
int32_t kroYnUtilGetDateSetAuto();

// Gives the version of the system software, such as "1.61". A failure has the code of
// system/kernel/.
int32_t kroYnGetSdkVersion(char text[8]);
// Gives the version that the ticket server is told. It is always "00.82".
int32_t kroYnGetNavSdkVersion(char text[8]);
