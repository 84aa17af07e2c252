// Moves the clocks of a running process from outside. Whoever writes a number of seconds to the
// pipe "clock" in the device folder lets that time pass: `echo 3600 >device/clock`.
#pragma once

namespace platform {

// Starts the thread that reads the pipe. It runs as long as the process. Does nothing if the device
// has no such pipe.
void FollowClockPipe();

}  // namespace platform
