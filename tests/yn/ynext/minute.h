#pragma once

#include <cstdint>

// A minute in microseconds, the unit of the library's time limits.
constexpr uint32_t kMinute = 60'000'000;
