// A device and the transfer engine's heap, for tests that don't start the engine itself.
#pragma once

#include <atomic>
#include <vector>

#include "dreb/base/cancel.h"
#include "dreb/base/heap.h"
#include "dreb/base/param/param_base.h"
#include "platform/file.h"
#include "support/code.h"
#include "support/device.h"

// Starts the engine's heap and the locks of the tasks' parameters. Makes "/user" writable, and
// creates the task folder in it.
class EngineBase {
 public:
  explicit EngineBase(const TestDevice& device) {
    std::filesystem::create_directories(device.user_partition() / "dreb/task");
    EXPECT_EQ(platform::Unmount("/user", 0), 0);
    EXPECT_EQ(platform::Mount("/user", "/dev/da0x13.crypt", 0), 0);
    EXPECT_EQ(oru::OruHeap::init(0x400000, "KroDrebHeap"), 0);
    oru::OruParamBase::init();
    free_at_start_ = oru::OruHeap::getFreeSize();
  }
  ~EngineBase() {
    EXPECT_EQ(oru::OruHeap::getFreeSize(), free_at_start_) << "something is left on the heap";
    oru::OruParamBase::term();
    oru::OruHeap::term();
  }

 private:
  uint32_t free_at_start_;
};

class EngineBaseTest : public DeviceTest {
 protected:
  // Returns the host's path of "/user/NAME".
  std::filesystem::path Host(const std::string& name) const {
    return device_.user_partition() / name;
  }

  EngineBase base_{device_};
};

// Keeps the engine's heap full while it exists.
class FullHeap {
 public:
  FullHeap() {
    for (size_t size = oru::OruHeap::getSize(); size > 0; size /= 2) {
      while (void* block = oru::OruHeap::malloc(size)) blocks_.push_back(block);
    }
  }
  ~FullHeap() {
    for (void* block : blocks_) oru::OruHeap::free(block);
  }

 private:
  std::vector<void*> blocks_;
};

// A token that a test cancels.
class TestCancel : public oru::OruCancel {
 public:
  bool IsCanceled() const override { return canceled_; }
  void Cancel() override {
    canceled_ = true;
    OruCancel::Cancel();
  }

 private:
  std::atomic<bool> canceled_ = false;
};
