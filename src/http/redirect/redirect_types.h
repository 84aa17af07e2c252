// What callers of the HTTP library see of redirects.
#pragma once

#include <cstdint>

// Asked before each redirect, with the status 301 for one that is remembered. It may change
// `*method`, one of KroHttpMethods. After a negative answer the request stays where it is.
using KroHttpRedirectCallback = int32_t (*)(int32_t request_id, int32_t status, int32_t* method,
                                            const char* location, void* argument);
