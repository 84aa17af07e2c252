// What a context remembers from request to request: cookies, credentials and permanent redirects; a
// part of http.h. All three are forgotten when a call on a template, a connection or a request
// finds the context's pool full.
#pragma once

#include <cstdint>

#include "http/cookie/cookie_types.h"

// The value of "Cookie" that a request for `url` would carry; kNotFound when there is none.
// `required` is the length and 3; `buffer` may be null.
int32_t kroHttpGetCookie(int32_t context, const char* url, char* buffer, uint32_t size,
                         uint32_t* required);
// As if `url` had sent `cookie` in "Set-Cookie". A `length` of 0 is up to the NUL.
int32_t kroHttpAddCookie(int32_t context, const char* url, const char* cookie, uint32_t length);
int32_t kroHttpGetCookieStats(int32_t context, KroHttpCookieStats* stats);
int32_t kroHttpCookieFlush(int32_t context);

// Each of these empties the jar.
int32_t kroHttpSetCookieTotalMaxSize(int32_t context, uint32_t size);
int32_t kroHttpSetCookieMaxSize(int32_t context, uint32_t size);
int32_t kroHttpSetCookieMaxNum(int32_t context, uint32_t count);
int32_t kroHttpSetCookieMaxNumPerDomain(int32_t context, uint32_t count);

// Without a buffer an export only tells its size.
int32_t kroHttpCookieExport(int32_t context, void* buffer, uint32_t size, uint32_t* required);
int32_t kroHttpCookieImport(int32_t context, const void* buffer, uint32_t size);
int32_t kroHttpAuthCacheExport(int32_t context, void* buffer, uint32_t size, uint32_t* required);
int32_t kroHttpAuthCacheImport(int32_t context, const void* buffer, uint32_t size);

int32_t kroHttpAuthCacheSetEntryMax(int32_t context, int32_t entry_max);
int32_t kroHttpAuthCacheGetEntryMax(int32_t context, int32_t* entry_max);
int32_t kroHttpAuthCacheFlush(int32_t context);

int32_t kroHttpRedirectCacheFlush(int32_t context);
