// The engine's error line: "[DREB] ERROR [1007][624]" and a detail.
#pragma once

#include <cstdint>

namespace oru {

// Module and site are fixed numbers by which people find the place. The line's end is added.
void LogError(uint32_t module, int32_t site);
[[gnu::format(printf, 3, 4)]] void LogError(uint32_t module, int32_t site, const char* detail, ...);

}  // namespace oru
