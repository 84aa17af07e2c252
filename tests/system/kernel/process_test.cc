#include "system/kernel/process.h"

#include <gtest/gtest.h>

#include <string>

#include "base/result.h"
#include "support/device_settings.h"

namespace {

using KernelProcessTest = DeviceTest;

TEST_F(KernelProcessTest, TheSystemVersionIsKnownOnceThereAreSettings) {
  KroKernelSwVersion version;
  memset(&version, 0x55, sizeof version);
  EXPECT_EQ(kroKernelRyxInit(), 0);  // even without a settings file
  EXPECT_EQ(kroKernelGetSystemSwVersion(&version), base::ErrorCode(0x80020006));
  EXPECT_EQ(version.version, 0x55555555u);

  WriteSettings(device_, "SystemSoftwareVersion = 7\n");
  EXPECT_EQ(kroKernelRyxInit(), 0);
  EXPECT_EQ(kroKernelGetSystemSwVersion(&version), 0);
  EXPECT_EQ(version.version, 0x01610001u);
  EXPECT_EQ(std::string(version.versionString, sizeof version.versionString),
            " 1.610.001" + std::string(18, '\0'));
  EXPECT_EQ(version.size, 0x55555555u);
  EXPECT_EQ(kroKernelGetSystemSwVersion(nullptr), base::ErrorCode(0x80020016));
}

TEST_F(KernelProcessTest, IpcPathsTake31CharactersOfTheName) {
  char path[44];
  EXPECT_EQ(kroKernelGetIpcPath("short", path), 0);
  EXPECT_STREQ(path, "/system_tmp/short");
  EXPECT_EQ(kroKernelGetIpcPath("0123456789012345678901234567890123456789", path), 0);
  EXPECT_STREQ(path, "/system_tmp/0123456789012345678901234567890");
  EXPECT_EQ(kroKernelGetIpcPath(nullptr, path), base::ErrorCode(0x80020016));
}

}  // namespace
