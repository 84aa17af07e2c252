// A file on a disk that loses data. It shows whether a transfer ever takes a damaged file for a
// complete one.
#pragma once

#include <cerrno>
#include <filesystem>
#include <functional>
#include <string>

#include "support/files.h"
#include "support/system_calls.h"

// When a sync of the file (fsync) fails, everything that was written since the last successful sync
// is gone. Real disks and the kernel's cache can do that.
class UnsafeFile {
 public:
  explicit UnsafeFile(std::filesystem::path path)
      : path_(std::move(path)), safe_(ReadFile(path_)) {}

  // Runs `work` and makes one of its syncs of the file fail: 0 means the first one, 1 the second,
  // -1 none. Returns false if there weren't that many.
  bool Run(int failing, const std::function<void()>& work) {
    int syncs = 0;
    const auto judge = [&](const SystemCall& call) {
      if (call.File() != path_) return 0;
      if (syncs++ != failing) return safe_ = ReadFile(path_), 0;
      WriteFile(path_, safe_);
      return EIO;
    };
    InterceptCalls({SYS_fsync}, judge, work);
    return syncs > failing;
  }

  // Returns the contents that the file would have after a power cut.
  const std::string& safe() const { return safe_; }

 private:
  const std::filesystem::path path_;
  std::string safe_;
};
