/*
 * Turns the events of the streaming parser into virtual calls: Init registers Forward with the
 * handler as its user pointer, so the handler has to outlive the parsing, and its results go back
 * through Forward to the parser.
 */
#include "yn/ynext/json/json_parser.h"

#include "yn/ynext/panic.h"

namespace kro::yn {
namespace {

int32_t Forward(JsonParseInfo*, int32_t event, uint32_t depth, uint32_t entry, const char* name,
                const JsonValueElm* value, int32_t index, void* user) {
  auto& handler = *static_cast<JsonParser::EventHandler*>(user);
  switch (event) {
    case kJsonObjectStart:
      return handler.onStartObject(depth, entry);
    case kJsonObjectEnd:
      return handler.onEndObject(depth, entry);
    case kJsonArrayStart:
      return handler.onStartArray(depth, entry);
    case kJsonArrayEnd:
      return handler.onEndArray(depth, entry);
    case kJsonName:
      return handler.onObjectName(depth, entry, name);
    default:
      // Items count from 0 and members come with -1, so the sign selects the function.
      return index >= 0 ? handler.onArrayValue(depth, entry, index, value->type, value->text)
                        : handler.onObjectValue(depth, entry, name, value->type, value->text);
  }
}

}  // namespace

int32_t JsonParser::Init(const JsonDef* def, EventHandler* eventHandler) {
  KRO_YN_ASSERT(eventHandler != 0);
  return kroYnJsonParse2Init(&info_, def, Forward, eventHandler);
}

int32_t JsonParser::Parse(const char* text, uint32_t length) {
  return kroYnJsonParse2(&info_, text, length);
}

int32_t JsonParser::Parse(Handle* handle, StreamReader* reader) {
  char chunk[2048];
  while (true) {
    uint32_t length = 0;
    int32_t result = reader->Read(handle, chunk, sizeof(chunk), &length);
    // The empty chunk at the end is parsed too. A 5000-byte text takes at least four reads: three
    // with data and one with length 0.
    if (result >= 0) result = Parse(chunk, length);
    if (result < 0 || length == 0) return result;
  }
}

}  // namespace kro::yn
