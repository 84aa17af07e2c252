// The streaming JSON parser. It takes a text in chunks, which may end anywhere, and reports what it
// finds to a callback. It allocates nothing and takes no lock.
//
// A filter defines, level by level, which members and elements are reported. This one admits the
// member "code" of the root object:
//
//   constexpr JsonDefEntry kRoot[] = {{kJsonMember, nullptr, 1}, kJsonDefEnd};
//   constexpr JsonDefEntry kMembers[] = {{kJsonMember, "code", 0}, kJsonDefEnd};
//   constexpr const JsonDefEntry* kLevels[] = {kRoot, kMembers};
//   constexpr JsonDef kFilter = {kLevels, 2};
//
// The text's first object or array matches an entry of level 0 that has no name. If there is no
// such entry, the root isn't reported and doesn't count towards the depth, and level 0 is for the
// root's members.
//
// Malformed text isn't an error: the parser skips what it doesn't understand. It cuts off names
// after 126 bytes, strings after 1534 and numbers after 1535.
#pragma once

#include <cstdint>

#include "yn/ynext/util/chunk_reader.h"
#include "yn/ynext/yn_error.h"

// What an entry of a filter is for: the members of objects, or the elements of arrays.
enum JsonDefKind : int32_t { kJsonMember = 1, kJsonElement = 2 };

struct JsonDefEntry {
  int32_t kind;      // a JsonDefKind; any other number ends the level
  const char* name;  // matches without regard to case
  // If the value is an object: 1 means that the next level is for its members, and 0 that its
  // members are skipped.
  int32_t descend;
};
constexpr JsonDefEntry kJsonDefEnd = {0, "", 0};

// A filter. An entry that admits an array doesn't always admit what is in the array:
//
// - Objects and arrays in it need an entry for elements in the next level.
// - Scalars need no entry if the array's depth is 0 or 1. They are reported with the array's entry.
// - In a deeper array, scalars need an entry for elements, or one without a name. If the next level
//   has neither, only the beginning of the array is reported.
struct JsonDef {
  const JsonDefEntry* const* levels;
  uint32_t levelCount;
};

// Admits everything, as deep as the parser goes. It needs kroYnJsonParse2, since its entries have
// no names.
extern const JsonDef kJsonAdmitAll;

enum JsonValueType : int32_t { kJsonNull, kJsonTrue, kJsonFalse, kJsonNumber, kJsonString };

struct JsonValueElm {
  JsonValueType type;
  char text[1536];  // of a number or of a decoded string; otherwise empty
};

// The events that the callback gets. The members or elements of an object or array are reported
// with a depth that is greater by 1 than that of the object or array itself.
enum JsonEvent : int32_t {
  kJsonObjectStart = 1,
  kJsonObjectEnd = 2,
  kJsonArrayStart = 3,
  kJsonArrayEnd = 4,
  kJsonName = 5,   // with `name`
  kJsonValue = 6,  // a scalar: with `value`, and in an object with `name`
};

struct JsonParseInfo;

// Called for each event. `entry` is the index, in its level, of the filter's entry that has
// matched. `index` is the item's index if it is in an array, or -1 if it is in an object. A
// negative result ends the parse.
using JsonParseCallback = int32_t (*)(JsonParseInfo* info, int32_t event, uint32_t depth,
                                      uint32_t entry, const char* name, const JsonValueElm* value,
                                      int32_t index, void* user);

constexpr uint32_t kJsonMaxDepth = 16;

// The state of one parse. The caller provides the record, and the parser fills it. It owns no
// memory, so the caller can drop it at any time.
struct JsonParseInfo {
  enum State : int32_t {
    kScan,
    kNameExpected,
    kInName,
    kAfterName,
    kValueExpected,
    kInKeyword,
    kInNumber,
    kInString,
    kAfterValue,
    kSkipContainer,
    kSkipString,
  };

  const JsonDef* def;
  JsonParseCallback callback;
  void* user;

  State state;
  State after_string;  // the state that follows kSkipString
  kro::yn::ChunkCarry pending;
  char name[128];
  JsonValueElm value;
  uint32_t count;  // bytes of the name or value so far

  uint32_t depth;
  int32_t entry[kJsonMaxDepth + 1];
  int32_t container[kJsonMaxDepth + 1];  // -1 for an object, or the array's current index
  bool first;                            // no object or array has come yet
  bool matched;                          // whether the last lookup has found an entry
  uint32_t skip_depth;                   // the depth inside the object or array that is skipped
  bool report_skipped_end;
};

// Prepares `info` for a new text.
int32_t kroYnJsonParseInit(JsonParseInfo* info, const JsonDef* def, JsonParseCallback callback,
                           void* user);
// Parses the next chunk of the text. After the end of one document it looks for the next.
//
// Fails with the callback's result if that is negative, and with KRO_YN_UTIL_ERROR_PARSER_FAILED if
// objects and arrays are nested more than 16 deep, including skipped ones. `info` then needs a new
// kroYnJsonParseInit.
int32_t kroYnJsonParse(JsonParseInfo* info, const char* text, int32_t length);

// Prepares `info` for kroYnJsonParse2.
inline constexpr auto kroYnJsonParse2Init = kroYnJsonParseInit;
// Parses as kroYnJsonParse does, but a filter's entry for members that has no name matches every
// member.
int32_t kroYnJsonParse2(JsonParseInfo* info, const char* text, int32_t length);
