// The result codes of a package's header and of its manifest.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace oru {

// Something that the header refers to is beyond the bytes that were read.
constexpr int32_t kHeaderTooShort = base::ErrorCode(0x80f00010);
constexpr int32_t kNoHeaderData = base::ErrorCode(0x80f00011);
constexpr int32_t kNoPackage = base::ErrorCode(0x80f00100);
constexpr int32_t kEntryMissing = base::ErrorCode(0x80f00401);
constexpr int32_t kEntryUnusable = base::ErrorCode(0x80f00403);

constexpr int32_t kBadPatchMagic = base::ErrorCode(0x80f00600);
constexpr int32_t kBadPatchVersion = base::ErrorCode(0x80f00601);
constexpr int32_t kNoOwnDigest = base::ErrorCode(0x80f00610);
constexpr int32_t kNoTargetDigest = base::ErrorCode(0x80f00611);
constexpr int32_t kPatchOfOtherPackage = base::ErrorCode(0x80f00612);
constexpr int32_t kNoThirdDigest = base::ErrorCode(0x80f00621);
constexpr int32_t kTargetIsPatch = base::ErrorCode(0x80f00630);
constexpr int32_t kNoPatch = base::ErrorCode(0x80f00631);
constexpr int32_t kPatchOfPatch = base::ErrorCode(0x80f00632);

constexpr int32_t kBadDigestCharacter = base::ErrorCode(0x80990062);
constexpr int32_t kBadDigestLength = base::ErrorCode(0x80990063);
constexpr int32_t kDigestDiffers = base::ErrorCode(0x80990065);

}  // namespace oru
