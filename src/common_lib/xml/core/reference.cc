#include "common_lib/xml/core/reference.h"

#include "common_lib/xml/core/utf8.h"

namespace zhro {

namespace {

constexpr struct {
  std::string_view name;
  char character;
} kBuiltIn[] = {{"amp", '&'}, {"quot", '"'}, {"lt", '<'}, {"gt", '>'}, {"apos", '\''}};

}  // namespace

Reference::Reference(std::string_view name)
    : name_(name), written_size_(name.size() + 2), kind_(Resolve()) {}

ReferenceKind Reference::Resolve() {
  for (int32_t kind = kFirstBuiltIn; kind <= kLastBuiltIn; ++kind) {
    if (name_ != kBuiltIn[kind].name) continue;
    character_[0] = kBuiltIn[kind].character;
    length_ = 1;
    name_ = {};
    return static_cast<ReferenceKind>(kind);
  }
  if (!name_.starts_with('#')) return kUnknownName;

  int32_t number = 0;
  const zHResult result = name_.starts_with("#x")
                              ? zHroUTF8Utils::GetHexInteger(&number, name_.substr(2))
                              : zHroUTF8Utils::GetDecimalInteger(&number, name_.substr(1));
  if (result != 0) return kMalformedNumber;
  name_ = {};
  const bool resolved = zHroUTF8Utils::ResolveCharRef(number, character_, &length_) == 0;
  return resolved ? kCharacterNumber : kMalformedNumber;
}

zHResult ReplaceReferences(std::string_view text, Buffer& out) {
  while (true) {
    const size_t begin = text.find('&');
    if (!out.Append(text.substr(0, begin))) return kNoMemory;
    if (begin == std::string_view::npos) return 0;
    const size_t end = text.find(';', begin);
    if (end == std::string_view::npos) return kReferenceNotClosed;

    const std::string_view written = text.substr(begin, end + 1 - begin);
    const Reference reference(written.substr(1, written.size() - 2));
    if (reference.kind() == kMalformedNumber) return kBadCharacterReference;
    if (!out.Append(reference.kind() == kUnknownName ? written : reference.text())) {
      return kNoMemory;
    }
    text.remove_prefix(end + 1);
  }
}

}  // namespace zhro
