// The library's log messages. Each has two lines: the first names the function that logs, and the
// second is the text.
#pragma once

#include <cstdint>

#include "platform/log.h"

// Logs a message. `level` is a text such as "MSG" or "WARNING".
#define MDRW_LOG(level, format, ...)                                                   \
  platform::Log(level " MetadataReaderWriter(%s %d):\n\t" format, __PRETTY_FUNCTION__, \
                __LINE__ __VA_OPT__(, ) __VA_ARGS__)

#define MDRW_ERROR(...) MDRW_LOG("ERROR", __VA_ARGS__)

// Logs an error, and has the value `code`: return MDRW_FAIL(kInvalid, "callback is NULL.\n");
#define MDRW_FAIL(code, ...) (MDRW_ERROR(__VA_ARGS__), int32_t{code})
