// The module "WekCore". It starts what talks to the online service: the online library's heap, the
// account manager with its users, and the push client. Only the main thread may call it.
#pragma once

#include <cstdint>

// Makes all steps of the start. If one fails, it logs that, undoes the steps before, and returns
// the step's code.
int32_t kroWekCoreInit();
// Undoes the steps that were made.
int32_t kroWekCoreTerm();
