#include "platform/boot.h"

#include <fcntl.h>
#include <stdio.h>
#include <unistd.h>

#include <new>
#include <string>
#include <tuple>

#include "base/descriptor.h"
#include "base/hex.h"
#include "platform/device.h"
#include "platform/errors.h"

namespace platform {
namespace {

int32_t Write(int file, const std::string& line) {
  const int64_t result = ResultOf(write(file, line.data(), line.size()));
  if (result < 0) return static_cast<int32_t>(result);
  if (result < static_cast<int64_t>(line.size())) return -kNoSpace;
  return ResultOf(fsync(file));
}

// Adds the whole line or nothing.
int32_t Record(std::string request, std::span<const uint8_t> data = {}) try {
  if (!data.empty()) request += " " + base::ToHex(data);
  const std::string path = DeviceFolder() + "/boot_requests";
  const int32_t opened =
      ResultOf(open(path.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0644));
  if (opened < 0) return opened;
  const base::Descriptor file(opened);
  const off_t end = lseek(opened, 0, SEEK_END);
  const int32_t result = Write(opened, request + "\n");
  if (result < 0) std::ignore = ftruncate(opened, end);  // the caller learns of the first failure
  return result;
} catch (const std::bad_alloc&) {
  return -kNoMemory;
}

int32_t End(const char* request) {
  const int32_t result = Record(request);
  if (result < 0) return result;
  _exit(0);
}

}  // namespace

int32_t BootMainProcessor(uint32_t cause, std::span<const uint8_t> data) {
  return Record(std::to_string(cause), data);
}

int32_t RebootCoprocessor() { return End("reboot"); }
int32_t HaltCoprocessor() { return End("halt"); }

}  // namespace platform
