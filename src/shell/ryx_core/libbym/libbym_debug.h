// The channel's messages about itself, on standard error between the reports:
//
//   [ERROR][libbym_api.cc L.27]: invalid parameter
//
// Each message has a line break of its own, so an empty line follows.
#pragma once

#include "platform/log.h"

#define BYM_ERROR(format, ...)                                        \
  platform::LogError("[ERROR][%s L.%d]: " format "\n", __FILE_NAME__, \
                     __LINE__ __VA_OPT__(, ) __VA_ARGS__)
