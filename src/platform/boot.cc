#include "platform/boot.h"

#include <fcntl.h>
#include <stdio.h>
#include <unistd.h>

#include <string>

#include "base/descriptor.h"
#include "platform/device.h"
#include "platform/errors.h"

namespace platform {
namespace {

// Adds the whole line or nothing.
int32_t Record(std::string line) {
  line += '\n';
  const std::string path = DeviceFolder() + "/boot_requests";
  const base::Descriptor file(open(path.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0644));
  const off_t end = lseek(file.get(), 0, SEEK_END);
  if (end < 0) return static_cast<int32_t>(ResultOf(end));

  const ssize_t written = write(file.get(), line.data(), line.size());
  int32_t result = static_cast<int32_t>(ResultOf(written));
  if (result >= 0) result = static_cast<size_t>(written) == line.size() ? 0 : -kNoSpace;
  if (result == 0) result = static_cast<int32_t>(ResultOf(fsync(file.get())));
  if (result < 0) ftruncate(file.get(), end);
  return result;
}

int32_t End(const char* request) {
  const int32_t result = Record(request);
  if (result < 0) return result;
  fflush(stdout);
  _exit(0);
}

}  // namespace

int32_t BootMainProcessor(uint32_t cause, std::span<const uint8_t> data) {
  constexpr char kDigits[] = "0123456789abcdef";
  std::string line = std::to_string(cause);
  if (!data.empty()) line += ' ';
  for (uint8_t byte : data) {
    line += kDigits[byte >> 4];
    line += kDigits[byte & 15];
  }
  return Record(std::move(line));
}

int32_t RebootCoprocessor() { return End("reboot"); }
int32_t HaltCoprocessor() { return End("halt"); }

}  // namespace platform
