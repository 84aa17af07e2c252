// The core process: starts the services, then keeps power control going until it is told to stop.

#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <cstdio>

#include "platform/clock_pipe.h"
#include "platform/device.h"
#include "platform/log.h"
#include "shell/ryx_core/module_table.h"
#include "system/kernel/shutdown.h"
#include "system/kernel/time.h"
#include "system/power_control/power_control.h"

namespace {

// The coprocessor's stop signal is number 31, its SIGUSR2. Here that name has another number, and
// people stop a program by other signals too: all of them count.
constexpr int kCoprocessorStopSignal = 31;
constexpr int kStopSignals[] = {kCoprocessorStopSignal, SIGUSR2, SIGINT, SIGTERM};

sigset_t StopSignals() {
  sigset_t signals;
  sigemptyset(&signals);
  for (int signal : kStopSignals) sigaddset(&signals, signal);
  return signals;
}

// A service may be started with its standard streams closed. The next file to be opened would take
// their place, and log lines would go into it.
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

  // Before any thread starts: threads inherit the mask, so only the wait takes these signals, and
  // one that comes during the start is not lost.
  const sigset_t stop_signals = StopSignals();
  sigprocmask(SIG_BLOCK, &stop_signals, nullptr);
  signal(SIGPIPE, SIG_IGN);
  platform::FollowClockPipe();

  platform::Log("[KroRyxCore] hul/release_branches/release_01.610 r53458 (build#276983)\n");
  for (const Module& module : ModuleTable()) Start(module);
  PowerControl::ReleaseHDD(kCoreModuleName);
  platform::Log("[KroRyxCore] Completed initialization\n");

  RunUntilStopped(stop_signals);

  platform::Log("[KroRyxCore] Start shutdown sequence\n");
  PowerControl::PrepareShutdown();
  kroKernelShutdown(KRO_KERNEL_SHUTDOWN_BOOT_MAIN, KRO_KERNEL_WAKEUP_NONE);

  // Not `return`: that would destroy static objects under running threads.
  _exit(0);
}
