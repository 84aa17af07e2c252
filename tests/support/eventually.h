// Waits for other threads, and ends their timed waits early. Each of these functions returns false
// if what it waits for hasn't happened after half a minute of real time.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>

// Calls `condition` again and again until it returns true.
bool Eventually(const std::function<bool()>& condition);

// Moves the clocks forward by `step` (platform::PassTime), again and again, until `condition`
// returns true. This ends the timed waits of all threads early.
bool PassTimeUntil(std::chrono::nanoseconds step, const std::function<bool()>& condition);

// Waits until some thread is in a timed wait (platform/wait.h) that still has between `least` and
// `most` to go. Call this before you let time pass (platform::PassTime) to end that wait: time that
// passes before a wait has begun doesn't shorten it.
bool AwaitTimedWait(std::chrono::nanoseconds least,
                    std::chrono::nanoseconds most = std::chrono::nanoseconds::max());

// Waits until this many calls in other threads are waiting for the same socket, event set or other
// object of platform/net/, whose id is `id`. Call this before you close or abort the object to end
// those waits.
bool AwaitSocketWait(int32_t id, size_t calls = 1);
