// The engine on line, and a server of files that keeps what it was asked.
#pragma once

#include <gmock/gmock.h>

#include <map>
#include <mutex>
#include <optional>

#include "common_lib/json/json_manager.h"
#include "dreb_activities/activities.h"
#include "lab/network_lab.h"
#include "net/module/net_module.h"
#include "net/netctl/netctl.h"
#include "support/code.h"
#include "support/eventually.h"
#include "support/output.h"
#include "support/running_engine.h"
#include "support/sample_settings.h"
#include "support/scripted_server.h"
#include "support/stored_task.h"
#include "system/regmgr/regmgr.h"

class FileServer {
 public:
  // Returns its URL. Every answer stalls where `stall_at` is, until the client closes.
  std::string Put(const std::string& name, std::string bytes, size_t stall_at = SIZE_MAX) {
    const std::lock_guard hold(lock_);
    files_[name] = {std::make_shared<std::string>(std::move(bytes)), stall_at};
    return server_.Url("/" + name);
  }

  // Those since the last call, as "name@offset", or "name?@offset" with a query.
  std::vector<std::string> TakeRequests() {
    const std::lock_guard hold(lock_);
    return std::exchange(requests_, {});
  }

 private:
  struct File {
    std::shared_ptr<std::string> bytes;
    size_t stall_at;
  };

  void Serve(Peer& peer) {
    const std::string head = peer.ReadHeader();
    if (head.empty()) return;
    const size_t name_end = head.find_first_of("? ", 5), range = head.find("Range: bytes=");
    const std::string name = head.substr(5, name_end - 5);
    const size_t start = range == head.npos ? 0 : std::stoull(head.substr(range + 13));
    std::unique_lock hold(lock_);
    requests_.push_back(name + (head[name_end] == '?' ? "?@" : "@") + std::to_string(start));
    const auto [bytes, stall_at] = files_[name];
    hold.unlock();
    const std::string close = "Connection: close\r\n";
    if (!bytes || (start > 0 && start >= bytes->size())) {
      peer.Send(Response(bytes ? 416 : 404, "", close));
      return;
    }
    peer.Send(std::string("HTTP/1.1 ") + (start > 0 ? "206" : "200") + " X\r\n" + close +
              "Content-Length: " + std::to_string(bytes->size() - start) + "\r\n\r\n");
    peer.Send(std::string_view(*bytes).substr(start, stall_at - start));
    peer.ReadToEnd();
  }

  std::mutex lock_;
  std::map<std::string, File> files_;
  std::vector<std::string> requests_;
  ScriptedServer server_{[this](Peer& peer) { Serve(peer); }};
};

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

  // In place of the task that there was.
  void Store(const StoredTask& task) {
    WriteStoredTask(device_, kTask, task);
    engine_->Restart();
  }

  // "state 0, run state 3, error 0"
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
  // Stops the task when that many bytes have arrived.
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
  // Where "/user/NAME" lies on the host.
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
