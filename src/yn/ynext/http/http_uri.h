// Splits URLs into their parts, and joins parts into URLs.
#pragma once

#include <cstdint>

#include "http/uri/uri.h"
#include "yn/ynext/memory/object.h"

namespace kro::yn {

// A URL that is split into its parts (http/uri/uri.h). The object owns the memory of the parts.
//
// In the functions that write a text, every size includes the NUL. If `out` is null, they write
// nothing and only store the needed size in `required`. `required` may be null if `out` isn't.
class HttpUri : public Object, public KroHttpUriElement {
 public:
  explicit HttpUri(const KroYnAllocatorEx* allocator)
      : KroHttpUriElement{}, allocator_(allocator) {}

  // Splits `text` into the parts of `uri`. After a failure, `uri` has no parts.
  static int32_t Parse(HttpUri* uri, const char* text);
  // Writes the URL. `parts` chooses what it consists of, as in kroHttpUriBuild.
  static int32_t Build(const HttpUri* uri, char* out, uint32_t size, uint32_t* required,
                       uint32_t parts);
  // Writes `base` without the slashes at its end, and then `path`, which has to begin with a slash.
  static int32_t Concat(const char* base, const char* path, char* out, uint32_t size,
                        uint32_t* required);

 private:
  const KroYnAllocatorEx* const allocator_;
  Buffer texts_;
};

}  // namespace kro::yn
