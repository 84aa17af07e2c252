// Takes the commands of the monitor channel from standard input.
//
// The text that one read returns is cut into pieces of 32 bytes. Each piece is echoed on standard
// output. It is a command if it begins with the name of one; the rest of the piece is ignored.
#pragma once

#include "shell/ryx_core/libbym/libbym_api.h"

// Starts the thread that reads. For the commands "start" and "update", it calls `callback` once for
// each KroBymCmdType. The command "stop" is accepted, but does nothing.
int32_t bymInputInit(KroBymCallback callback, void* user_data);
// Ends the thread, which can take half a second.
void bymInputTerm();
