// Turns a JSON text into a tree of values (value.h).
//
// The parser accepts every valid text in which arrays and objects are nested at most 256 levels
// deep, numbers fit a double, and surrogates such as "\ud83d" come in pairs. It also accepts
// numbers that aren't quite valid, such as "007" and "1.2.3". It stops after the first complete
// value and ignores the rest of the text.
//
// The functions replace what `value` held before, and make it the root of a tree. They return 0,
// kSyntaxError, kOutOfMemory or kNotInitialized. If the text ends too early or contains an error,
// `value` holds what was read before that. If the memory runs out, it is null.
#pragma once

#include <cstdint>

#include "common_lib/json/input_stream.h"
#include "common_lib/json/value.h"

namespace kro::Json {

class Parser {
 public:
  // Gets the text from `provider`. If that fails, returns its code.
  static int32_t parse(Value& value, InputStream::Provider provider, void* user_data);
  // Reads a text in memory. It must not be part of `value`, which is overwritten.
  static int32_t parse(Value& value, const char* text, uint32_t length);
  // Reads the file at `path`. Returns kNoFile if it can't be opened, and kNoFileBuffer if the
  // library was initialised without a file buffer.
  static int32_t parse(Value& value, const char* path);
};

}  // namespace kro::Json
