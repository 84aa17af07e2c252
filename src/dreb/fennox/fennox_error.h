// The result codes of play-while-installing, in addition to those of dreb_error.h.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace oru {

constexpr int32_t kFennoxNotFound = base::ErrorCode(0x80b20001);
constexpr int32_t kFennoxBadTable = base::ErrorCode(0x80b20002);
constexpr int32_t kFennoxNoMemory = base::ErrorCode(0x80b20003);
constexpr int32_t kFennoxBadArgument = base::ErrorCode(0x80b20004);
constexpr int32_t kFennoxNotRunning = base::ErrorCode(0x80b20008);
constexpr int32_t kFennoxBadCount = base::ErrorCode(0x80b2000b);
constexpr int32_t kFennoxBadChunkId = base::ErrorCode(0x80b2000c);
constexpr int32_t kFennoxBadLocus = base::ErrorCode(0x80b20010);
constexpr int32_t kFennoxBadScenario = -1;

constexpr int32_t kBlockMissing = base::ErrorCode(0x80990052);
constexpr int32_t kBitmapTooShort = base::ErrorCode(0x80990057);
constexpr int32_t kBitmapLost = base::ErrorCode(0x8099005d);  // damaged, as is its backup
constexpr int32_t kNoChunkTable = base::ErrorCode(0x80990066);
constexpr int32_t kNoPatchChunkTable = base::ErrorCode(0x80990067);
constexpr int32_t kNoSecondChunkTable = base::ErrorCode(0x80990068);
constexpr int32_t kShortBlock = base::ErrorCode(0x8099006b);
constexpr int32_t kBitmapDamaged = base::ErrorCode(0x8099006c);

}  // namespace oru
