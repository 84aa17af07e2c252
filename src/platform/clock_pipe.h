// Lets the world around a running process move its clocks. Each line that is written to the pipe
// "clock" of the device folder is a number of seconds to pass: `echo 3600 >device/clock`.
#pragma once

namespace platform {

// Starts the thread that reads the pipe, if the device has one. It runs as long as the process.
void FollowClockPipe();

}  // namespace platform
