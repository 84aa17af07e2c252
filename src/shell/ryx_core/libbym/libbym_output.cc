#include "shell/ryx_core/libbym/libbym_output.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <condition_variable>
#include <cstdio>
#include <iterator>
#include <tuple>
#include <utility>

#include "base/mutex.h"
#include "shell/ryx_core/libbym/libbym_api.h"
#include "shell/ryx_core/libbym/libbym_debug.h"
#include "shell/ryx_core/libbym/libbym_thread.h"
#include "system/digest/base64.h"
#include "system/rtc/rtc.h"

namespace {

constexpr size_t kMaxReports = 16;
constexpr size_t kMaxReportSize = 256;

struct Report {
  int32_t type;
  uint32_t size;
  std::array<uint8_t, kMaxReportSize> data;
};

// The reports that wait to be written, the oldest first. A report is removed only after it has been
// written, so it takes up a place until then.
class ReportQueue {
 public:
  void Open() {
    base::Lock lock(mutex_);
    open_ = true;
  }

  // Refuses further reports, and drops those that are left.
  void Close() {
    base::Lock lock(mutex_);
    open_ = false;
    count_ = 0;
    refused_ = 0;
  }

  int32_t Add(int32_t type, std::span<const uint8_t> data) {
    base::Lock lock(mutex_);
    if (!open_) return KRO_BYM_ERROR_NOT_INITIALIZED;
    if (data.size() > kMaxReportSize) return KRO_BYM_ERROR_ARGUMENT;
    if (count_ == kMaxReports) {
      ++refused_;
      return KRO_BYM_ERROR_NO_ENTRY;
    }
    Report& report = reports_[(first_ + count_) % kMaxReports];
    report.type = type;
    report.size = static_cast<uint32_t>(data.size());
    std::copy(data.begin(), data.end(), report.data.begin());
    ++count_;
    added_.notify_one();
    return 0;
  }

  // Waits for a report and copies the oldest one. Returns false when the thread has to stop.
  bool CopyFirst(Report* report, std::stop_token stop) {
    base::Lock lock(mutex_);
    added_.wait(mutex_, stop, [this]() REQUIRES(mutex_) { return count_ > 0; });
    if (stop.stop_requested()) return false;
    *report = reports_[first_];
    return true;
  }

  // Removes the report that was written. Returns how many reports were refused since the last call.
  uint32_t RemoveFirst() {
    base::Lock lock(mutex_);
    first_ = (first_ + 1) % kMaxReports;
    --count_;
    return std::exchange(refused_, 0);
  }

 private:
  base::Mutex mutex_;
  std::condition_variable_any added_;
  std::array<Report, kMaxReports> reports_ GUARDED_BY(mutex_);
  size_t first_ GUARDED_BY(mutex_) = 0;
  size_t count_ GUARDED_BY(mutex_) = 0;
  uint32_t refused_ GUARDED_BY(mutex_) = 0;
  bool open_ GUARDED_BY(mutex_) = false;
};

ReportQueue queue;
std::jthread output_thread;

void Write(const Report& report) {
  static constexpr int32_t kCodes[] = {4, 5, 1, 2, 3, 6, 7};  // the code of each report type

  KroRtcDateTime now = {};
  kroRtcGetCurrentClockLocalTime(&now);
  char line[512];
  int length =
      snprintf(line, sizeof(line), "[%04d-%02d-%02d %02d:%02d:%02d.%03d] ", now.year, now.month,
               now.day, now.hour, now.minute, now.second, static_cast<int>(now.microsecond / 1000));
  if (report.type >= 0 && report.type < std::ssize(kCodes)) {
    line[length++] = static_cast<char>('0' + kCodes[report.type]);
  }
  line[length++] = ',';
  length += kroBase64Encoder(line + length, report.data.data(), report.size);
  line[length++] = '\n';
  std::ignore = write(STDERR_FILENO, line, length);
}

void _outputThread(std::stop_token stop) {
  Report report;
  while (queue.CopyFirst(&report, stop)) {
    Write(report);
    // Refused reports are logged by this thread. If their senders did that, they would have to wait
    // when nobody reads standard error.
    for (uint32_t refused = queue.RemoveFirst(); refused > 0; --refused) {
      BYM_ERROR("emptyTaskList is Empty\n");
    }
  }
}

}  // namespace

int32_t bymOutputInit() {
  const int32_t result = bymCreateThread(output_thread, _outputThread);
  if (result == 0) queue.Open();
  return result;
}

void bymOutputTerm() {
  output_thread = std::jthread();
  queue.Close();
}

int32_t bymOutputReport(int32_t type, std::span<const uint8_t> data) {
  return queue.Add(type, data);
}
