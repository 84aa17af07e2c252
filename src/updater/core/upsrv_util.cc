#include "updater/core/upsrv_util.h"

#include <cstdio>
#include <string_view>
#include <utility>

#include "platform/boot.h"
#include "platform/log.h"
#include "system/kernel/file.h"
#include "updater/update/console.h"
#include "updater/update/download_task.h"

namespace kro::Updater::Util {

int32_t UpsrvUtil::Reboot() {
  const int32_t result = platform::RebootCoprocessor();
  platform::Log("kill(1, SIGUSR1) failed:%x\n", result);
  return result;
}

int32_t UpsrvUtil::GetVogFileSize(const char* path, uint64_t* size) {
  if (path == nullptr || size == nullptr) return kBadArgument;
  struct stat status;
  if (kroKernelStat(path, &status) != 0) return kNoSuchFile;
  *size = status.st_size;
  return 0;
}

int32_t UpsrvUtil::GetDownloadSourceTypebyPath(const char* path) {
  const auto source = Update::SourceTypeOf(path != nullptr ? path : "");
  return source ? static_cast<int32_t>(*source) : 3;
}

int32_t UpsrvUtil::ResolvePath(const char* path, std::string* resolved) {
  constexpr std::pair<std::string_view, std::string_view> kPlaces[] = {
      {"/usb", "/mnt"}, {"/disc", "/mnt"}, {"/host", ""}, {"/data", ""}};
  if (path == nullptr || resolved == nullptr) return kBadArgument;
  resolved->clear();
  for (const auto& [start, folder] : kPlaces) {
    if (!std::string_view(path).starts_with(start)) continue;
    resolved->append(folder).append(path);
    return 0;
  }
  return kBadArgument;
}

int32_t UpsrvUtil::GetCurrentSdkVersion(uint32_t* version) {
  return version != nullptr ? Updater::GetCurrentSdkVersion(version) : kBadArgument;
}

int32_t UpsrvUtil::GetVersionLabel(uint32_t version, char* buffer, uint32_t size) {
  if (buffer == nullptr || size == 0) return kBadArgument;
  snprintf(buffer, size, "%0x.%02x", version >> 24, version >> 16 & 0xff);
  return 0;
}

}  // namespace kro::Updater::Util
