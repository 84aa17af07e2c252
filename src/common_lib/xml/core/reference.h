// Finds the characters that the references in an XML text stand for: "&lt;", "&#65;", "&#x41;".
#pragma once

#include <cstdint>
#include <string_view>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/core/processor.h"
#include "common_lib/xml/core/result.h"

namespace zhro {

// The kinds of references. Documents and receivers use the same numbers (zHroEntityType,
// zHroEntityKind).
enum ReferenceKind : int32_t {
  kFirstBuiltIn = 0,  // XML defines five names, for the characters & " < > ', from 0 to 4
  kLastBuiltIn = 4,
  kUnknownName = kUnknownEntity,           // any other name
  kCharacterNumber = 6,                    // the number of a character
  kMalformedNumber = kMalformedReference,  // not a number, or XML doesn't allow the character
};

class Reference {
 public:
  // `name` is the text between "&" and ";". It must outlive this object.
  explicit Reference(std::string_view name);

  ReferenceKind kind() const { return kind_; }
  // Returns how long the reference is in the XML text, with "&" and ";".
  size_t written_size() const { return written_size_; }
  // Returns the character that the reference stands for. If there is none, returns the name. If the
  // reference is the number of a character that XML doesn't allow, returns an empty text.
  std::string_view text() const {
    return name_.empty() ? std::string_view(character_, static_cast<size_t>(length_)) : name_;
  }

 private:
  // Sets all members but `kind_`, which it returns.
  ReferenceKind Resolve();

  std::string_view name_;  // empty if `character_` holds the result
  size_t written_size_;
  char character_[5] = {};
  int32_t length_ = 0;
  ReferenceKind kind_;
};

// Appends `text` to `out` and replaces each reference with the character that it means. References
// with unknown names stay as they are.
zHResult ReplaceReferences(std::string_view text, Buffer& out);

}  // namespace zhro
