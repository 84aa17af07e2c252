// The fixture of the update service's tests: the service and its two servers.
#pragma once

#include <gmock/gmock.h>

#include <thread>

#include "platform/clock.h"
#include "support/eventually.h"
#include "updater/core/upsrv.h"
#include "updater/update_servers.h"
#include "updater/updater_fixture.h"

using testing::ElementsAre;

class CoreTest : public testing::Test, public UpdateServers {
 protected:
  using Event = KroUpsrvUpdateCheckCallbackEvent;

  // Starts the service. Its timer makes no checks for many years, unless `changes` set UpdateTimer.
  void Start(SettingChanges changes = {}) {
    changes.insert({"UpdateTimer", "2000000000"});
    StartLowerFloors(device, changes);
    ASSERT_EQ(kroUpsrvInitializeInt(nullptr), 0);
    ASSERT_EQ(kroUpsrvUpdateCheckCreateHandlerInt(&handle_), 0);
    const auto keep = [](const Event* event, void* inbox) {
      static_cast<Inbox<Event>*>(inbox)->Put(*event);
    };
    ASSERT_EQ(kroUpsrvUpdateCheckRegisterCallbackInt(keep, &events_, &registration_), 0);
  }

  // Changes settings. The service's threads must not be reading any.
  void Change(const SettingChanges& changes) { ChangeSettings(device, changes); }

  void TearDown() override {
    kroUpsrvUpdateCheckDestroyHandlerInt(handle_);
    kroUpsrvTerminateInt();
  }

  uint32_t CheckSystem(int mode = 0, uint8_t flags = 0, int level = 5) {
    const KroUpsrvUpdateCheckParam param = {KroUpsrvUpdateCheckForceLevel{level},
                                            KroUpsrvUpdateCheckMode{mode}, "", flags};
    return Code(kroUpsrvUpdateCheckDoCheckSystemInt(handle_, &param, &result_));
  }

  // Cancels the handle as soon as `server` has a request.
  std::jthread CancelAt(Answers& server) {
    server.Set(kSilence);
    return std::jthread([this, &server] {
      server.requests.Next(1);
      EXPECT_EQ(kroUpsrvUpdateCheckCancelInt(handle_), 0);
    });
  }

  UpsrvUpdateChecker* handle_ = nullptr;
  KroUpsrvUpdateCheckResult result_;
  Inbox<Event> events_;
  int32_t registration_;
};
