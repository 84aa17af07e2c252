// What callers of the HTTP library see of its cookies.
#pragma once

#include <cstdint>

// Asked for each cookie that `url` sets. `value` is that of "Set-Cookie" and has no NUL. Any answer
// but 0 refuses the cookie.
using KroHttpCookieRecvCallback = int32_t (*)(int32_t request_id, const char* url,
                                              const char* value, uint32_t length, void* argument);

// Asked before `cookies` go to `url` as the value of "Cookie". A negative answer keeps them back.
using KroHttpCookieSendCallback = int32_t (*)(int32_t request_id, const char* url,
                                              const char* cookies, void* argument);

struct KroHttpCookieStats {
  int32_t total_size;
  int32_t number;
  int32_t peak_total_size;
  int32_t peak_number;
  int32_t removed;  // replaced or evicted since the jar began
};
