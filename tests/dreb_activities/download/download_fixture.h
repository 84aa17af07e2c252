// The transfer engine on a device that is online, and a server that has the files to download.
#pragma once

#include <gmock/gmock.h>

#include <optional>

#include "common_lib/json/json_manager.h"
#include "dreb_activities/activities.h"
#include "lab/network_lab.h"
#include "net/module/net_module.h"
#include "net/netctl/netctl.h"
#include "support/code.h"
#include "support/eventually.h"
#include "support/file_server.h"
#include "support/output.h"
#include "support/running_engine.h"
#include "support/sample_settings.h"
#include "support/stored_task.h"
#include "system/regmgr/regmgr.h"

class DownloadTest : public testing::Test {
 protected:
  static constexpr KroDrebTaskId kTask = 0x2a;

  DownloadTest() {
    MakeSampleDevice(device_, StaticEthernet("10.7.0.7"));
    kroRegMgrModuleStart();
    jsonInit();
    EXPECT_EQ(netInit(), 0);
    EXPECT_TRUE(PassTimeUntil(std::chrono::milliseconds(100), [] {
      int32_t state = 0;
      return kroNetCtlGetStateHul(&state) == 0 && state == KRO_NET_CTL_STATE_IPOBTAINED;
    }));
    engine_.emplace(oru::CreateActivity);
  }
  ~DownloadTest() override {
    engine_.reset();
    netTerm();
  }

  // Stores a task in place of the previous one, and restarts the engine.
  void Store(const StoredTask& task) {
    WriteStoredTask(device_, kTask, task);
    engine_->Restart();
  }

  // Returns the state in which the task has ended: "state 0, run state 3, error 0".
  std::string Outcome() const {
    const RunningEngine::Status status = engine_->StatusOf(kTask);
    std::ostringstream text;
    text << "state " << status.state << ", run state " << status.run_state << ", error " << std::hex
         << status.error;
    return text.str();
  }
  std::string Run() {
    EXPECT_EQ(engine_->manager().startDownloadTask(kTask), 0);
    log_ = CapturedOutput([&] { engine_->Run(kTask); });
    return Outcome();
  }
  // Runs the task, and stops it when that many bytes have arrived.
  std::string RunUntil(uint64_t transferred) {
    const std::jthread stopper([&] {
      Eventually([&] {
        KroDrebTaskProgress progress = {};
        kroDrebGetTaskProgress(kTask, &progress);
        return progress.total_transferred >= transferred;
      });
      engine_->manager().stopDownloadTask(kTask);
    });
    return Run();
  }

  size_t CountInLog(const std::string& text) const {
    size_t count = 0;
    for (size_t at = 0; (at = log_.find(text, at)) != log_.npos; ++at) ++count;
    return count;
  }
  template <typename T = uint64_t>
  static T Stored(oru::OruParamKey key) {
    return RunningEngine::Stored<T>(kTask, key);
  }
  // Returns the host's path of "/user/NAME".
  std::filesystem::path Host(const std::string& name) const {
    return device_.user_partition() / name;
  }

  TestDevice device_{lab::OwnNetwork()};
  FileServer server_;
  std::optional<RunningEngine> engine_;
  std::string log_;
};

constexpr char kTransferred[] = "state 0, run state 3, error 0";
constexpr char kInterrupted[] = "state 0, run state 2, error 0";
