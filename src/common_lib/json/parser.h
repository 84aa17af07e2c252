// Reads JSON texts.
//
// The parser takes every valid text that nests at most 256 levels deep and whose numbers a double
// can hold, and is lenient with numbers: "007" and "1.2.3" pass. It stops behind the first complete
// value; what follows is not looked at.
//
// All forms replace what the value held and make it a root. They return 0, kSyntaxError,
// kOutOfMemory with the value null, or kNotInitialized. After another failure the value holds what
// came before it.
#pragma once

#include <cstdint>

#include "common_lib/json/input_stream.h"
#include "common_lib/json/value.h"

namespace kro::Json {

class Parser {
 public:
  // Also returns what the provider failed with.
  static int32_t parse(Value& value, InputStream::Provider provider, void* user_data);
  // `text` must not lie in `value`.
  static int32_t parse(Value& value, const char* text, uint32_t length);
  // Also returns kNoFile, and kNoFileBuffer when the library was initialised without one.
  static int32_t parse(Value& value, const char* path);
};

}  // namespace kro::Json
