// A device in a temporary folder, for tests of anything that uses files, settings or hosts.
// platform/device.h describes what is in such a folder.
#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/stat.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <string>

#include "base/descriptor.h"
#include "support/files.h"

// Makes the folder and sets the environment variable RYX_DEVICE to its path. The destructor removes
// the folder. The device has two empty partitions and no settings. Create it before the test calls
// anything that reads device.conf, because that file is read only once.
class TestDevice {
 public:
  // `conf` is the text of device.conf.
  explicit TestDevice(const std::string& conf = {}) {
    std::string folder = (std::filesystem::temp_directory_path() / "ryx_device.XXXXXX").string();
    folder_ = mkdtemp(folder.data());
    std::filesystem::create_directories(user_partition());
    std::filesystem::create_directories(ryx_user_partition());
    std::ofstream(folder_ / "device.conf") << conf;
    mkfifo((folder_ / "clock").c_str(), 0600);
    clock_ = base::Descriptor(open((folder_ / "clock").c_str(), O_RDWR | O_CLOEXEC));
    setenv("RYX_DEVICE", folder_.c_str(), 1);
  }
  ~TestDevice() { std::filesystem::remove_all(folder_); }
  TestDevice(const TestDevice&) = delete;
  TestDevice& operator=(const TestDevice&) = delete;

  const std::filesystem::path& folder() const { return folder_; }
  // Returns the folder on the host that the process sees as "/user".
  std::filesystem::path user_partition() const { return folder_ / "root/dev/da0x13.crypt"; }
  // Returns the folder on the host that the process sees as "/ryx_user".
  std::filesystem::path ryx_user_partition() const { return folder_ / "root/dev/da0x14.crypt"; }

  // Returns the requests to boot the main processor, one per line (platform/boot.h).
  std::string BootRequests() const { return ReadFile(folder_ / "boot_requests"); }

  // Lets time pass for a core process that the test has started as a program of its own. That takes
  // effect a moment later. For code that runs inside the test, call platform::PassTime instead.
  void PassTime(std::chrono::seconds time) const {
    EXPECT_GT(dprintf(clock_.get(), "%jd\n", intmax_t{time.count()}), 0);
  }

 private:
  std::filesystem::path folder_;
  base::Descriptor clock_;
};

// A fixture for tests that need no more than a device.
class DeviceTest : public testing::Test {
 protected:
  TestDevice device_;
};
