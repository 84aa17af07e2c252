#include "platform/clock_pipe.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <string>

#include "base/no_destructor.h"
#include "base/number.h"
#include "base/text.h"
#include "platform/clock.h"
#include "platform/device.h"
#include "platform/log.h"
#include "platform/named_thread.h"

namespace platform {
namespace {

void PassEachLine(int pipe) {
  std::string line;
  for (char c; read(pipe, &c, 1) == 1;) {
    if (c != '\n') {
      line += c;
      continue;
    }
    const auto seconds = base::ParseNumber<uint32_t>(base::TrimWhiteSpace(line));
    if (!seconds || !PassTime(std::chrono::seconds(*seconds))) {
      Log("[clock] %s: not a time that can pass\n", line.c_str());
    }
    line.clear();
  }
}

}  // namespace

void FollowClockPipe() {
  const std::string path = DeviceFolder() + "/clock";
  struct stat status;
  if (stat(path.c_str(), &status) != 0 || !S_ISFIFO(status.st_mode)) return;
  // The pipe is opened for writing, too. Otherwise it would end when its last writer leaves.
  const int pipe = open(path.c_str(), O_RDWR | O_CLOEXEC);
  if (pipe < 0) return;
  static base::NoDestructor<Thread> thread;
  thread->Start("ClockPipe", [pipe] { PassEachLine(pipe); });
}

}  // namespace platform
