// The types with which callers of the HTTP library watch its cookies (kroHttpSetCookieRecvCallback,
// kroHttpSetCookieSendCallback).
#pragma once

#include <cstdint>

// The function that is asked before a cookie from the server of `url` is stored. `value` is that of
// the "Set-Cookie" line, and has `length` characters and no NUL. If the function returns anything
// but 0, the cookie is not stored.
using KroHttpCookieRecvCallback = int32_t (*)(int32_t request_id, const char* url,
                                              const char* value, uint32_t length, void* argument);

// The function that is asked before cookies are sent to the server of `url`. `cookies` is the value
// of the "Cookie" line. If the function returns a negative number, none of them is sent.
using KroHttpCookieSendCallback = int32_t (*)(int32_t request_id, const char* url,
                                              const char* cookies, void* argument);

struct KroHttpCookieStats {
  int32_t total_size;
  int32_t number;
  int32_t peak_total_size;
  int32_t peak_number;
  int32_t removed;  // how many were replaced, or deleted to make room, since the context was made
};
