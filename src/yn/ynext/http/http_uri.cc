#include "yn/ynext/http/http_uri.h"

#include <string_view>
#include <utility>

#include "yn/ynext/util/text_output.h"
#include "yn/ynext/yn_error.h"

namespace kro::yn {

int32_t HttpUri::Parse(HttpUri* uri, const char* text) {
  const Buffer earlier = std::move(uri->texts_);  // kept until the end, since `text` may be in it
  KroHttpUriElement& parts = *uri;
  parts = {};
  size_t size;
  int32_t result = kroHttpUriParse(nullptr, text, nullptr, &size, 0);
  if (result < 0) return result;
  uri->texts_ = AllocateBuffer(uri->allocator_, size);
  if (uri->texts_ == nullptr) return uri->allocator_->no_memory_error;
  result = kroHttpUriParse(&parts, text, uri->texts_.get(), nullptr, size);
  if (result < 0) parts = {};
  return result;
}

int32_t HttpUri::Build(const HttpUri* uri, char* out, uint32_t size, uint32_t* required,
                       uint32_t parts) {
  size_t needed = 0;
  const int32_t result = kroHttpUriBuild(out, &needed, size, uri, parts);
  if (required != nullptr) *required = needed;
  return result;
}

int32_t HttpUri::Concat(const char* base, const char* path, char* out, uint32_t size,
                        uint32_t* required) {
  std::string_view kept = base;
  while (kept.ends_with('/')) kept.remove_suffix(1);
  const std::string_view rest = path;
  if (kept.empty() || !rest.starts_with('/')) return KRO_YN_EXT_ERROR_INVALID_ARGUMENT;
  // If the URL doesn't fit, nothing is written: a part of it would be another URL.
  const bool fits = kept.size() + rest.size() < size;
  return WriteTerminated(out, fits ? size : 0, required, KRO_YN_EXT_ERROR_BUFFER_TOO_SMALL,
                         [&](base::ByteWriter& writer) { writer.Text(kept, rest); });
}

}  // namespace kro::yn
