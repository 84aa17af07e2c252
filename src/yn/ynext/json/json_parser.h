// The streaming parser of json_parse.h as a class. It calls the functions of a handler. A filter's
// entry without a name matches every member, as in kroYnJsonParse2.
#pragma once

#include <cstdint>

#include "yn/ynext/handle/stream.h"
#include "yn/ynext/json/json_parse.h"
#include "yn/ynext/memory/object.h"

namespace kro::yn {

class JsonParser : public Object {
 public:
  using ValueType = JsonValueType;

  // Receives what the parser finds. The first two arguments of every function are the depth and the
  // index of the filter's entry that has matched. A negative result ends the parse.
  class EventHandler {
   public:
    virtual int32_t onStartObject(uint32_t, uint32_t) { return 0; }
    virtual int32_t onEndObject(uint32_t, uint32_t) { return 0; }
    virtual int32_t onObjectName(uint32_t, uint32_t, const char* /*name*/) { return 0; }
    virtual int32_t onObjectValue(uint32_t, uint32_t, const char* name, ValueType type,
                                  const char* text) = 0;
    virtual int32_t onStartArray(uint32_t, uint32_t) { return 0; }
    virtual int32_t onEndArray(uint32_t, uint32_t) { return 0; }
    virtual int32_t onArrayValue(uint32_t, uint32_t, int32_t /*index*/, ValueType,
                                 const char* /*text*/) {
      return 0;
    }

   protected:
    ~EventHandler() = default;
  };

  // The allocator isn't used: the parser allocates nothing.
  explicit JsonParser(const KroYnAllocator* = nullptr) {}

  int32_t Init(const JsonDef* def, EventHandler* eventHandler);
  // Parses the next chunk of the text.
  int32_t Parse(const char* text, uint32_t length);
  // Reads from `reader` to its end, and parses everything. `handle` can cancel the reading.
  int32_t Parse(Handle* handle, StreamReader* reader);

 private:
  JsonParseInfo info_{};
};

}  // namespace kro::yn
