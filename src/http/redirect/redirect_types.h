// The type with which callers of the HTTP library watch redirects (kroHttpSetRedirectCallback).
#pragma once

#include <cstdint>

// The callback that decides whether a redirect to `location` is followed. `status` is that of the
// response, or 301 if the redirect is remembered from an earlier request. The callback may change
// `*method`, which is one of KroHttpMethods. If it returns a negative number, the redirect is not
// followed.
using KroHttpRedirectCallback = int32_t (*)(int32_t request_id, int32_t status, int32_t* method,
                                            const char* location, void* argument);
