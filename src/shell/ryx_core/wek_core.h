// The module that brings up all that talks to the online service: the platform library's heap, the
// account manager with its users, and the push client. For the main thread.
#pragma once

#include <cstdint>

// A step that fails is logged and undoes those before it; its code is the result.
int32_t kroWekCoreInit();
int32_t kroWekCoreTerm();
