// A file on a disk that loses data: to see that a transfer calls no file whole that isn't.
#pragma once

#include <cerrno>
#include <filesystem>
#include <functional>
#include <string>

#include "support/files.h"
#include "support/system_calls.h"

// When a sync of the file fails, what was written to it since the last good one is gone, as it is
// from the kernel's cache.
class UnsafeFile {
 public:
  explicit UnsafeFile(std::filesystem::path path)
      : path_(std::move(path)), safe_(ReadFile(path_)) {}

  // Runs `work`, in which the sync with that number fails; the first is 0. False if there were not
  // so many.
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

  // What a power cut would leave.
  const std::string& safe() const { return safe_; }

 private:
  const std::filesystem::path path_;
  std::string safe_;
};
