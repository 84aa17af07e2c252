#include "platform/file.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <fstream>
#include <thread>

#include "base/descriptor.h"
#include "platform/errors.h"
#include "support/device.h"

namespace platform {
namespace {

void Write(const std::filesystem::path& file, const std::string& text) {
  std::ofstream(file) << text;
}

// Returns the contents of a file as the process sees it, or the negative error number as text.
std::string Content(const char* path) {
  const int32_t result = Open(path, kReadOnlyFile, 0);
  if (result < 0) return std::to_string(result);
  const base::Descriptor file(result);
  char text[100];
  return {text, static_cast<size_t>(read(file.get(), text, sizeof text))};
}

class FileTest : public DeviceTest {
 protected:
  FileTest() { Write(device_.user_partition() / "file", "in the partition"); }

  std::filesystem::path root() { return device_.folder() / "root"; }
};

TEST_F(FileTest, AFileExistsWhileItsPartitionIsMounted) {
  struct stat status;
  EXPECT_EQ(Content("/user/file"), "in the partition");
  // What the host has at the same place must not show through.
  std::filesystem::create_directories(root() / "user");
  Write(root() / "user/file", "below the mount point");
  EXPECT_EQ(Content("/user/file"), "in the partition");

  EXPECT_EQ(Unmount("/user", 0), 0);
  EXPECT_EQ(Open("/user/file", kReadOnlyFile, 0), -kNoEntry);
  EXPECT_EQ(Stat("/user", &status), -kNoEntry);
  EXPECT_EQ(MakeDirectory("/user/folder", 0700), -kNoEntry);
  EXPECT_EQ(Unmount("/user", 0), -kInvalid);

  EXPECT_EQ(Mount("/user", "/dev/da0x99.crypt", 0), -kNoEntry);
  EXPECT_EQ(Mount("/user", "/dev/da0x13.crypt", kMountReadOnly), 0);
  EXPECT_EQ(Mount("/user", "/dev/da0x13.crypt", kMountReadOnly), -kBusy);
  EXPECT_EQ(Content("/user/file"), "in the partition");
}

TEST_F(FileTest, AReadOnlyPartitionRefusesEveryChange) {
  for (int32_t flags : {0x1, 0x2, 0x200, 0x400, 0x601, 0x602}) {
    EXPECT_EQ(Open("/user/file", flags, 0600), -kReadOnly) << std::hex << flags;
  }
  EXPECT_EQ(Truncate("/user/file", 0), -kReadOnly);
  EXPECT_EQ(ChangeMode("/user/file", 0), -kReadOnly);
  EXPECT_EQ(Unlink("/user/file"), -kReadOnly);
  EXPECT_EQ(MakeDirectory("/user/folder", 0700), -kReadOnly);
  EXPECT_EQ(RemoveDirectory("/user"), -kReadOnly);
  EXPECT_EQ(Remove("/user/file"), -kReadOnly);
  EXPECT_EQ(OpenToEmpty("/user"), -kReadOnly);
  EXPECT_EQ(Rename("/user/file", "/user/other"), -kReadOnly);
  EXPECT_EQ(Rename("/user/file", "/ryx_user/file"), -kReadOnly);
  EXPECT_EQ(Content("/user/file"), "in the partition");
}

TEST_F(FileTest, AnOpenFileKeepsItsPartitionMounted) {
  const auto open_each_way = [](const char* path, int32_t flags) {
    const base::Descriptor file(Open(path, flags, 0600));
    EXPECT_TRUE(file) << path;
    EXPECT_EQ(Unmount("/ryx_user", 0), -kBusy) << path;
    EXPECT_EQ(Unlink("/ryx_user/file"), flags == kDirectory ? -kNoEntry : 0);
    EXPECT_EQ(Unmount("/ryx_user", 0), -kBusy) << path << " unlinked";
  };
  open_each_way("/ryx_user/file", kReadWrite | kCreate);
  open_each_way("/ryx_user", kDirectory);
  const base::Descriptor elsewhere(Open("/user/file", kReadOnlyFile, 0));
  EXPECT_EQ(Unmount("/ryx_user", 0), 0);
}

TEST_F(FileTest, OpenFlagsHaveTheCoprocessorsMeaning) {
  umask(022);
  const auto write_with = [](int32_t flags) {
    const base::Descriptor file(Open("/ryx_user/file", flags, 0640));
    return file && write(file.get(), "new", 3) == 3;
  };
  const std::filesystem::path file = device_.ryx_user_partition() / "file";
  struct {
    int32_t flags;
    const char* result;
  } const cases[] = {{0x1, "newlongtext"}, {0x9, "oldlongtextnew"}, {0x601, "new"}, {0x602, "new"}};
  for (const auto& each : cases) {
    Write(file, "oldlongtext");
    EXPECT_TRUE(write_with(each.flags));
    EXPECT_EQ(ReadFile(file), each.result) << std::hex << each.flags;
  }
  EXPECT_EQ(Open("/ryx_user/file", 0xa02, 0640), -kExists);

  std::filesystem::remove(file);
  EXPECT_EQ(Open("/ryx_user/file", kWriteOnly, 0640), -kNoEntry);
  EXPECT_TRUE(write_with(0x601));
  struct stat status;
  ASSERT_EQ(Stat("/ryx_user/file", &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0640u);
  EXPECT_EQ(Open("/ryx_user/file", 0x40000000, 0), -kInvalid);

  // Other programs that the process starts get none of its files.
  const base::Descriptor open(Open("/ryx_user/file", kReadOnlyFile, 0));
  EXPECT_EQ(fcntl(open.get(), F_GETFD), FD_CLOEXEC);
}

TEST_F(FileTest, NothingLeadsOutOfTheRootOrAPartition) {
  Write(device_.folder() / "secret", "outside");
  Write(root() / "file", "in the root");
  std::filesystem::create_symlink("../../../secret", device_.user_partition() / "up");
  std::filesystem::create_symlink(device_.folder() / "secret", device_.user_partition() / "host");
  std::filesystem::create_symlink("/file", device_.user_partition() / "top");
  std::filesystem::create_directory_symlink("/../..", device_.ryx_user_partition() / "folder");

  const std::string missing = std::to_string(-kNoEntry);
  EXPECT_EQ(Content("/../secret"), missing);
  EXPECT_EQ(Content("/user/../../../secret"), missing);
  EXPECT_EQ(Content("/user/up"), missing);
  EXPECT_EQ(Content("/user/host"), missing);
  EXPECT_EQ(Content("/user/top"), "in the partition");
  // The partition's folder can also be reached by its own path, but not through "/user/..".
  EXPECT_EQ(Open("/user/../dev/da0x13.crypt/file", kReadWrite, 0), -kNoEntry);

  EXPECT_EQ(Unlink("/ryx_user/folder/secret"), -kNoEntry);
  EXPECT_EQ(Unlink("/ryx_user/../../../secret"), -kNoEntry);
  EXPECT_EQ(MakeDirectory("/ryx_user/folder/made", 0700), 0);
  EXPECT_TRUE(std::filesystem::exists(device_.ryx_user_partition() / "made"));
  EXPECT_EQ(ReadFile(device_.folder() / "secret"), "outside");

  for (const char* path : {"user/file", "//user//file", "/./user/./file", "/dev/../../user/file"}) {
    EXPECT_EQ(Content(path), "in the partition") << path;
  }
}

TEST_F(FileTest, NamesAreChangedWhereTheyStand) {
  struct stat status;
  EXPECT_EQ(MakeDirectory("/ryx_user/a", 0700), 0);
  EXPECT_EQ(MakeDirectory("/ryx_user/a/b/", 0700), 0);
  EXPECT_EQ(MakeDirectory("/ryx_user/a/b/", 0700), -kExists);
  EXPECT_EQ(MakeDirectory("/ryx_user", 0700), -kExists);
  EXPECT_EQ(MakeDirectory("/", 0700), -kExists);
  EXPECT_EQ(MakeDirectory("/ryx_user/missing/c", 0700), -kNoEntry);
  EXPECT_EQ(RemoveDirectory("/ryx_user/a"), -kNotEmpty);

  Write(device_.ryx_user_partition() / "a/file", "text");
  EXPECT_EQ(Rename("/ryx_user/a/file", "/ryx_user/a/b/moved"), 0);
  EXPECT_EQ(Content("/ryx_user/a/b/moved"), "text");
  EXPECT_EQ(Rename("/ryx_user/a/b/moved", "/moved"), -kOtherDevice);
  EXPECT_EQ(Truncate("/ryx_user/a/b/moved", 2), 0);
  EXPECT_EQ(Content("/ryx_user/a/b/moved"), "te");
  EXPECT_EQ(ChangeMode("/ryx_user/a/b/moved", 0400), 0);
  EXPECT_EQ(Stat("/ryx_user/a/b/moved", &status), 0);
  EXPECT_EQ(status.st_mode & 07777, 0400u);

  // Stat follows a link. LinkStat and Unlink take the link itself.
  std::filesystem::create_symlink("a/b/moved", device_.ryx_user_partition() / "link");
  EXPECT_EQ(Stat("/ryx_user/link", &status), 0);
  EXPECT_TRUE(S_ISREG(status.st_mode));
  EXPECT_EQ(LinkStat("/ryx_user/link", &status), 0);
  EXPECT_TRUE(S_ISLNK(status.st_mode));
  EXPECT_EQ(Unlink("/ryx_user/link"), 0);
  EXPECT_EQ(Content("/ryx_user/a/b/moved"), "te");

  EXPECT_EQ(Unlink("/ryx_user/a/b/moved"), 0);
  EXPECT_EQ(RemoveDirectory("/ryx_user/a/b"), 0);
  EXPECT_EQ(Stat("/ryx_user/a/b", &status), -kNoEntry);
  EXPECT_EQ(Stat("", &status), -kNoEntry);
  EXPECT_EQ(Stat(nullptr, &status), -kBadAddress);
}

TEST_F(FileTest, AFolderIsEmptiedByItsDescriptor) {
  const std::filesystem::path top = device_.ryx_user_partition();
  std::filesystem::create_directories(top / "a/b");
  std::filesystem::create_directory_symlink("a", top / "link");
  EXPECT_EQ(OpenToEmpty("/ryx_user/link"), -kNotDirectory);
  const base::Descriptor partition(OpenToEmpty("/ryx_user"));
  EXPECT_EQ(OpenToEmpty(partition.get(), "link"), -kNotDirectory);
  const base::Descriptor folder(OpenToEmpty(partition.get(), "a"));
  EXPECT_EQ(unlinkat(folder.get(), "b", AT_REMOVEDIR), 0);

  EXPECT_EQ(Remove("/ryx_user/link"), 0);
  EXPECT_EQ(Remove("/ryx_user/a"), 0);
  EXPECT_EQ(Remove("/ryx_user/a"), -kNoEntry);
}

// An open file must keep its partition from being unmounted, however close the two calls come.
TEST_F(FileTest, OpeningAndUnmountingDoNotRace) {
  std::atomic<bool> stop = false;
  std::atomic<int> opened = 0;
  std::vector<std::thread> readers;
  for (int i = 0; i < 3; ++i) {
    readers.emplace_back([&] {
      while (!stop) {
        const base::Descriptor file(Open("/user/file", kReadOnlyFile, 0));
        if (!file) continue;
        ++opened;
        // The partition stays mounted while the file is open, so the file must be found.
        struct stat status;
        EXPECT_EQ(Stat("/user/file", &status), 0);
      }
    });
  }
  for (int unmounted = 0; unmounted < 50 || opened < 50;) {
    const int32_t result = Unmount("/user", 0);
    ASSERT_THAT(result, testing::AnyOf(0, -kBusy));
    if (result == 0) {
      ++unmounted;
      ASSERT_EQ(Mount("/user", "/dev/da0x13.crypt", kMountReadOnly), 0);
    }
  }
  stop = true;
  for (std::thread& reader : readers) reader.join();
}

}  // namespace
}  // namespace platform
