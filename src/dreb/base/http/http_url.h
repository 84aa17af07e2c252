// Functions for URLs: they escape a value, split a URL into its parts, and join the parts again.
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/base/heap.h"

namespace oru {

// A null text is treated as empty.
class OruHttpUrl {
 public:
  // Escapes every byte except letters, digits and "-._~".
  static orustring encode(const char* text);
  // Decodes each "%" that is followed by two hexadecimal digits. Any other "%" stays as it is, and
  // so does "+".
  static orustring decode(const char* text);
  // Appends `query`, which is empty or begins with "?". The URL may already have a query.
  static orustring AddQuery(std::string_view url, std::string_view query);
  // Returns whether a download's source is on the web. Any other source is the path of a file.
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
  uint16_t port = 0;   // the scheme's default unless the URL has one
};

// Follows the rules of the HTTP library (http/uri/uri.h), and returns its error codes or kNoMemory.
// The output changes only on success.
class OruHttpUri {
 public:
  static int32_t Parse(const orustring& uri, OruHttpUriElement& element);
  static int32_t Build(orustring& uri, const OruHttpUriElement& element);
};

}  // namespace oru
