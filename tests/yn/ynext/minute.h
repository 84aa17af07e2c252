#pragma once

#include <cstdint>

// A minute in microseconds, as the library takes its time limits.
constexpr uint32_t kMinute = 60'000'000;
