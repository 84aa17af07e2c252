// The monitor channel's place among the services: connects it with what it reports on.
#pragma once

#include <cstdint>

int32_t bymInit();
int32_t bymTerm();
