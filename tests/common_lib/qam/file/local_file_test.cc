#include "common_lib/qam/file/local_file.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <unistd.h>

#include <vector>

#include "support/device.h"

namespace qam {
namespace {

using base::ErrorCode;
using common::SharedPtr;

class LocalFileTest : public DeviceTest {
 protected:
  static constexpr const char* kPath = "/ryx_user/file";

  std::filesystem::path folder() { return device_.ryx_user_partition(); }

  void Write(const std::string& text) { std::ofstream(folder() / "file") << text; }

  std::string Content() { return ReadFile(folder() / "file"); }
};

TEST_F(LocalFileTest, AFileIsWrittenAndRead) {
  umask(022);
  int32_t result = 1;
  SharedPtr<File> file = LocalFile::Open(kPath, 0x601, 0770, &result);
  EXPECT_EQ(result, 0);
  ASSERT_NE(file, nullptr);
  EXPECT_EQ(file->Write("0123456789", 10), 10);
  EXPECT_EQ(file->Seek(2, 0), 2);
  EXPECT_EQ(file->Write("AB", 2), 2);
  EXPECT_FALSE(file->IsEof());
  EXPECT_EQ(file->Write("C", 1), 1);  // IsEof hasn't moved the position
  EXPECT_EQ(file->Seek(-1, 2), 9);
  EXPECT_EQ(file->Seek(1, 1), 10);
  EXPECT_TRUE(file->IsEof());
  EXPECT_EQ(file->Flush(), 0);
  EXPECT_EQ(file->GetFileSize(), 10);
  EXPECT_EQ(Content(), "01ABC56789");
  FileStat stat;
  EXPECT_EQ(file->Getstat(&stat), 0);
  EXPECT_EQ(stat.mode, 0x8000 | 0750);
  EXPECT_EQ(stat.size, 10);

  file = LocalFile::Open(kPath, 0, 0, nullptr);
  char text[20];
  EXPECT_EQ(file->Read(text, sizeof text), 10);
  EXPECT_EQ(file->Read(text, sizeof text), 0);
  EXPECT_EQ(file->Write("x", 1), -1);

  EXPECT_EQ(LocalFile::Open("/ryx_user/missing", 0, 0, &result), nullptr);
  EXPECT_EQ(result, -1);
  EXPECT_EQ(LocalFile::Open("/user/file", 0x601, 0770, &result), nullptr);
  EXPECT_EQ(result, -1);
}

TEST_F(LocalFileTest, AFileIsOpenedAndClosedOnce) {
  Write("text");
  LocalFile file;
  EXPECT_FALSE(file.IsOpened());
  EXPECT_EQ(file.Close(), ErrorCode(0x80af5029));
  EXPECT_EQ(file.Open(nullptr), ErrorCode(0x80af5002));
  File::OpenArg arg = {2, kPath, 0, 0};
  EXPECT_EQ(file.Open(&arg), ErrorCode(0x80af5002));
  arg.type = 1;
  EXPECT_EQ(file.OpenAsync(&arg), ErrorCode(0x80af5004));
  EXPECT_EQ(file.Open(&arg), 0);
  EXPECT_EQ(file.Open(&arg), ErrorCode(0x80af5028));
  EXPECT_EQ(file.OpenAsync(&arg), ErrorCode(0x80af5028));
  EXPECT_EQ(file.Close(), 0);
  EXPECT_EQ(file.Close(), ErrorCode(0x80af5029));

  // The file counts as closed even if closing it fails. Here it fails because the descriptor has
  // been closed already.
  const int next_descriptor = dup(0);
  close(next_descriptor);
  EXPECT_EQ(file.Open(&arg), 0);
  EXPECT_EQ(close(next_descriptor), 0);
  EXPECT_EQ(file.Close(), -1);
  EXPECT_FALSE(file.IsOpened());
}

TEST_F(LocalFileTest, AFileNeverOpenedIsNotStandardInput) {
  int input[2];
  ASSERT_EQ(pipe(input), 0);
  ASSERT_EQ(write(input[1], "stop", 4), 4);
  dup2(input[0], 0);
  char text[10];
  {
    LocalFile file;
    EXPECT_EQ(file.Read(text, sizeof text), -1);
    EXPECT_EQ(file.ReadAsync(text, sizeof text), -1);
    EXPECT_EQ(file.WaitAsync(nullptr), ErrorCode(0x80af5042));
  }
  EXPECT_EQ(read(0, text, sizeof text), 4);
}

TEST_F(LocalFileTest, OneRequestRunsBesideTheCaller) {
  const std::string content(8192, 'x');
  Write(content);
  const SharedPtr<File> file = LocalFile::Open(kPath, 2, 0, nullptr);
  ASSERT_NE(file, nullptr);
  EXPECT_EQ(file->WaitAsync(nullptr), ErrorCode(0x80af5042));

  std::string buffer(10000, 0);
  const int32_t busy = ErrorCode(0x80af5041);
  const File::OpenArg arg = {1, kPath, 0, 0};
  EXPECT_EQ(file->ReadAsync(buffer.data(), buffer.size()), 0);
  EXPECT_EQ(file->Read(buffer.data(), 1), busy);
  EXPECT_EQ(file->Write("x", 1), busy);
  EXPECT_EQ(file->Seek(0, 0), busy);
  EXPECT_EQ(file->Flush(), busy);
  EXPECT_EQ(file->Open(&arg), busy);
  EXPECT_EQ(file->Close(), busy);
  EXPECT_EQ(file->WriteAsync("x", 1), busy);
  EXPECT_EQ(file->FlushAsync(), busy);
  int64_t result = 0;
  EXPECT_EQ(file->WaitAsync(&result), 0);
  EXPECT_EQ(result, 8192);
  EXPECT_EQ(buffer.substr(0, 8192), content);
  EXPECT_EQ(file->WaitAsync(&result), ErrorCode(0x80af5042));

  EXPECT_EQ(file->Seek(100, 0), 100);
  EXPECT_EQ(file->WriteAsync("start", 5), 0);  // not at the position
  EXPECT_EQ(file->WaitAsync(&result), 0);
  EXPECT_EQ(result, 5);
  EXPECT_EQ(file->FlushAsync(), 0);
  EXPECT_EQ(file->Flush(), busy);
  EXPECT_EQ(file->WaitAsync(&result), 0);
  EXPECT_EQ(result, 0);
  EXPECT_EQ(Content().substr(0, 6), "startx");
  EXPECT_EQ(file->ReadAsync(nullptr, 1), 0);
  EXPECT_EQ(file->WaitAsync(&result), 0);
  EXPECT_EQ(result, -1);
}

size_t OpenDescriptors() {
  const std::filesystem::directory_iterator descriptors("/proc/self/fd");
  return std::distance(begin(descriptors), end(descriptors));
}

// If the file didn't wait for the asynchronous operation, the operation would write into freed
// memory.
TEST_F(LocalFileTest, AFileWaitsForItsRequestBeforeItGoes) {
  constexpr size_t kSize = 1 << 20;
  Write(std::string(kSize, 'x'));
  LocalFile::Open(kPath, 0, 0, nullptr);
  const size_t descriptors = OpenDescriptors();

  // Signals arrive all the time and interrupt the wait.
  struct sigaction action = {};
  action.sa_handler = [](int) {};
  sigaction(SIGALRM, &action, nullptr);
  const itimerval often = {{0, 50}, {0, 50}};
  setitimer(ITIMER_REAL, &often, nullptr);
  std::vector<char> buffer(kSize);
  for (int i = 0; i < 1000; ++i) {
    buffer.back() = 0;
    SharedPtr<File> file = LocalFile::Open(kPath, 2, 0, nullptr);
    ASSERT_NE(file, nullptr);
    ASSERT_EQ(i % 2 == 0 ? file->ReadAsync(buffer.data(), kSize) : file->FlushAsync(), 0);
    file = nullptr;
    ASSERT_EQ(buffer.back(), i % 2 == 0 ? 'x' : 0);
  }
  const itimerval never = {};
  setitimer(ITIMER_REAL, &never, nullptr);
  EXPECT_EQ(OpenDescriptors(), descriptors);
}

TEST_F(LocalFileTest, AFileLivesInItsHeap) {
  Write("text");
  const File::OpenArg arg = {1, kPath, 0, 0};
  memory::HeapAllocator heap(nullptr, 16384, "heap", nullptr);
  {
    LocalFile file(&heap);
    EXPECT_GT(heap.used_bytes(), 0u);
    EXPECT_EQ(file.Open(&arg), 0);
  }
  EXPECT_EQ(heap.used_bytes(), 0u);

  while (heap.kro_qam_malloc(16) != nullptr) {
  }
  LocalFile file(&heap);
  const int32_t no_impl = ErrorCode(0x80af5003);
  EXPECT_EQ(file.Open(&arg), no_impl);
  EXPECT_EQ(file.Read(nullptr, 0), no_impl);
  EXPECT_EQ(file.GetFileSize(), no_impl);
  EXPECT_EQ(file.SetPriority(0), no_impl);
  EXPECT_EQ(file.Close(), ErrorCode(0x80af5029));
  EXPECT_FALSE(file.IsEof());
}

TEST_F(LocalFileTest, PathsAreAskedRenamedAndRemoved) {
  Write("text");
  std::filesystem::create_directory(folder() / "folder");
  std::filesystem::create_symlink("file", folder() / "link");
  ASSERT_EQ(mknod((folder() / "socket").c_str(), S_IFSOCK | 0600, 0), 0);
  struct {
    const char* path;
    bool exists, is_file, is_directory;
  } const cases[] = {
      {"/ryx_user/file", true, true, false},      {"/ryx_user/link", true, true, false},
      {"/ryx_user/folder", true, false, true},    {"/ryx_user/socket", false, false, false},
      {"/ryx_user/missing", false, false, false}, {nullptr, false, false, false}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.path != nullptr ? each.path : "null");
    EXPECT_EQ(LocalFile::Exists(each.path), each.exists);
    EXPECT_EQ(LocalFile::IsFile(each.path), each.is_file);
    EXPECT_EQ(LocalFile::IsDirectory(each.path), each.is_directory);
  }

  EXPECT_EQ(LocalFile::GetFileSize(kPath), 4);
  LocalFileStat stat = {};
  EXPECT_EQ(LocalFile::Getstat(kPath, &stat), 0);
  EXPECT_EQ(stat.size, 4);
  EXPECT_NEAR(stat.modification_time, time(nullptr), 60);

  EXPECT_EQ(LocalFile::RenameFile(kPath, "/ryx_user/folder/moved"), 0);
  EXPECT_EQ(LocalFile::GetFileSize(kPath), -1);
  EXPECT_EQ(LocalFile::Getstat(kPath, &stat), -1);
  EXPECT_EQ(LocalFile::RenameFile(kPath, "/ryx_user/folder/moved"), -1);
  EXPECT_EQ(LocalFile::RemoveFile("/ryx_user/folder"), -1);
  EXPECT_EQ(LocalFile::RemoveFile("/ryx_user/folder/moved"), 0);
  EXPECT_EQ(LocalFile::RemoveFile("/ryx_user/folder"), 0);
  EXPECT_EQ(LocalFile::RemoveFile("/ryx_user/folder"), -1);
}

}  // namespace
}  // namespace qam
