// The side of the monitor channel that takes commands.
//
// What one read of standard input gives is taken in pieces of 32 bytes. Each piece is echoed on
// standard output and is a command if it begins with the name of one, whatever follows.
#pragma once

#include "shell/ryx_core/libbym/libbym_api.h"

int32_t bymInputInit(KroBymCallback callback, void* user_data);
// Takes up to half a second.
void bymInputTerm();
