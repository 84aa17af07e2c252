// The module "RyxCoreMonitor". It starts the monitor channel (libbym/), and lets it report the
// events of network control and the updater.
#pragma once

#include <cstdint>

int32_t bymInit();
int32_t bymTerm();
