// The module "DREB". It starts the transfer engine, and begins to listen for downloads that users
// order on other devices (wake/remote_download).
#pragma once

#include <cstdint>

int32_t drebInit();
int32_t drebTerm();
