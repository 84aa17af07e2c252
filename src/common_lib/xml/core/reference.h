// What the references of an XML text stand for: "&lt;", "&#65;", "&#x41;".
#pragma once

#include <cstdint>
#include <string_view>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/core/processor.h"
#include "common_lib/xml/core/result.h"

namespace zhro {

// The numbers are known to the document store and to event receivers.
enum ReferenceKind : int32_t {
  kFirstBuiltIn = 0,  // the five built-in entities: & " < > '
  kLastBuiltIn = 4,
  kUnknownName = kUnknownEntity,
  kCharacterNumber = 6,
  kMalformedNumber = kMalformedReference,
};

class Reference {
 public:
  // `name` stands between "&" and ";" and must outlive this object.
  explicit Reference(std::string_view name);

  ReferenceKind kind() const { return kind_; }
  size_t written_size() const { return written_size_; }  // from "&" to ";"
  // The character that is meant. Without one, the name as it is written, but nothing for the number
  // of a character that XML does not allow.
  std::string_view text() const {
    return name_.empty() ? std::string_view(character_, static_cast<size_t>(length_)) : name_;
  }

 private:
  ReferenceKind Resolve();

  std::string_view name_;  // empty when there is a character in its place
  size_t written_size_;
  char character_[5] = {};
  int32_t length_ = 0;
  ReferenceKind kind_;
};

// Appends `text` to `out` with the references that mean a character replaced by it. Unknown names
// stay as they are written.
zHResult ReplaceReferences(std::string_view text, Buffer& out);

}  // namespace zhro
