#pragma once

#include <cstdint>

// As the library takes its times: in microseconds.
constexpr uint32_t kMinute = 60'000'000;
