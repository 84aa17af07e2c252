// Writes a tree as text, without white space. Sizes and lengths count the NUL; a null buffer only
// measures; one that is too small gives KRO_YN_EXT_ERROR_BUFFER_TOO_SMALL.
#pragma once

#include <cstdint>

#include "base/byte_writer.h"
#include "yn/ynext/json/json_value.h"

namespace kro::yn {

class JsonDocBuilder : public Object {
 public:
  explicit JsonDocBuilder(const JsonValue* root) : root_(root) {}

  // The rest of the buffer is zeros. `length` may be null.
  int32_t Build(char* buffer, uint32_t size, uint32_t* length) const;
  uint32_t BuildBufSize() const;

  // One string, without its quotes.
  static int32_t EscapeJsonString(const char* text, char* buffer, uint32_t size, uint32_t* length);
  static uint32_t EscapeJsonStringBufSize(const char* text);

 private:
  static void Write(base::ByteWriter& out, const JsonValue& value);
  static void WriteContainer(base::ByteWriter& out, const JsonValue& container);

  const JsonValue* const root_;
};

}  // namespace kro::yn
