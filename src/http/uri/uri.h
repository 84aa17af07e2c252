// URLs: escaping them, cutting them into their parts, and putting parts together. The functions
// keep no state and allocate nothing. Any thread may call them, even without an HTTP context. In
// this process only kroHttpUriParse is called.
//
// Sizes are in bytes and count the NUL at the end of a text. To learn how much memory a result
// needs, the caller gives null instead of the memory and reads `required`. If the caller gives
// memory, `required` may be null. Results are in http/http_error.h; kNoMemory means that the
// caller's memory is too small.
#pragma once

#include <cstddef>
#include <cstdint>

// A URL cut into its parts. The texts are in the memory that the caller gave with the record.
struct KroHttpUriElement {
  int32_t opaque;  // 1 if no "//" comes after the scheme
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

// Bits that tell kroHttpUriBuild which parts to write.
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

// Writes `in` with every byte as "%XX" except letters, digits and "-._~".
int32_t kroHttpUriEscape(char* out, size_t* required, size_t size, const char* in);

// Writes `in` with every "%XX" turned back into its byte; "%00" becomes a NUL. A "+" stays as it
// is. Returns kBadUri if a "%" isn't followed by two hexadecimal digits. `out` may be the same
// memory as `in`.
int32_t kroHttpUriUnescape(char* out, size_t* required, size_t size, const char* in);

// Cuts `in` into its parts. Their texts are written to `pool`, and `element` points to them. If
// either is null, only `*required` is set. A missing part becomes an empty text, and a missing port
// becomes the usual one of the scheme, or 0. Dot segments are removed from the path.
//
// The scheme ends at the first ":", so "host:80" has the scheme "host". Without "//" the text still
// begins with a host: "a/b" is the path "/b" on the host "a". IPv6 addresses are not understood.
int32_t kroHttpUriParse(KroHttpUriElement* element, const char* in, void* pool, size_t* required,
                        size_t pool_size);

// Writes a URL that consists of the parts of `element` that `parts` selects (KroHttpUriPart). A
// null text is a part that the element doesn't have. The port is left out if it is the usual one of
// the scheme. "//" is written after the scheme unless the element is opaque.
//
// Longer texts are cut: the scheme after 32 characters, the host after 255, user name and password
// after 256, and the others after 16383.
int32_t kroHttpUriBuild(char* out, size_t* required, size_t size, const KroHttpUriElement* element,
                        uint32_t parts);

// Resolves the "./" and "../" segments of the path `in`: "/a/../b" becomes "/b". `size` is that of
// `in` with its NUL; `out` must have as much room, in other memory. A path that doesn't begin with
// "/" stays as it is, and so does a "." or ".." at the end.
int32_t kroHttpUriSweepPath(char* out, const char* in, size_t size);

// Writes the URL that the link `relative` leads to from the page `base`. Dot segments of the link
// stay in it. `option` must be 0. `required` may receive more than the result needs.
int32_t kroHttpUriMerge(char* out, const char* base, const char* relative, size_t* required,
                        size_t size, uint32_t option);

// Copies an element's scheme, user name, password, host, port and path, but not its query and
// fragment; the copy is not opaque. The texts are written to `pool`. If `element` or `pool` is
// null, only `*required` is set. If `pool` is too small, `pool` and `*element` are filled with
// zeros.
int32_t kroHttpUriCopy(KroHttpUriElement* element, const KroHttpUriElement* source, void* pool,
                       size_t pool_size, size_t* required);
