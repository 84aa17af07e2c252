// What the engine asks about a user, and of the commerce service (yn_web_api.h). Each call runs on
// its caller's thread; the token, which may be null, ends it.
#pragma once

#include <cstdint>

#include "dreb/base/cancel.h"
#include "dreb/base/dreb_error.h"
#include "dreb/base/heap.h"

namespace oru {

struct OruYnEntitlement {
  uint32_t type = 0;
  orustring id;
  orustring product_id;
  orustring package_url;
  uint64_t package_size = 0;
  orustring icon_url;
  orustring name;
  orustring playable_date;
};

struct OruYnRemoteNotification {
  struct Notification {
    uint32_t entitlement_type;
    orustring entitlement_id;
    orustring scenario_id;
    orustring created_time;
  };

  orulist<Notification> notifications;
  uint32_t start = 0;
  uint32_t total_results = 0;
};

struct OruYnTwAuthInfo {
  orustring consumer_key;
  orustring consumer_secret;
  orustring access_token;
  orustring access_token_secret;
};

// What the main system knows of a user's accounts with the media services. Asked on an executor's
// thread, under no lock.
class IOruYnCredentials {
 public:
  virtual int32_t getFbToken(int32_t user_id, orustring& token, const OruCancel* cancel) = 0;
  virtual int32_t getTwToken(int32_t user_id, OruYnTwAuthInfo& info, const OruCancel* cancel) = 0;

 protected:
  ~IOruYnCredentials() = default;
};

struct OruYnContainer {};

using OruYnRemoteDownloadReasonCode = int32_t;  // 0: none

class OruYnUtil {
 public:
  static int32_t getYnEnv(orustring& env);
  // Appends the SHA-256 of the user's account id, in hexadecimal.
  static int32_t getAccountIdHash(int32_t user_id, orustring& hash);

  // The two getters ask `credentials`, which outlives the uploads that run meanwhile. Without any,
  // as in this process, they give kFailed.
  static void setCredentials(IOruYnCredentials* credentials);
  static int32_t getFbToken(int32_t user_id, orustring& token, const OruCancel* cancel);
  static int32_t getTwToken(int32_t user_id, OruYnTwAuthInfo& info, const OruCancel* cancel);

  // Only the main system has a user's other credentials and country. Nothing is written here.
  static int32_t getToken(int32_t, orustring&, const OruCancel*) { return 0; }
  static int32_t getToken(int32_t, int32_t /*service*/, orustring&, const OruCancel*) {
    return kFailed;
  }
  static int32_t getYtToken(int32_t, orustring&, orustring&, const OruCancel*) { return kFailed; }
  static int32_t getDebugToken(const orustring&, orustring&, const OruCancel*) { return kFailed; }
  static int32_t getAccountCountry(int32_t, orustring&) { return 0; }
  static int32_t getContainer(int32_t, const orustring&, OruYnContainer&, const OruCancel*) {
    return kNotSupported;
  }

  // What the answer lacks is empty or 0; the package and what stands in "game_meta" stay as they
  // are then.
  static int32_t getEntitlement(int32_t user_id, const orustring& entitlement_id,
                                OruYnEntitlement& entitlement, const OruCancel* cancel);
  // Appends at most `size` of the user's download notifications.
  static int32_t getNotificationDetail(int32_t user_id, OruYnRemoteNotification& detail,
                                       const orustring& status, uint32_t start, uint32_t size,
                                       const OruCancel* cancel);
  static int32_t updateNotificationStatus(int32_t user_id, const orustring& status,
                                          const orustring& entitlement_id,
                                          OruYnRemoteDownloadReasonCode reason,
                                          const OruCancel* cancel);
};

class OruYnDebugUT {
 public:
  // Makes ".../f/NAME.json" of ".../p/NAME.json" and returns 1; any other URL stays, with 0.
  static int32_t fakeFinalizedPackageManifest(orustring& url);
};

}  // namespace oru
