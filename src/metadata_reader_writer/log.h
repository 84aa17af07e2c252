// The library's messages: a line that tells who speaks, and the text below it.
#pragma once

#include <cstdint>

#include "platform/log.h"

#define MDRW_LOG(level, format, ...)                                                   \
  platform::Log(level " MetadataReaderWriter(%s %d):\n\t" format, __PRETTY_FUNCTION__, \
                __LINE__ __VA_OPT__(, ) __VA_ARGS__)

#define MDRW_ERROR(...) MDRW_LOG("ERROR", __VA_ARGS__)

// Logs an error and is `code`: return MDRW_FAIL(kInvalid, "callback is NULL.\n");
#define MDRW_FAIL(code, ...) (MDRW_ERROR(__VA_ARGS__), int32_t{code})
