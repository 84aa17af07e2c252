// Waiting for other threads, and moving the time that they wait for. Each gives up, with false,
// after half a minute of real time.
#pragma once

#include <chrono>
#include <functional>

// Whether `condition` comes true. Once it has, it is not asked again.
bool Eventually(const std::function<bool()>& condition);

// Moves the platform's clocks by `step` again and again until `condition` is true. Every thread's
// time-outs run that fast meanwhile.
bool PassTimeUntil(std::chrono::nanoseconds step, const std::function<bool()>& condition);

// Waits until some thread is in a timed wait of the platform that has between `least` and `most`
// left. Time that is moved before a wait has begun does not count for it.
bool AwaitTimedWait(std::chrono::nanoseconds least,
                    std::chrono::nanoseconds most = std::chrono::nanoseconds::max());
