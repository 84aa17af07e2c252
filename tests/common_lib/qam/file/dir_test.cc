#include "common_lib/qam/file/dir.h"

#include <dirent.h>
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <map>

#include "support/device.h"

namespace {
bool types_are_given = true;
}

extern "C" dirent* __real_readdir(DIR* stream);
extern "C" dirent* __wrap_readdir(DIR* stream) {
  dirent* const entry = __real_readdir(stream);
  if (entry != nullptr && !types_are_given) entry->d_type = DT_UNKNOWN;
  return entry;
}

namespace qam {
namespace {

namespace fs = std::filesystem;
using base::ErrorCode;

class DirTest : public DeviceTest {
 protected:
  fs::path top() { return device_.ryx_user_partition(); }

  // Makes one entry of each kind, except for devices, which only root can make.
  void Fill(const fs::path& folder) {
    fs::create_directories(folder / "folder");
    std::ofstream(folder / "file") << "text";
    fs::create_symlink("missing", folder / "dangling");
    fs::create_directory_symlink("/outside", folder / "link");
    EXPECT_EQ(mkfifo((folder / "fifo").c_str(), 0600), 0);
    EXPECT_EQ(mknod((folder / "socket").c_str(), S_IFSOCK | 0600, 0), 0);
  }
};

TEST_F(DirTest, AFolderIsRead) {
  Fill(top() / "a");
  const std::map<std::string, int32_t> expected = {{".", 0},      {"..", 0},       {"folder", 0},
                                                   {"file", 1},   {"dangling", 1}, {"link", 1},
                                                   {"socket", 3}, {"fifo", 3}};
  for (const bool given : {true, false}) {
    types_are_given = given;
    Dir dir;
    EXPECT_EQ(dir.Open("/ryx_user/a"), 0);
    std::map<std::string, int32_t> entries;
    DirEnt entry;
    int32_t result;
    while ((result = dir.Read(&entry)) == 0) entries[entry.name] = entry.type;
    EXPECT_EQ(result, ErrorCode(0x80af5902));
    EXPECT_EQ(entries, expected) << given;

    EXPECT_EQ(dir.Open("/ryx_user/missing"), ErrorCode(0x80af5901));
    EXPECT_EQ(dir.Open("/ryx_user/a/file"), ErrorCode(0x80af5901));
    EXPECT_EQ(dir.Open("/ryx_user/a/folder"), 0);
    EXPECT_EQ(dir.Read(&entry), 0);
    EXPECT_EQ(dir.Read(nullptr), ErrorCode(0x80af5901));
    dir.Close();
    EXPECT_EQ(dir.Read(&entry), ErrorCode(0x80af5901));
  }
}

TEST_F(DirTest, FoldersAreMadeAndRemoved) {
  EXPECT_EQ(Dir::Create("/ryx_user/a/b"), -1);
  EXPECT_EQ(Dir::CreateRecursive("/ryx_user/a/b/c"), 0);
  EXPECT_EQ(fs::status(top() / "a/b").permissions(), fs::perms::owner_all);
  EXPECT_EQ(Dir::CreateRecursive("/ryx_user/a/b/c"), -1);
  EXPECT_EQ(Dir::CreateRecursive("/ryx_user/a/d/"), -1);
  EXPECT_TRUE(Dir::IsDirectory("/ryx_user/a/d"));
  EXPECT_EQ(Dir::CreateRecursive(""), -1);
  EXPECT_EQ(Dir::CreateRecursive(nullptr), -1);

  std::ofstream(top() / "a/b/file") << "text";
  EXPECT_TRUE(Dir::IsExist("/ryx_user/a/b/file"));
  EXPECT_FALSE(Dir::IsDirectory("/ryx_user/a/b/file"));
  EXPECT_FALSE(Dir::IsExist("/ryx_user/missing"));
  EXPECT_FALSE(Dir::IsDirectory("/ryx_user/missing"));

  EXPECT_EQ(Dir::Remove("/ryx_user/a/b"), -1);
  EXPECT_EQ(Dir::Remove("/ryx_user/a/b/file"), 0);
  EXPECT_EQ(Dir::Remove("/ryx_user/a/b/c"), 0);
  EXPECT_EQ(Dir::Remove("/ryx_user/a/b"), 0);
  EXPECT_EQ(Dir::Remove("/ryx_user/a/b"), 0);
  EXPECT_EQ(Dir::Remove(nullptr), ErrorCode(0x80af5901));
  EXPECT_FALSE(fs::exists(top() / "a/b"));
}

TEST_F(DirTest, ATreeIsRemovedAndNothingBesideIt) {
  fs::create_directory(top() / "outside");
  std::ofstream(top() / "outside/file") << "text";
  for (const char* folder : {"tree", "tree/a", "tree/a/b", "tree/c"}) Fill(top() / folder);
  ASSERT_TRUE(Dir::IsExist("/ryx_user/tree/link/file"));

  for (const char* link : {"/ryx_user/tree/c/link", "/ryx_user/tree/a/link/"}) {
    EXPECT_EQ(Dir::RemoveRecursive(link), 0) << link;
  }
  EXPECT_FALSE(fs::is_symlink(top() / "tree/c/link"));
  EXPECT_FALSE(fs::is_symlink(top() / "tree/a/link"));
  EXPECT_EQ(Dir::RemoveRecursive("/ryx_user/tree/c/dangling"), 0);
  EXPECT_FALSE(fs::is_symlink(top() / "tree/c/dangling"));
  EXPECT_EQ(Dir::RemoveRecursive("/ryx_user/tree/file"), 0);
  EXPECT_FALSE(fs::exists(top() / "tree/file"));

  EXPECT_EQ(Dir::RemoveRecursive("/ryx_user/tree/"), 0);
  EXPECT_FALSE(fs::exists(top() / "tree"));
  EXPECT_TRUE(fs::exists(top() / "outside/file"));
  EXPECT_EQ(Dir::RemoveRecursive("/ryx_user/tree"), 0);
}

TEST_F(DirTest, AReadOnlyTreeStays) {
  fs::create_directory(device_.user_partition() / "tree");
  std::ofstream(device_.user_partition() / "tree/file") << "text";
  EXPECT_EQ(Dir::RemoveRecursive("/user/tree"), -1);
  EXPECT_EQ(Dir::Remove("/user/tree/file"), -1);
  EXPECT_TRUE(fs::exists(device_.user_partition() / "tree/file"));
}

}  // namespace
}  // namespace qam
