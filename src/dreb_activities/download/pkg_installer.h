// A package download's calls to the installer. Only the main system has an installer, so here every
// call returns kNotSupported and leaves its outputs unchanged.
#pragma once

#include <cstdint>

#include "dreb/base/dreb_error.h"

namespace oru {

struct OruTaskPatchVersion;

class OruPkgInstaller {
 public:
  // Would inform the installer about a package that is still arriving.
  static int32_t Prepromote(const char* /*path*/) { return kNotSupported; }
  static int32_t Install(const char* /*path*/) { return kNotSupported; }
  static int32_t CanInstallGameAc(const char* /*content_id*/, bool&) { return kNotSupported; }
  static int32_t InstallGameAc(const char* /*path*/) { return kNotSupported; }

  static int32_t ApplyPatch(const char* /*title_id*/) { return kNotSupported; }
  static int32_t ProhibitLaunchOfApplication(const char* /*title_id*/) { return kNotSupported; }
  static int32_t AllowLaunchOfApplication(const char* /*title_id*/) { return kNotSupported; }
  static int32_t GetPatchVersion(const char* /*title_id*/, OruTaskPatchVersion&, uint32_t&) {
    return kNotSupported;
  }
};

}  // namespace oru
