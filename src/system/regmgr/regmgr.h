// The console's settings, read-only: the main system writes them, this process loads the file once
// at its start and answers from memory. Ids: settings.h.
//
// Queries take no lock and are safe from any thread once kroRegMgrModuleStart has returned.
#pragma once

#include <cstdint>
#include <optional>

#include "base/result.h"
#include "system/regmgr/settings.h"

constexpr int32_t KRO_REGMGR_ERROR_HEADER_DIGEST = base::ErrorCode(0x800d0003);
constexpr int32_t KRO_REGMGR_ERROR_RECORD_DIGEST = base::ErrorCode(0x800d0004);
constexpr int32_t KRO_REGMGR_ERROR_DATA_DIGEST = base::ErrorCode(0x800d0005);
constexpr int32_t KRO_REGMGR_ERROR_NO_HEADER = base::ErrorCode(0x800d0102);
constexpr int32_t KRO_REGMGR_ERROR_NOT_FOUND = base::ErrorCode(0x800d0105);
constexpr int32_t KRO_REGMGR_ERROR_TYPE = base::ErrorCode(0x800d0107);
constexpr int32_t KRO_REGMGR_ERROR_SIZE = base::ErrorCode(0x800d0108);
constexpr int32_t KRO_REGMGR_ERROR_NULL = base::ErrorCode(0x800d0202);
constexpr int32_t KRO_REGMGR_ERROR_READ_ONLY = base::ErrorCode(0x800d0219);
constexpr int32_t KRO_REGMGR_ERROR_FILE = base::ErrorCode(0x800d0402);
constexpr int32_t KRO_REGMGR_ERROR_SHORT_READ = base::ErrorCode(0x800d0482);
constexpr int32_t KRO_REGMGR_ERROR_NOT_STARTED = base::ErrorCode(0x800d0603);
// Set in the load's error by every query after a failed load.
constexpr int32_t KRO_REGMGR_ERROR_LOAD_FAILED = base::ErrorCode(0x800d8000);

// Loads the settings, anew when called again. Nobody else may ask meanwhile. Always 0; a failure
// shows in every later query.
int32_t kroRegMgrModuleStart();

int32_t kroRegMgrGetInt(uint32_t id, int32_t* value);
// What kroRegMgrGetInt reads, or nothing if it fails: for readers who don't care why.
std::optional<int32_t> IntegerSetting(uint32_t id);
// `size` is at least the setting's size. The rest of the buffer is filled with zeros; a text that
// fills it is not terminated.
int32_t kroRegMgrGetStr(uint32_t id, char* buffer, uint32_t size);
// `size` is exactly the setting's size.
int32_t kroRegMgrGetBin(uint32_t id, void* buffer, uint32_t size);

int32_t kroRegMgrGetVersion();
// 3 when the settings are not usable or `result` is not 0, else 0.
int32_t kroRegMgrCheckError(int32_t result);

// Settings are never changed here: all of these refuse.
int32_t kroRegMgrSetInt(uint32_t id, int32_t value);
int32_t kroRegMgrSetStr(uint32_t id, const char* text, uint32_t size);
int32_t kroRegMgrSetBin(uint32_t id, const void* data, uint32_t size);
int32_t kroRegMgrGetIntInitVal(uint32_t id, int32_t* value);
int32_t kroRegMgrGetStrInitVal(uint32_t id, char* buffer, uint32_t size);
int32_t kroRegMgrGetBinInitVal(uint32_t id, void* buffer, uint32_t size);
int32_t kroRegMgrSetInitLevel(uint32_t id, int32_t level);
int32_t kroRegMgrResetVal(uint32_t id);
