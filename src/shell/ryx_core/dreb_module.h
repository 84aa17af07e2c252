// The module "DREB". It starts the transfer engine, and lets users order downloads from other
// devices (wake/remote_download).
#pragma once

#include <cstdint>

int32_t drebInit();
int32_t drebTerm();
