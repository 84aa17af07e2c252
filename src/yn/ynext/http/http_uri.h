// A URL cut into its parts (http/uri/uri.h), with the memory that they lie in.
#pragma once

#include <cstdint>

#include "http/uri/uri.h"
#include "yn/ynext/memory/object.h"

namespace kro::yn {

// Sizes count the NUL. A null `out` only measures; `required` may be null otherwise.
class HttpUri : public Object, public KroHttpUriElement {
 public:
  explicit HttpUri(const KroYnAllocatorEx* allocator)
      : KroHttpUriElement{}, allocator_(allocator) {}

  // After a failure `uri` has no parts.
  static int32_t Parse(HttpUri* uri, const char* text);
  static int32_t Build(const HttpUri* uri, char* out, uint32_t size, uint32_t* required,
                       uint32_t parts);
  // `base` without the slashes at its end, then `path`, which begins with one.
  static int32_t Concat(const char* base, const char* path, char* out, uint32_t size,
                        uint32_t* required);

 private:
  const KroYnAllocatorEx* const allocator_;
  Buffer texts_;
};

}  // namespace kro::yn
