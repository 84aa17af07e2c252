// Small services for those who install a system package. They need no start. Results:
// events/updater_error.h; kBadArgument for a null pointer or a buffer without room.
#pragma once

#include <cstdint>
#include <string>

#include "updater/events/updater_error.h"

namespace kro::Updater::Util {

struct UpsrvUtil {
  // The coprocessor has neither an update mode nor USB storage.
  static int32_t SetUpdateMode(int32_t) { return 0; }
  static int32_t GetUpdateMode(int32_t*) { return 0; }
  static int32_t GetUsbMountState() { return kNoUsbStorage; }

  // Returns only a failure.
  static int32_t Reboot();

  // kNoSuchFile if it can't be learnt.
  static int32_t GetVogFileSize(const char* path, uint64_t* size);
  // A KroDrebDownloadSourceType, or 3 for a path of none.
  static int32_t GetDownloadSourceTypebyPath(const char* path);
  // Where a path that the user names really lies: "/usb/a" is "/mnt/usb/a". kBadArgument for one in
  // no place that a package may come from.
  static int32_t ResolvePath(const char* path, std::string* resolved);

  static int32_t GetCurrentSdkVersion(uint32_t* version);
  // "1.61" for 0x01610001.
  static int32_t GetVersionLabel(uint32_t version, char* buffer, uint32_t size);
};

}  // namespace kro::Updater::Util
