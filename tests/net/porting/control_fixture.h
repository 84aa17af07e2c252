// For tests of the two state machines, in the lab's network.
#pragma once

#include <gmock/gmock.h>

#include <chrono>
#include <condition_variable>
#include <ostream>
#include <utility>
#include <vector>

#include "base/mutex.h"
#include "lab/network_lab.h"
#include "net/libnet/started.h"
#include "net/porting/sample_settings.h"
#include "system/regmgr/regmgr.h"

// What other threads have said, for the test to read in order.
template <typename T>
class Inbox {
 public:
  void Put(const T& item) {
    base::Lock hold(lock_);
    items_.push_back(item);
    changed_.notify_all();
  }

  // The next ones; fewer if they don't come within half a minute.
  std::vector<T> Next(size_t count) {
    base::Lock hold(lock_);
    changed_.wait_for(lock_, std::chrono::seconds(30),
                      [&]() REQUIRES(lock_) { return items_.size() >= count; });
    const auto end = items_.begin() + std::min(count, items_.size());
    std::vector<T> next(items_.begin(), end);
    items_.erase(items_.begin(), end);
    return next;
  }

  // Those that have come by now.
  std::vector<T> Rest() {
    base::Lock hold(lock_);
    return std::exchange(items_, {});
  }

 private:
  base::Mutex lock_;
  std::condition_variable_any changed_;
  std::vector<T> items_ GUARDED_BY(lock_);
};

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
  // The callback; its argument is the recorder.
  static void Record(int32_t from, int32_t to, int32_t cause, int32_t value, int32_t, void* self) {
    static_cast<StepRecorder*>(self)->Put({from, to, cause, Code(value)});
  }

  // Whether these come next.
  testing::AssertionResult Follow(const std::vector<Step>& expected) {
    const std::vector<Step> steps = Next(expected.size());
    if (steps == expected) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "the steps were " << testing::PrintToString(steps);
  }

  // Whether this one comes, after any others.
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

  // Not while a machine runs.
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
