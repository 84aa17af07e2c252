// What a package download asks of the installer. Only the main system has one: here every answer is
// kNotSupported, and outputs stay as they are.
#pragma once

#include <cstdint>

#include "dreb/base/dreb_error.h"

namespace oru {

struct OruTaskPatchVersion;

class OruPkgInstaller {
 public:
  static int32_t Prepromote(const char* /*path*/) { return kNotSupported; }
  static int32_t Install(const char* /*path*/) { return kNotSupported; }
  static int32_t CanInstallGameAc(const char* /*content_id*/, bool&) { return kNotSupported; }
  static int32_t InstallGameAc(const char* /*path*/) { return kNotSupported; }

  // These take a title id.
  static int32_t ApplyPatch(const char*) { return kNotSupported; }
  static int32_t ProhibitLaunchOfApplication(const char*) { return kNotSupported; }
  static int32_t AllowLaunchOfApplication(const char*) { return kNotSupported; }
  static int32_t GetPatchVersion(const char*, OruTaskPatchVersion&, uint32_t&) {
    return kNotSupported;
  }
};

}  // namespace oru
