// What a context remembers from request to request: cookies, credentials and permanent redirects; a
// part of http.h. Nothing in this process calls these functions.
//
// If a call on a template, a connection or a request finds the context's memory full, the context
// forgets everything that it remembers, so that the next calls have room.
#pragma once

#include <cstdint>

#include "http/cookie/cookie_types.h"

// Writes the cookies that a request for `url` would send, as the value of its "Cookie" line.
// Returns kNotFound if there are none. `required` is set to the size that `buffer` must have: 3
// bytes more than the text. If `buffer` is null, only `required` is set.
int32_t kroHttpGetCookie(int32_t context, const char* url, char* buffer, uint32_t size,
                         uint32_t* required);

// Stores a cookie as if the server of `url` had sent it in a "Set-Cookie" line with the value
// `cookie`. If `length` is 0, the text ends at its NUL.
int32_t kroHttpAddCookie(int32_t context, const char* url, const char* cookie, uint32_t length);

int32_t kroHttpGetCookieStats(int32_t context, KroHttpCookieStats* stats);

// Deletes all cookies.
int32_t kroHttpCookieFlush(int32_t context);

// Limits the size of all cookies together, in bytes; 81920 by default. Deletes all cookies.
int32_t kroHttpSetCookieTotalMaxSize(int32_t context, uint32_t size);

// Limits the size of a cookie's name and value together, in bytes; 4096 by default. Deletes all
// cookies.
int32_t kroHttpSetCookieMaxSize(int32_t context, uint32_t size);

// Limits the number of cookies; 3000 by default. Deletes all cookies.
int32_t kroHttpSetCookieMaxNum(int32_t context, uint32_t count);

// Limits the number of cookies of one domain; 50 by default. If it is 0, servers can't set any.
// Deletes all cookies.
int32_t kroHttpSetCookieMaxNumPerDomain(int32_t context, uint32_t count);

// Writes the cookies that have an expiry date into `buffer`, as many as it has room for.
// kroHttpCookieImport reads them. `required` is set to their size. If `buffer` is null, only
// `required` is set.
int32_t kroHttpCookieExport(int32_t context, void* buffer, uint32_t size, uint32_t* required);

// Replaces all cookies with those of an export.
int32_t kroHttpCookieImport(int32_t context, const void* buffer, uint32_t size);

// Writes the credentials that may be saved into `buffer`, in the clear. kroHttpAuthCacheImport
// reads them. `required` is set to their size. If `buffer` is null, only `required` is set.
int32_t kroHttpAuthCacheExport(int32_t context, void* buffer, uint32_t size, uint32_t* required);

// Adds the credentials of an export to those that the context has.
int32_t kroHttpAuthCacheImport(int32_t context, const void* buffer, uint32_t size);

// Limits the number of places for which the context remembers credentials; 4 by default.
int32_t kroHttpAuthCacheSetEntryMax(int32_t context, int32_t entry_max);
int32_t kroHttpAuthCacheGetEntryMax(int32_t context, int32_t* entry_max);

// Deletes all credentials, except those that a request has sent and for which it hasn't had a
// response yet.
int32_t kroHttpAuthCacheFlush(int32_t context);

// Deletes all remembered redirects.
int32_t kroHttpRedirectCacheFlush(int32_t context);
