// Time zones as dates name them, for this library's own files.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace rtc {

// Whether `text` begins with `word`, in letters of either case.
bool BeginsWith(std::string_view text, std::string_view word);

// The offset of the zone whose name or military letter `text` begins with.
std::optional<int32_t> OffsetOfZoneName(std::string_view text);

}  // namespace rtc
