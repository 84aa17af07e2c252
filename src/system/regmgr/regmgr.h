// Reads the console's settings, which the system calls its registry. settings.h has their names and
// says how to add one.
//
//   const int32_t zone = IntegerSetting(setting::kTimeZone).value_or(0);
//
// The main system writes the settings into the file /user/settings/system.ryx. This process only
// reads them: it loads the file once when it starts and answers all queries from memory.
//
// The functions return 0 or one of the codes below. They may be called from any thread once
// kroRegMgrModuleStart has returned, and they take no lock.
#pragma once

#include <cstdint>
#include <optional>

#include "base/result.h"
#include "system/regmgr/settings.h"

// The header of the settings file is damaged.
constexpr int32_t KRO_REGMGR_ERROR_HEADER_DIGEST = base::ErrorCode(0x800d0003);
// The record of a setting is damaged.
constexpr int32_t KRO_REGMGR_ERROR_RECORD_DIGEST = base::ErrorCode(0x800d0004);
// The value of a text or binary setting is damaged.
constexpr int32_t KRO_REGMGR_ERROR_DATA_DIGEST = base::ErrorCode(0x800d0005);
// The settings file begins with zeros.
constexpr int32_t KRO_REGMGR_ERROR_NO_HEADER = base::ErrorCode(0x800d0102);
// The settings file has no setting with this id.
constexpr int32_t KRO_REGMGR_ERROR_NOT_FOUND = base::ErrorCode(0x800d0105);
// The setting doesn't have the type that the function reads.
constexpr int32_t KRO_REGMGR_ERROR_TYPE = base::ErrorCode(0x800d0107);
// The size of the caller's buffer doesn't fit the setting.
constexpr int32_t KRO_REGMGR_ERROR_SIZE = base::ErrorCode(0x800d0108);
constexpr int32_t KRO_REGMGR_ERROR_NULL = base::ErrorCode(0x800d0202);
// This process can't change settings.
constexpr int32_t KRO_REGMGR_ERROR_READ_ONLY = base::ErrorCode(0x800d0219);
// The settings file can't be opened.
constexpr int32_t KRO_REGMGR_ERROR_FILE = base::ErrorCode(0x800d0402);
// The settings file ends too early, or it can't be read.
constexpr int32_t KRO_REGMGR_ERROR_SHORT_READ = base::ErrorCode(0x800d0482);
// kroRegMgrModuleStart hasn't been called yet.
constexpr int32_t KRO_REGMGR_ERROR_NOT_STARTED = base::ErrorCode(0x800d0603);
// A bit, not a code of its own. If the settings file couldn't be loaded, every query returns the
// code of that failure with this bit set.
constexpr int32_t KRO_REGMGR_ERROR_LOAD_FAILED = base::ErrorCode(0x800d8000);

// Loads the settings file. Called once when the process starts. Another call loads the file again;
// no other thread may read a setting while it runs. Always returns 0: if the file can't be loaded,
// every later query fails.
int32_t kroRegMgrModuleStart();

int32_t kroRegMgrGetInt(uint32_t id, int32_t* value);

// Returns the value of an integer, or nothing if it can't be read. This is for callers who don't
// need to know why it can't.
std::optional<int32_t> IntegerSetting(uint32_t id);

// Reads a text. `size` is the size of `buffer`, which must be at least the setting's own size. The
// rest of the buffer is filled with zeros. A text that fills the whole buffer has no zero byte at
// its end.
int32_t kroRegMgrGetStr(uint32_t id, char* buffer, uint32_t size);

// Reads a binary value. `size` must be exactly the setting's size.
int32_t kroRegMgrGetBin(uint32_t id, void* buffer, uint32_t size);

// Returns the version number in the header of the settings file.
int32_t kroRegMgrGetVersion();

// Returns 3 if the settings can't be read at all or if `result`, which the caller got from another
// function here, is not 0. Returns 0 otherwise.
int32_t kroRegMgrCheckError(int32_t result);

// Always returns KRO_REGMGR_ERROR_READ_ONLY: only the main system changes settings.
int32_t kroRegMgrSetInt(uint32_t id, int32_t value);
// Always returns KRO_REGMGR_ERROR_READ_ONLY: only the main system changes settings.
int32_t kroRegMgrSetStr(uint32_t id, const char* text, uint32_t size);
// Always returns KRO_REGMGR_ERROR_READ_ONLY: only the main system changes settings.
int32_t kroRegMgrSetBin(uint32_t id, const void* data, uint32_t size);
// Always returns KRO_REGMGR_ERROR_READ_ONLY: only the main system knows the initial values.
int32_t kroRegMgrGetIntInitVal(uint32_t id, int32_t* value);
// Always returns KRO_REGMGR_ERROR_READ_ONLY: only the main system knows the initial values.
int32_t kroRegMgrGetStrInitVal(uint32_t id, char* buffer, uint32_t size);
// Always returns KRO_REGMGR_ERROR_READ_ONLY: only the main system knows the initial values.
int32_t kroRegMgrGetBinInitVal(uint32_t id, void* buffer, uint32_t size);
// Always returns KRO_REGMGR_ERROR_READ_ONLY: only the main system changes settings.
int32_t kroRegMgrSetInitLevel(uint32_t id, int32_t level);
// Always returns KRO_REGMGR_ERROR_READ_ONLY: only the main system changes settings.
int32_t kroRegMgrResetVal(uint32_t id);
