// Closes a file of the framework or of the C library at the end of the scope.
#pragma once

#include <cstdint>
#include <cstdio>
#include <utility>

#include "common_lib/qam/file/file.h"
#include "common_lib/qam/job/shared_ptr.h"

namespace oru {

class OruFileCloser {
 public:
  OruFileCloser() = default;
  explicit OruFileCloser(qam::common::SharedPtr<qam::File> file) : file_(std::move(file)) {}
  explicit OruFileCloser(FILE* file) : c_file_(file) {}
  ~OruFileCloser() { Close(); }
  OruFileCloser(const OruFileCloser&) = delete;
  OruFileCloser& operator=(const OruFileCloser&) = delete;

  // The file that was held is let go, not closed.
  void set(qam::common::SharedPtr<qam::File> file) { file_ = std::move(file); }

  // For who has written, and so must know whether the close has worked.
  int32_t Close() {
    if (file_ != nullptr) error_ = std::exchange(file_, nullptr)->Close();
    if (c_file_ != nullptr && fclose(std::exchange(c_file_, nullptr)) != 0) error_ = -1;
    return error_;
  }
  // 0 until Close.
  int32_t getError() const { return error_; }

 private:
  qam::common::SharedPtr<qam::File> file_;
  FILE* c_file_ = nullptr;
  int32_t error_ = 0;
};

}  // namespace oru
