// The core process: starts the services, then keeps power control going until it is told to stop.

#include <signal.h>
#include <unistd.h>

#include <cstdio>

#include "platform/device.h"
#include "shell/ryx_core/module_table.h"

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

void StartModules() {
  for (const Module& module : ModuleTable()) module.init();
}

void RunUntilStopped(const sigset_t& stop_signals) {
  constexpr timespec kOneSecond = {1, 0};
  while (!sigismember(&stop_signals, sigtimedwait(&stop_signals, nullptr, &kOneSecond))) {
  }
}

}  // namespace

int main() {
  setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);
  platform::DeviceFolder();

  // Before any thread starts: threads inherit the mask, so only the wait below takes these signals.
  const sigset_t stop_signals = StopSignals();
  sigprocmask(SIG_BLOCK, &stop_signals, nullptr);
  signal(SIGPIPE, SIG_IGN);

  printf("[KroRyxCore] hul/release_branches/release_01.610 r53458 (build#276983)\n");
  StartModules();
  printf("[KroRyxCore] Completed initialization\n");
  RunUntilStopped(stop_signals);
  printf("[KroRyxCore] Start shutdown sequence\n");

  // Not `return`: that would destroy static objects under running threads.
  fflush(nullptr);
  _exit(0);
}
