// Lets tests write result codes as they stand in logs: EXPECT_EQ(Code(kroSomething()), 0x80431022).
#pragma once

#include <cstdint>

constexpr uint32_t Code(int64_t result) { return static_cast<uint32_t>(result); }
