// The program that lab/main_system starts. It simulates the main system, which runs the transfer
// engine's tasks, and makes one of the sample transfers.
//
// It runs inside lab/network, beside the online service, on a device that holds no other task. It
// ends with status 0 if the device and the service have the same files afterwards. The engine's log
// goes into the device's file "log".
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <filesystem>

#include "abstract_storage/module/storage_module.h"
#include "common_lib/json/json_manager.h"
#include "dreb/engine/dreb.h"
#include "dreb/engine/tasks/task_manager.h"
#include "dreb/package/yn_util.h"
#include "dreb_activities/activities.h"
#include "lab/sample_transfers.h"
#include "net/module/net_module.h"
#include "platform/clock_pipe.h"
#include "platform/device.h"
#include "platform/file.h"
#include "system/kernel/process.h"
#include "system/power_control/disk_hold.h"

namespace {

using lab::SampleTransfer;

class AnnasCredentials : public oru::IOruYnCredentials {
  int32_t getFbToken(int32_t, oru::orustring& token, const oru::OruCancel*) override {
    token = "social-token-of-anna-000000000000000";
    return 0;
  }
  int32_t getTwToken(int32_t, oru::OruYnTwAuthInfo&, const oru::OruCancel*) override {
    return oru::kFailed;
  }
};

// Ends the process at once. `return` and `exit` would destroy static objects that running threads
// still use.
[[noreturn]] void End(int status) {
  fflush(stdout);
  _exit(status);
}

void Check(const char* step, int32_t result) {
  if (result >= 0) return;
  fprintf(stderr, "Failed to %s: 0x%x\n", step, result);
  End(1);
}

void StartServices() {
  const KroDrebInitParam param = {};
  Check("unmount /user", platform::Unmount("/user", 0));
  Check("mount /user", platform::Mount("/user", "/dev/da0x13.crypt", 0));
  Check("start the network", netInit());
  Check("start JSON", jsonInit());
  Check("start the transfer engine", kroDrebInit(&param));
  Check("start the media storage", abstractStorageInit());
}

KroDrebTaskId StartTask(const SampleTransfer& transfer) {
  const auto manager = oru::OruTaskManager::GetInstance();
  KroDrebTaskId id;
  if (const auto tasks = manager->Queue(transfer.type); tasks.empty()) {
    Check("register the task", transfer.add_task(id));
  } else {
    id = tasks.front()->id();
    Check("start the task", manager->startDownloadTask(id));
  }
  manager->SetActivityFactory(oru::CreateActivity);
  Check("start the executors", manager->StartExecutors());
  return id;
}

// Shows the progress until the task has ended. Returns false if a signal comes first.
bool Follow(const SampleTransfer& transfer, KroDrebTaskId id, const sigset_t& stop_signals) {
  constexpr timespec kInterval = {0, 50'000'000};
  for (uint64_t shown = UINT64_MAX; sigtimedwait(&stop_signals, nullptr, &kInterval) < 0;) {
    KroDrebTaskProgress now;
    Check("ask for the progress", kroDrebGetTaskProgress(id, &now));
    if (now.total_transferred != shown) {
      shown = now.total_transferred;
      fprintf(stderr, "\r%s: %3" PRIu64 " %%, %" PRIu64 " of %" PRIu64 " KiB ",
              transfer.name.data(), 100 * shown / std::max<uint64_t>(now.total_length, 1),
              shown >> 10, now.total_length >> 10);
    }
    const KroDrebTaskState state = oru::ProgressWord::State::Of(now.word);
    if (state == KRO_DREB_TASK_STATE_STOPPED || state == KRO_DREB_TASK_STATE_FINISHED) {
      fputc('\n', stderr);
      Check("transfer", now.error);
      return true;
    }
  }
  return false;
}

int Compare(const SampleTransfer& transfer) {
  int status = 0;
  for (const SampleTransfer::Copy& copy : transfer.copies) {
    const bool equal = lab::IsEqual(copy);
    fprintf(stderr, "%s %s the service's %s\n", copy.on_device, equal ? "equals" : "DIFFERS from",
            copy.at_service);
    if (!equal) status = 1;
  }
  return status;
}

}  // namespace

int main(int argc, char** argv) {
  const auto transfers = lab::SampleTransfers();
  const auto transfer =
      std::ranges::find(transfers, argc == 2 ? argv[1] : "", &SampleTransfer::name);
  if (transfer == transfers.end() || !std::filesystem::exists("/run/online_service")) {
    fputs("Start this program through lab/main_system.\n", stderr);
    return 2;
  }
  const auto log = std::filesystem::path(platform::DeviceFolder()) / "log";
  if (freopen(log.c_str(), "a", stdout) == nullptr) return 1;
  setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);

  sigset_t stop_signals;
  sigemptyset(&stop_signals);
  for (const int signal : {SIGINT, SIGTERM}) sigaddset(&stop_signals, signal);
  sigprocmask(SIG_BLOCK, &stop_signals, nullptr);
  signal(SIGPIPE, SIG_IGN);
  platform::FollowClockPipe();

  Check("start the kernel layer", kroKernelRyxInit());
  Check("start power control", PowerControl::Init());
  const DiskHold disk("MainSystem");
  StartServices();
  AnnasCredentials credentials;
  oru::OruYnUtil::setCredentials(&credentials);

  transfer->publish();
  const bool ended = Follow(*transfer, StartTask(*transfer), stop_signals);
  if (!ended) fputs("\nStopped. Run the same command again to continue.\n", stderr);
  const int status = ended ? Compare(*transfer) : 130;
  kroDrebTerm();
  End(status);
}
