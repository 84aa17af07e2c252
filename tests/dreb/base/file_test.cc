// Files, folders, task paths, the output stream and the file reader.
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>

#include "dreb/base/base_fixture.h"
#include "dreb/base/file/file_reader.h"
#include "dreb/base/file/file_ut.h"
#include "dreb/base/file/output_stream.h"
#include "dreb/base/file/task_path.h"
#include "support/bytes.h"
#include "support/eventually.h"
#include "support/files.h"
#include "support/output.h"
#include "support/system_calls.h"

namespace oru {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

using FileTest = EngineBaseTest;

TEST_F(FileTest, ACopyIsWholeOrIsNotThere) {
  // The sizes fall, so each copy replaces a longer file. 32769 and 32768 lie on both sides of a 32
  // KiB border, and an empty source must still give a file.
  for (const size_t size : {5'000'000, 32769, 32768, 1, 0}) {
    const std::string content = RandomBytes(size);
    fs::remove(Host("from"));
    WriteFile(Host("from"), content);
    EXPECT_EQ(OruFileUT::copy("/user/from", "/user/to"), 0);
    EXPECT_TRUE(fs::exists(Host("to")) && ReadFile(Host("to")) == content) << size;
    // Leaves a target that is longer than the next source. A copy that did not cut the old file
    // would keep its tail.
    fs::resize_file(Host("to"), size + 5);
  }
  EXPECT_EQ(OruFileUT::copy("/user/none", "/user/to"), -1);
  WriteFile(Host("from"), RandomBytes(40000));
  // The same file under another spelling. Opening it as the target would empty the source before
  // it is read, so the copy must be refused and the 40000 bytes kept.
  EXPECT_LT(OruFileUT::copy("/user/from", "/user/./from"), 0);
  EXPECT_EQ(fs::file_size(Host("from")), 40000u);

  // The last write is incomplete.
  signal(SIGXFSZ, SIG_IGN);
  // The source has 40000 bytes but just 39000 may be written. As the signal is ignored, the write
  // reports the problem instead of ending the process.
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  limit.rlim_cur = 39000;
  setrlimit(RLIMIT_FSIZE, &limit);
  EXPECT_EQ(OruFileUT::copy("/user/from", "/user/to"), -1);
  // Neither the cut copy nor the older target may remain, or a caller could take it for a whole
  // file.
  EXPECT_FALSE(fs::exists(Host("to")));
}

TEST_F(FileTest, RemovingATreeFollowsNoLink) {
  WriteFile(Host("outside/kept"), "x");
  WriteFile(Host("tree/a/b/file"), "x");
  // The target is relative to the folder of the link, so from tree/a it leads to the outside
  // folder.
  fs::create_directory_symlink("../../outside", Host("tree/a/link"));
  fs::create_directory_symlink("outside", Host("link"));
  EXPECT_EQ(OruFileUT::removeDir("/user/tree"), 0);
  // Here the path itself is a link. The link goes, and the folder behind it stays.
  EXPECT_EQ(OruFileUT::removeDir("/user/link"), 0);
  EXPECT_FALSE(fs::exists(Host("tree")) || fs::is_symlink(Host("link")));
  EXPECT_EQ(ReadFile(Host("outside/kept")), "x");
}

TEST_F(FileTest, FailuresSayWhereTheyHappened) {
  WriteFile(Host("file"), "x");
  uint64_t size;
  // The cases share one result code, so the text in the log is what tells them apart. For
  // /user/file/a/b it names /user/file, the part of the path that is no folder.
  const std::pair<std::function<int32_t()>, const char*> cases[] = {
      {[] { return OruFileUT::CreateDirectory("/user/file/a/b"); }, "[565]/user/file\n"},
      {[] { return OruFileUT::CreateDirectory("/user/file"); }, "[572]/user/file\n"},
      {[] { return OruFileUT::CreateFile("/user/file"); }, "[602]80020011\n"},
      {[] { return OruFileUT::removeDir("/user/none"); }, "[624]80020002\n"},
      {[&] { return OruFileUT::GetFileLength("/user/none", size); }, "[639]\n"},
      {[] { return OruFileUT::Move("/user/none", "/user/b"); }, "[660]80020002\n"},
  };
  for (const auto& each : cases) {
    int32_t result;
    // CapturedOutput returns what was printed, so the call's own result leaves through a captured
    // variable.
    EXPECT_EQ(CapturedOutput([&] { result = each.first(); }),
              std::string("[DREB] ERROR [1007]") + each.second);
    EXPECT_EQ(Code(result), 0x80990008) << each.second;
  }
  // A path that does not start with a slash is refused with another code than a failing system
  // call.
  EXPECT_EQ(Code(OruFileUT::CreateDirectory("user/a")), 0x80990004);
  EXPECT_EQ(OruFileUT::CreateDirectory("/user/a/b/c/"), 0);
  // A folder exists but has no file length, which gives a different code than the missing path
  // above.
  EXPECT_EQ(Code(OruFileUT::GetFileLength("/user/a/b/c", size)), 0x80990004);
  // On a read-only mount the folder is found but cannot be removed, so the logged code is no
  // longer that of a missing path.
  platform::Unmount("/user", 0);
  platform::Mount("/user", "/dev/da0x13.crypt", platform::kMountReadOnly);
  EXPECT_EQ(CapturedOutput([] { EXPECT_EQ(Code(OruFileUT::removeDir("/user/a")), 0x80990008); }),
            "[DREB] ERROR [1007][624]8002001e\n");
}

TEST_F(FileTest, OnlyTheRegularFilesOfAFolderAreCarried) {
  WriteFile(Host("from/file"), "x");
  WriteFile(Host("from/folder/inner"), "y");
  EXPECT_EQ(Code(OruFileUT::copyFiles("/user/from/file", "/user/to", false)), 0x80020014);
  // The missing parents of the target are created, while the folder inside the source is left out.
  EXPECT_EQ(OruFileUT::copyFiles("/user/from", "/user/new/to", false), 0);
  EXPECT_EQ(ReadFile(Host("new/to/file")), "x");
  EXPECT_FALSE(fs::exists(Host("new/to/folder")));
  // The two calls differ just in the flag. The target already exists from the copy above: false
  // refuses it, true moves the file in and removes the source folder.
  EXPECT_LT(OruFileUT::moveFiles("/user/from/folder", "/user/new/to", false), 0);
  EXPECT_EQ(OruFileUT::moveFiles("/user/from/folder", "/user/new/to", true), 0);
  EXPECT_EQ(ReadFile(Host("new/to/inner")), "y");
  EXPECT_FALSE(fs::exists(Host("from/folder")));
}

TEST_F(FileTest, AFileThatIsMadeLongerHoldsNothingOfTheHeap) {
  { const oruvector<char> secrets(2 << 20, 's'); }
  // The vector above filled 2 MiB with 's' and has been freed. A buffer taken from there and
  // written without clearing would put those letters in the file.
  EXPECT_EQ(OruFileUT::truncate("/user/file", 3), 0);
  EXPECT_EQ(ReadFile(Host("file")), std::string(3, '\0'));
  EXPECT_THAT(CapturedOutput([] { OruFileUT::truncate2("/user/file", 1'100'000); }),
              testing::StartsWith("@@@@@@@@@@@@@ size = 1100000, "));
  EXPECT_TRUE(ReadFile(Host("file")) == std::string(1'100'000, '\0'));
}

TEST_F(FileTest, ATaskPathGrowsWithItsName) {
  OruTaskPath path;
  // Before initialize there is no folder to build on, so joining gives null and formatting fails.
  EXPECT_EQ(path.join("/a"), nullptr);
  EXPECT_LT(path.format("/%d", 1), 0);
  // The task number becomes eight hexadecimal digits, so -2 names the folder fffffffe.
  ASSERT_EQ(path.initialize(-2, 4), 0);
  const std::string name = "/" + std::string(200, 'n');
  EXPECT_EQ(path.join(name.c_str()), "/user/dreb/task/fffffffe" + name);
  // Formatting replaces what was joined before. The result has the name twice, where appending
  // would give it three times.
  EXPECT_EQ(path.format("%s%s", name.c_str(), name.c_str()), 0);
  EXPECT_EQ(path.c_str(), "/user/dreb/task/fffffffe" + name + name);
  EXPECT_STREQ(path.getDir(), "/user/dreb/task/fffffffe");
  WriteFile(Host("dreb/task/fffffffe/file"), "x");
  // A single | runs both calls, so this also shows that unlinking something already gone succeeds.
  EXPECT_EQ(path.unlink() | path.unlink(), 0);
  EXPECT_FALSE(path.isExist());
}

TEST_F(FileTest, ASyncThatHasFailedFailsUntilTheFileIsOpenedAgain) {
  WriteFile(Host("file"), "");
  OruOutputStream stream;
  bool fails = true;
  // The exchange yields true once, so the first fsync fails with EIO and later ones go through.
  const auto once = [&](const SystemCall&) { return std::exchange(fails, false) ? EIO : 0; };
  InterceptCalls({SYS_fsync}, once, [&] {
    stream.OpenLocalFile("/user/file");
    EXPECT_EQ(Code(stream.Sync()), 0x80020005);
    // The system call would succeed now, but data may have been lost with the first failure, so
    // the stream must keep reporting it until the file is opened again.
    EXPECT_EQ(Code(stream.Sync()), 0x80020005);
    stream.OpenLocalFile("/user/file");
    EXPECT_EQ(stream.Sync(), 0);
  });
}

TEST_F(FileTest, AStreamWritesIntoItsFileAndRefusesWithoutOne) {
  WriteFile(Host("file"), "012345");
  OruOutputStream stream;
  EXPECT_EQ(Code(stream.SeekSet(0)), 0x80990051);
  ASSERT_EQ(stream.OpenLocalFile("/user/file"), 0);
  // A failed open must leave the earlier file in place, since the seek and the write below still
  // go to it.
  EXPECT_EQ(Code(stream.OpenLocalFile("/user/none")), 0x80020002);
  // Four back from the end of six characters is offset 2, so "ab" replaces "23".
  EXPECT_EQ(stream.SeekEnd(-4), 0);
  EXPECT_EQ(stream.Write("ab", 2), 0);
  stream.Close();
  EXPECT_EQ(Code(stream.Write("c", 1)), 0x80990054);
  EXPECT_EQ(ReadFile(Host("file")), "01ab45");
}

TEST_F(FileTest, AReaderGoesOnBehindWhatItHasRead) {
  WriteFile(Host("file"), "0123456789");
  OruFileReader reader("/user/file", nullptr);
  char text[9] = {};
  uint64_t count;
  // Takes "56" from offset 5 and leaves the position at 7, where the next read goes on.
  EXPECT_EQ(reader.readOffset(text, 2, 5, &count), 0);
  EXPECT_FALSE(reader.isEof());
  // Six bytes are asked for but three are left. That is a success with a count of 3, and the zeros
  // in the array end the string.
  EXPECT_EQ(reader.read(text + 2, 6, &count), 0);
  EXPECT_STREQ(text, "56789");
  EXPECT_EQ(count, 3u);
  EXPECT_TRUE(reader.isEof());
  reader.close();
  EXPECT_LT(reader.read(text, 1, &count), 0);
}

TEST_F(FileTest, AReaderTriesSixtyTimesForAFileThatIsUnavailable) {
  const std::string name = "a file with a name that needs the heap";
  WriteFile(Host(name), "0123456789");
  // The path is a temporary that dies with this statement, so the reader needs its own copy for
  // the reads below.
  OruFileReader reader(("/user/" + name).c_str(), nullptr);
  // Lets time pass from a second thread while the reader waits between its tries. The jthread
  // requests a stop and joins at the end of the test.
  const std::jthread clock(
      [](std::stop_token stop) { PassTimeUntil(100ms, [&] { return stop.stop_requested(); }); });
  // After 59 refusals the sixtieth try succeeds. After 60 the reader gives up and reports the
  // EAGAIN.
  for (const int refusals : {59, 60}) {
    int calls = 0;
    char byte = 0;
    int32_t result;
    InterceptCalls(
        {SYS_read},
        [&](const SystemCall& call) {
          // The name is compared first, so reads of other files go through and are not counted.
          return call.File().filename() == name && calls++ < refusals ? EAGAIN : 0;
        },
        [&] { result = reader.readOffset(&byte, 1, 7, nullptr); });
    EXPECT_EQ(Code(result), refusals == 60 ? 0x80020023 : 0);
    // The byte at offset 7 is '7'. A failed read must leave the buffer as it was.
    EXPECT_EQ(byte, refusals == 60 ? 0 : '7');
  }
}

}  // namespace
}  // namespace oru
