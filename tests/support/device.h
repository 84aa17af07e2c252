// A device in a temporary folder, for tests that run what needs one.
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

// Makes the folder and names it in RYX_DEVICE; removes it at the end. The device has its two empty
// partitions and no settings.
class TestDevice {
 public:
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
  // What the process sees as "/user" and "/ryx_user".
  std::filesystem::path user_partition() const { return folder_ / "root/dev/da0x13.crypt"; }
  std::filesystem::path ryx_user_partition() const { return folder_ / "root/dev/da0x14.crypt"; }

  // One line for each request to boot the main processor.
  std::string BootRequests() const { return ReadFile(folder_ / "boot_requests"); }

  // Moves the clocks of the core process that runs on this device, a moment from now.
  void PassTime(std::chrono::seconds time) const {
    EXPECT_GT(dprintf(clock_.get(), "%ld\n", time.count()), 0);
  }

 private:
  std::filesystem::path folder_;
  base::Descriptor clock_;
};

class DeviceTest : public testing::Test {
 protected:
  TestDevice device_;
};
