#pragma once

#include <cstdint>
#include <functional>
#include <stop_token>
#include <thread>

// Runs `body` in `thread`. A new value for `thread` asks the body to stop, and joins it.
int32_t bymCreateThread(std::jthread& thread, std::function<void(std::stop_token)> body);
