// What the online clients ask about the console. Failures are the registry's;
// KRO_YN_ERROR_INVALID_ARGUMENT for a null pointer.
#pragma once

#include <cstdint>

#include "yn/ynext/yn_error.h"

constexpr uint32_t KRO_YN_ENV_NAME_SIZE = 17;

// The name of the service's environment, always with its NUL.
int32_t kroYnUtilGetEnv(char name[KRO_YN_ENV_NAME_SIZE]);
int32_t kroYnUtilGetSystemLanguage(int32_t* language);

// 1 or 0.
int32_t kroYnUtilGetYnDebug();
int32_t kroYnUtilGetYnTestPatch();

// Always off on the coprocessor.
int32_t kroYnUtilGetDbgCommerce(int32_t* value);
int32_t kroYnUtilGetDateSetAuto();

// Of the system software, as "1.61"; and the one that the ticket server is told.
int32_t kroYnGetSdkVersion(char text[8]);
int32_t kroYnGetNavSdkVersion(char text[8]);
