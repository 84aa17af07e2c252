// URLs for everybody: escaping, cutting them into their parts, putting parts together. The
// functions keep no state, allocate nothing and may run on any thread.
//
// Sizes are in bytes and count the terminating NUL. What writes into a caller's memory can be asked
// for the size first, with null in place of the memory; `required` may be null when there is
// memory. Results: http/http_error.h; kNoMemory is memory that is too small.
#pragma once

#include <cstddef>
#include <cstdint>

// A URL cut into its parts. The texts lie in the memory that the caller gave with the record.
struct KroHttpUriElement {
  int32_t opaque;  // 1: no "//" after the scheme
  const char* scheme;
  const char* username;
  const char* password;
  const char* hostname;
  const char* path;
  const char* query;     // with its "?"
  const char* fragment;  // with its "#"
  uint16_t port;
  uint8_t reserved[10];
};

// What kroHttpUriBuild writes.
enum KroHttpUriPart : uint32_t {
  KRO_HTTP_URI_SCHEME = 0x01,
  KRO_HTTP_URI_HOSTNAME = 0x02,
  KRO_HTTP_URI_PORT = 0x04,
  KRO_HTTP_URI_PATH = 0x08,
  KRO_HTTP_URI_USERNAME = 0x10,
  KRO_HTTP_URI_PASSWORD = 0x20,
  KRO_HTTP_URI_QUERY = 0x40,
  KRO_HTTP_URI_FRAGMENT = 0x80,
  KRO_HTTP_URI_ALL = 0xff,
};

// Escapes every byte but letters, digits and "-._~".
int32_t kroHttpUriEscape(char* out, size_t* required, size_t size, const char* in);

// Refuses a "%" without two hexadecimal digits. "+" stays, and "%00" gives a NUL. `out` may be
// `in`.
int32_t kroHttpUriUnescape(char* out, size_t* required, size_t size, const char* in);

// Cuts `in` into its parts, with the texts in `pool`. Stores only with both `element` and `pool`;
// parts that `in` does not have are then empty texts.
//
// The scheme ends at the first ":", so "host:80" is the scheme "host"; a reference without "//" has
// a host as well ("a/b" is the path "/b" on the host "a"). Without a port, `port` is that of the
// scheme, or 0. The path comes without its dot segments. IPv6 addresses are not taken as hosts.
int32_t kroHttpUriParse(KroHttpUriElement* element, const char* in, void* pool, size_t* required,
                        size_t pool_size);

// Writes those of the parts that `parts` names and `element` has: null texts are absent ones, and a
// port that the scheme has anyway is left out. "//" comes before them unless the element is opaque.
// Longest texts: scheme 32 characters, host 255, user name and password 256, others 16383; the rest
// is cut off.
int32_t kroHttpUriBuild(char* out, size_t* required, size_t size, const KroHttpUriElement* element,
                        uint32_t parts);

// Writes the path `in` without its "./" and "../" segments. `size` counts `in` with its NUL; `out`
// has that much room and lies elsewhere. A path that does not begin with "/" stays as it is, and so
// does a last segment "." or "..".
int32_t kroHttpUriSweepPath(char* out, const char* in, size_t size);

// The URL that `relative` means when it is found in `base`, with its dot segments. `option` is 0.
// The size asked for is more than the result needs.
int32_t kroHttpUriMerge(char* out, const char* base, const char* relative, size_t* required,
                        size_t size, uint32_t option);

// Copies scheme, host, port, path, user name and password; the copy is not opaque and has no query
// and no fragment. Stores only with both `element` and `pool`, which are all zeros after a failure.
int32_t kroHttpUriCopy(KroHttpUriElement* element, const KroHttpUriElement* source, void* pool,
                       size_t pool_size, size_t* required);
