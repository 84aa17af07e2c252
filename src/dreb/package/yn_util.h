// Functions that get information about a user, and the requests to the commerce service
// (yn_web_api.h). Each call runs on its caller's thread, and ends if the token is cancelled. The
// token may be null.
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

// The main system's credentials for a user's accounts at the media services. An executor's thread
// calls this without holding a lock.
class IOruYnCredentials {
 public:
  virtual int32_t getFbToken(int32_t user_id, orustring& token, const OruCancel* cancel) = 0;
  virtual int32_t getTwToken(int32_t user_id, OruYnTwAuthInfo& info, const OruCancel* cancel) = 0;

 protected:
  ~IOruYnCredentials() = default;
};

struct OruYnContainer {};

// 0 means no reason.
using OruYnRemoteDownloadReasonCode = int32_t;

class OruYnUtil {
 public:
  static int32_t getYnEnv(orustring& env);
  // Appends the SHA-256 of the user's account id, in hexadecimal.
  static int32_t getAccountIdHash(int32_t user_id, orustring& hash);

  // Sets the object that getFbToken and getTwToken ask. It has to outlive all uploads. The core
  // process sets none.
  static void setCredentials(IOruYnCredentials* credentials);
  // Asks for the user's Facebook token. Returns kFailed unless setCredentials was called.
  static int32_t getFbToken(int32_t user_id, orustring& token, const OruCancel* cancel);
  // Asks for the user's Twitter credentials. Returns kFailed unless setCredentials was called.
  static int32_t getTwToken(int32_t user_id, OruYnTwAuthInfo& info, const OruCancel* cancel);

  // Returns 0 and leaves the token unchanged, because only the main system has it.
  static int32_t getToken(int32_t, orustring&, const OruCancel*) { return 0; }
  // Always fails, because only the main system has the token.
  static int32_t getToken(int32_t, int32_t /*service*/, orustring&, const OruCancel*) {
    return kFailed;
  }
  // Always fails, because only the main system has the YouTube token.
  static int32_t getYtToken(int32_t, orustring&, orustring&, const OruCancel*) { return kFailed; }
  // Always fails, because only the main system has the token.
  static int32_t getDebugToken(const orustring&, orustring&, const OruCancel*) { return kFailed; }
  // Returns 0 and leaves the country unchanged, because only the main system knows it.
  static int32_t getAccountCountry(int32_t, orustring&) { return 0; }
  // Always fails, because only the main system asks for containers.
  static int32_t getContainer(int32_t, const orustring&, OruYnContainer&, const OruCancel*) {
    return kNotSupported;
  }

  // Asks the commerce service about something that the user has bought. A value that is missing
  // from the answer becomes empty or 0, with two exceptions. If the answer has no package for this
  // console, the package's URL and size are unchanged. If it has no "game_meta", the name, the icon
  // and the date are unchanged.
  static int32_t getEntitlement(int32_t user_id, const orustring& entitlement_id,
                                OruYnEntitlement& entitlement, const OruCancel* cancel);
  // Appends at most `size` of the user's download notifications.
  static int32_t getNotificationDetail(int32_t user_id, OruYnRemoteNotification& detail,
                                       const orustring& status, uint32_t start, uint32_t size,
                                       const OruCancel* cancel);
  // Informs the commerce service of the new status of a download notification.
  static int32_t updateNotificationStatus(int32_t user_id, const orustring& status,
                                          const orustring& entitlement_id,
                                          OruYnRemoteDownloadReasonCode reason,
                                          const OruCancel* cancel);
};

class OruYnDebugUT {
 public:
  // Changes ".../p/NAME.json" to ".../f/NAME.json" and returns 1. For any other URL, returns 0 and
  // changes nothing.
  static int32_t fakeFinalizedPackageManifest(orustring& url);
};

}  // namespace oru
