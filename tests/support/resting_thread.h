// Waiting until a thread has nothing to do.
#pragma once

#include <sys/types.h>

#include <fstream>
#include <string>

#include "support/eventually.h"

// Waits until a thread of this process sleeps and nothing wakes it. `thread` is the id that gettid
// returns there. The thread counts as resting when thirty checks in a row have found it asleep, and
// it never woke up in between. Returns false if the thread has ended, or after half a minute.
inline bool ComesToRest(pid_t thread) {
  int quiet_looks = 0;
  std::string wakes_before;
  bool ended = false;
  const bool rests = Eventually([&] {
    std::ifstream status("/proc/self/task/" + std::to_string(thread) + "/status");
    ended = !status;
    bool asleep = false;
    std::string wakes;
    for (std::string line; std::getline(status, line);) {
      if (line.starts_with("State:")) asleep = line.find("sleeping") != line.npos;
      if (line.find("ctxt_switches") != line.npos) wakes += line;
    }
    quiet_looks = asleep && wakes == wakes_before ? quiet_looks + 1 : 0;
    wakes_before = wakes;
    return ended || quiet_looks == 30;
  });
  return rests && !ended;
}
