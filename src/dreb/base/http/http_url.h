// URLs in engine strings: escaping a value, and cutting a URL into its parts and back.
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/base/heap.h"

namespace oru {

// A null text is an empty one.
class OruHttpUrl {
 public:
  // All but letters, digits and "-._~".
  static orustring encode(const char* text);
  // A "%" without two digits stays, and so does "+".
  static orustring decode(const char* text);
  // Anything else that names a source is the path of a file.
  static bool IsWeb(std::string_view source) {
    return source.starts_with("http://") || source.starts_with("https://");
  }
};

// Parts that a URL doesn't have are empty.
struct OruHttpUriElement {
  orustring scheme;
  orustring user_name;
  orustring password;
  orustring host;
  orustring path;
  orustring query;     // with its "?"
  orustring fragment;  // with its "#"
  uint16_t port = 0;   // that of the scheme unless the URL names one
};

// The HTTP library's rules and codes (http/uri/uri.h), or kNoMemory. The output changes only on
// success.
class OruHttpUri {
 public:
  static int32_t Parse(const orustring& uri, OruHttpUriElement& element);
  static int32_t Build(orustring& uri, const OruHttpUriElement& element);
};

}  // namespace oru
