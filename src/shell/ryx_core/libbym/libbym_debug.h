// The error messages of the monitor channel itself. They go to standard error, between the reports:
//
//   [ERROR][libbym_api.cc L.27]: invalid parameter
//
// The texts end with a line break, and the macro adds another one, so an empty line follows each
// message.
#pragma once

#include "platform/log.h"

#define BYM_ERROR(format, ...)                                        \
  platform::LogError("[ERROR][%s L.%d]: " format "\n", __FILE_NAME__, \
                     __LINE__ __VA_OPT__(, ) __VA_ARGS__)
