#pragma once

#include <cstdint>
#include <functional>
#include <stop_token>
#include <thread>

// Starts a thread that runs `body`. Assigning a new value to `thread` asks the body to stop and
// waits for it.
int32_t bymCreateThread(std::jthread& thread, std::function<void(std::stop_token)> body);
