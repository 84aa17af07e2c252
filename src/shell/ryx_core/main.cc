// The core process: starts the services, then runs power control once a second until a signal stops
// the process.

#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <cstdio>

#include "platform/clock_pipe.h"
#include "platform/device.h"
#include "platform/log.h"
#include "shell/ryx_core/build_id.h"
#include "shell/ryx_core/module_table.h"
#include "system/kernel/shutdown.h"
#include "system/kernel/time.h"
#include "system/power_control/power_control.h"

namespace {

// The coprocessor stops the process with signal number 31, which is called SIGUSR2 there. On this
// system SIGUSR2 has another number, and people also use SIGINT and SIGTERM. All of these signals
// stop the process.
constexpr int kCoprocessorStopSignal = 31;
constexpr int kStopSignals[] = {kCoprocessorStopSignal, SIGUSR2, SIGINT, SIGTERM};

sigset_t StopSignals() {
  sigset_t signals;
  sigemptyset(&signals);
  for (int signal : kStopSignals) sigaddset(&signals, signal);
  return signals;
}

// Opens /dev/null in the place of each standard stream that is closed. Otherwise the next file that
// the process opens would take its place, and log lines would be written into that file.
void OpenStandardStreams() {
  int descriptor;
  do {
    descriptor = open("/dev/null", O_RDWR);
  } while (descriptor >= 0 && descriptor <= STDERR_FILENO);
  close(descriptor);
}

int64_t Milliseconds() {
  KroKernelTimeval now = {};
  kroKernelGettimeofday(&now);
  return now.seconds * 1000 + now.microseconds / 1000;
}

void Start(const Module& module) {
  const int64_t before = Milliseconds();
  const int32_t result = module.init();
  const auto elapsed = static_cast<unsigned long long>(Milliseconds() - before);
  platform::Log("[KroRyxCore] %s %llu msec\n", module.name, elapsed);
  if (result != 0) {
    platform::Log("[KroRyxCore] *CRITICAL ERROR* Failed to initialize %s (0x%x)\n", module.name,
                  result);
  }
}

void RunUntilStopped(const sigset_t& stop_signals) {
  constexpr timespec kOneSecond = {1, 0};
  while (sigtimedwait(&stop_signals, nullptr, &kOneSecond) < 0) PowerControl::Update();
}

}  // namespace

int main() {
  OpenStandardStreams();
  platform::DeviceFolder();

  // The stop signals are blocked before any thread starts, because threads inherit the mask. Only
  // RunUntilStopped therefore takes them, and a signal that comes during the start is not lost.
  const sigset_t stop_signals = StopSignals();
  sigprocmask(SIG_BLOCK, &stop_signals, nullptr);
  signal(SIGPIPE, SIG_IGN);
  platform::FollowClockPipe();

  // This line is the same in every build. The next one identifies the build.
  platform::Log("[KroRyxCore] hul/release_branches/release_01.610 r53458 (build#276983)\n");
  platform::Log("[KroRyxCore] build id %s\n", BuildId().c_str());
  for (const Module& module : ModuleTable()) Start(module);
  PowerControl::ReleaseHDD(kCoreModuleName);
  platform::Log("[KroRyxCore] Completed initialization\n");

  RunUntilStopped(stop_signals);

  platform::Log("[KroRyxCore] Start shutdown sequence\n");
  PowerControl::PrepareShutdown();
  kroKernelShutdown(KRO_KERNEL_SHUTDOWN_BOOT_MAIN, KRO_KERNEL_WAKEUP_NONE);

  // `return` would destroy static objects that running threads still use.
  _exit(0);
}
