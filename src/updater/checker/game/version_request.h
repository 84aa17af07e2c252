// The request for a title's version file:
//
//   GET https://HOST/plo/ENVIRONMENT/TITLE/DIGEST/TITLE-ver.xml
//
// DIGEST is the HMAC-SHA256 of "ENVIRONMENT_TITLE" with the "patch_address_key" of device.conf, in
// lower-case hex.
#pragma once

#include <cstdint>
#include <string_view>

#include "updater/checker/download.h"
#include "updater/checker/game/version_file.h"

namespace kro::Updater::Checker {

class VersionRequest {
 public:
  // Prepares the request, but sends nothing yet.
  int32_t Prepare(std::string_view title_id);
  // Sends the request and lets `file` read the answer. If the server has no version file for the
  // title, the call succeeds and `has_file` is false. An empty version file lists no patches.
  int32_t Run(VersionFile& file, bool* has_file);
  // Makes Run fail, even if it has not begun yet. Any thread may call it after Prepare.
  void Abort() { download_.exchange().Abort(); }

 private:
  int32_t ConfigureTemplate();
  int32_t ReadFile(VersionFile& file);
  void UseOnlineProxy();
  static int32_t AnswerProxy(int32_t, KroHttpAuthType type, const char*, char* username,
                             char* password, int32_t, uint8_t**, uint32_t*, int32_t*, void* self);

  char proxy_user_[65] = {};
  char proxy_password_[65] = {};
  Download download_;
};

}  // namespace kro::Updater::Checker
