// The channel's messages about itself, on standard error between the reports:
//
//   [ERROR][libbym_api.cc L.27]: invalid parameter
//
// Each message has a line break of its own, so an empty line follows. It is written in one go and
// without the C library's lock on the stream, which a blocked reader could hold up.
#pragma once

#include <unistd.h>

#include <cstdio>

#define BYM_ERROR(format, ...)                                            \
  dprintf(STDERR_FILENO, "[ERROR][%s L.%d]: " format "\n", __FILE_NAME__, \
          __LINE__ __VA_OPT__(, ) __VA_ARGS__)
