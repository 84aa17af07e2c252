// The transfer engine's place among the services.
#pragma once

#include <cstdint>

int32_t drebInit();
int32_t drebTerm();
