// The module "WekCore". It starts everything that talks to the online service: the online library's
// heap, the account manager with its users, and the push client. Only the main thread may call it.
#pragma once

#include <cstdint>

// Takes all steps of the start. If one fails, logs that, undoes the previous steps, and returns the
// code of the failed one.
int32_t kroWekCoreInit();
// Undoes the steps that were taken.
int32_t kroWekCoreTerm();
