// For tests of the two state machines, in the lab's network.
#pragma once

#include <gmock/gmock.h>
#include <unistd.h>

#include <atomic>
#include <ostream>
#include <vector>

#include "lab/network_lab.h"
#include "net/libnet/started.h"
#include "support/inbox.h"
#include "support/resting_thread.h"
#include "support/sample_settings.h"
#include "system/regmgr/regmgr.h"

struct Step {
  int32_t from;
  int32_t to;
  int32_t cause;
  uint32_t value = 0;

  bool operator==(const Step&) const = default;
  friend std::ostream& operator<<(std::ostream& out, const Step& step) {
    return out << "{" << step.from << ", " << step.to << ", " << step.cause << ", 0x" << std::hex
               << step.value << std::dec << "}";
  }
};

class StepRecorder : public Inbox<Step> {
 public:
  // A callback that records the steps. Its argument is the recorder.
  static void Record(int32_t from, int32_t to, int32_t cause, int32_t value, int32_t, void* self) {
    auto& recorder = *static_cast<StepRecorder*>(self);
    recorder.machine_ = gettid();
    recorder.Put({from, to, cause, Code(value)});
  }

  // Waits until the state machine has handled everything that has happened. It must have made a
  // step before.
  bool MachineRests() const { return ComesToRest(machine_); }

  // Returns whether the next steps are these.
  testing::AssertionResult Follow(const std::vector<Step>& expected) {
    const std::vector<Step> steps = Next(expected.size());
    if (steps == expected) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "the steps were " << testing::PrintToString(steps);
  }

  // Returns whether this step comes, perhaps after others.
  testing::AssertionResult Reach(const Step& expected) {
    std::vector<Step> passed;
    for (std::vector<Step> next; passed.size() < 50 && !(next = Next(1)).empty();) {
      if (next[0] == expected) return testing::AssertionSuccess();
      passed.push_back(next[0]);
    }
    return testing::AssertionFailure() << "the steps were " << testing::PrintToString(passed);
  }

 private:
  std::atomic<pid_t> machine_ = 0;
};

class ControlTest : public StartedTest {
 protected:
  ControlTest() : StartedTest(lab::OwnNetwork()) {}

  // No state machine may be running.
  void LoadSettings(const SettingChanges& changes) {
    MakeSampleDevice(device_, changes);
    kroRegMgrModuleStart();
  }
};

inline std::string AddressesOf(const std::string& interface) {
  return lab::Run("ip -4 -o address show " + interface + " | awk '{printf \"%s\", $4}'");
}

inline bool IsUp(const std::string& interface) {
  return !lab::Run("ip link show " + interface + " up").empty();
}
