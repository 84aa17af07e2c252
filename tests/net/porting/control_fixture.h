// For tests of the two state machines, in the lab's network.
#pragma once

#include <gmock/gmock.h>

#include <algorithm>
#include <chrono>
#include <ostream>
#include <utility>
#include <vector>

#include "lab/network_lab.h"
#include "net/libnet/started.h"
#include "platform/wait.h"
#include "support/eventually.h"
#include "support/inbox.h"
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
    static_cast<StepRecorder*>(self)->Put({from, to, cause, Code(value)});
  }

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
};

class ControlTest : public StartedTest {
 protected:
  ControlTest() : StartedTest(lab::OwnNetwork()) {}

  // No state machine may be running.
  void LoadSettings(const SettingChanges& changes) {
    MakeSampleDevice(device_, changes);
    kroRegMgrModuleStart();
  }

  // Moves time by a second, and returns when `machines` have noticed that and wait again: those
  // that run or are to retry look at their settings once a second. So they have dealt with all that
  // had happened before.
  static bool PassASecond(int machines = 1) {
    using std::chrono::seconds;
    const platform::Deadline next_look = platform::After(seconds(2));
    platform::PassTime(seconds(1));
    return Eventually([=] {
      const platform::Deadline latest = platform::After(seconds(1));
      return std::ranges::count_if(platform::PendingDeadlines(), [=](platform::Deadline deadline) {
               return next_look <= deadline && deadline <= latest;
             }) >= machines;
    });
  }
};

inline std::string AddressesOf(const std::string& interface) {
  return lab::Run("ip -4 -o address show " + interface + " | awk '{printf \"%s\", $4}'");
}

inline bool IsUp(const std::string& interface) {
  return !lab::Run("ip link show " + interface + " up").empty();
}
