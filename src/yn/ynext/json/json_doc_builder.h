// Writes a JSON tree as text, without white space.
//
// Every size and length includes the NUL. If `buffer` is null, a function writes nothing and only
// stores the length. If the buffer is too small, it returns KRO_YN_EXT_ERROR_BUFFER_TOO_SMALL.
#pragma once

#include <cstdint>

#include "base/byte_writer.h"
#include "yn/ynext/json/json_value.h"

namespace kro::yn {

class JsonDocBuilder : public Object {
 public:
  explicit JsonDocBuilder(const JsonValue* root) : root_(root) {}

  // Writes the tree, and fills the rest of the buffer with zeros. `length` may be null.
  int32_t Build(char* buffer, uint32_t size, uint32_t* length) const;
  // Returns the size of the buffer that Build needs.
  uint32_t BuildBufSize() const;

  // Writes `text` as the content of a JSON string, without the quotes around it.
  static int32_t EscapeJsonString(const char* text, char* buffer, uint32_t size, uint32_t* length);
  // Returns the size of the buffer that EscapeJsonString needs.
  static uint32_t EscapeJsonStringBufSize(const char* text);

 private:
  static void Write(base::ByteWriter& out, const JsonValue& value);
  static void WriteContainer(base::ByteWriter& out, const JsonValue& container);

  const JsonValue* const root_;
};

}  // namespace kro::yn
