// Helpers that check the value of a Digest "Authorization" line as a server does.
#pragma once

#include <string>

#include "base/hex.h"
#include "system/digest/md5.h"

inline std::string Md5Bytes(const std::string& text) {
  uint8_t digest[16];
  kroMd5Digest(text.data(), static_cast<uint32_t>(text.size()), digest);
  return {std::begin(digest), std::end(digest)};
}

inline std::string Md5(const std::string& text) {
  return base::ToHex(base::AsBytes(Md5Bytes(text)));
}

// Returns the value of an item, without its quotes, or "(none)" if there is no such item.
inline std::string DigestItem(const std::string& text, const std::string& name) {
  const size_t found = text.find(" " + name + "=\"");
  if (found == text.npos) return "(none)";
  const size_t start = found + name.size() + 3;
  return text.substr(start, text.find('"', start) - start);
}
