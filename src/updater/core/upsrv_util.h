// Small helpers for whoever installs a package of system software. Nothing in this process calls
// them, because only the main system installs packages. They work before the update service is
// started.
//
// The results are those of events/updater_error.h. Every function returns kBadArgument for a null
// pointer or a buffer of size 0.
#pragma once

#include <cstdint>
#include <string>

#include "updater/events/updater_error.h"

namespace kro::Updater::Util {

struct UpsrvUtil {
  // Does nothing: the coprocessor has no update mode.
  static int32_t SetUpdateMode(int32_t) { return 0; }
  // Writes nothing: the coprocessor has no update mode.
  static int32_t GetUpdateMode(int32_t*) { return 0; }
  // Always returns kNoUsbStorage: the coprocessor has none.
  static int32_t GetUsbMountState() { return kNoUsbStorage; }

  // Reboots the coprocessor. It returns only if that fails.
  static int32_t Reboot();

  // Reads the size of a package's file. Returns kNoSuchFile if the file can't be found.
  static int32_t GetVogFileSize(const char* path, uint64_t* size);
  // Returns the KroDrebDownloadSourceType of a path, or 3 if it is none of those.
  static int32_t GetDownloadSourceTypebyPath(const char* path);
  // Turns a path as users know it into the real one: "/usb/a" into "/mnt/usb/a". Returns
  // kBadArgument if packages can't come from there.
  static int32_t ResolvePath(const char* path, std::string* resolved);

  static int32_t GetCurrentSdkVersion(uint32_t* version);
  // Writes a version as users know it: "1.61" for 0x01610001.
  static int32_t GetVersionLabel(uint32_t version, char* buffer, uint32_t size);
};

}  // namespace kro::Updater::Util
