// The streaming JSON parser: no allocation, no lock, the text in chunks that may end anywhere. A
// filter says, level by level, which members and elements the callback hears of:
//
//   constexpr JsonDefEntry kRoot[] = {{kJsonMember, nullptr, 1}, kJsonDefEnd};
//   constexpr JsonDefEntry kMembers[] = {{kJsonMember, "code", 0}, kJsonDefEnd};
//   constexpr const JsonDefEntry* kLevels[] = {kRoot, kMembers};
//   constexpr JsonDef kFilter = {kLevels, 2};
//
// The first container of the text matches an entry of level 0 that has no name. Without one it is
// not reported and does not count as depth: level 0 is then for its members.
//
// Malformed text is no failure: what does not fit is skipped. Names are cut at 126 bytes, strings
// at 1534 and numbers at 1535.
#pragma once

#include <cstdint>

#include "yn/ynext/util/chunk_reader.h"
#include "yn/ynext/yn_error.h"

enum JsonDefKind : int32_t { kJsonMember = 1, kJsonElement = 2 };

struct JsonDefEntry {
  int32_t kind;      // any other than a JsonDefKind ends the level
  const char* name;  // matches without regard to case
  int32_t descend;   // 1: an object's members are looked up in the next level; else it is skipped
};
constexpr JsonDefEntry kJsonDefEnd = {0, "", 0};

// The scalars of an array at depth 0 or 1 are reported with the array's own entry. A deeper array
// needs an entry for elements, or one without a name, in the next level; without one only its start
// is reported. A container in an array always needs an entry for elements.
struct JsonDef {
  const JsonDefEntry* const* levels;
  uint32_t levelCount;
};

// For kroYnJsonParse2: everything, as deep as the parser goes.
extern const JsonDef kJsonAdmitAll;

enum JsonValueType : int32_t { kJsonNull, kJsonTrue, kJsonFalse, kJsonNumber, kJsonString };

struct JsonValueElm {
  JsonValueType type;
  char text[1536];  // a number as it stands, a string decoded; empty for the others
};

// Containers are reported at the depth at which they open, and what they hold one deeper.
enum JsonEvent : int32_t {
  kJsonObjectStart = 1,
  kJsonObjectEnd = 2,
  kJsonArrayStart = 3,
  kJsonArrayEnd = 4,
  kJsonName = 5,   // with `name`
  kJsonValue = 6,  // a scalar: with `value`, and in an object with `name`
};

// `entry` is the place in its level of the entry that matched. `index` is the place in the array
// around the item, -1 in an object. A negative result ends the parse.
struct JsonParseInfo;
using JsonParseCallback = int32_t (*)(JsonParseInfo* info, int32_t event, uint32_t depth,
                                      uint32_t entry, const char* name, const JsonValueElm* value,
                                      int32_t index, void* user);

constexpr uint32_t kJsonMaxDepth = 16;

// The caller's to keep and the parser's to fill. It holds nothing that would have to be freed.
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
  State after_string;  // where kSkipString leads
  kro::yn::ChunkCarry pending;
  char name[128];
  JsonValueElm value;
  uint32_t count;  // bytes of the name or value so far

  uint32_t depth;
  int32_t entry[kJsonMaxDepth + 1];
  int32_t container[kJsonMaxDepth + 1];  // -1 for an object, else the array's current index
  bool first;                            // no container yet
  bool matched;                          // by the last lookup
  uint32_t skip_depth;                   // inside the container that is being skipped
  bool report_skipped_end;
};

int32_t kroYnJsonParseInit(JsonParseInfo* info, const JsonDef* def, JsonParseCallback callback,
                           void* user);
// The next chunk. Fails with the callback's result, or with KRO_YN_UTIL_ERROR_PARSER_FAILED for a
// container at depth 16, also a skipped one; the record then needs a new init. After the end of one
// document it looks for the next.
int32_t kroYnJsonParse(JsonParseInfo* info, const char* text, int32_t length);

// The same, but a member's entry without a name matches every member.
inline constexpr auto kroYnJsonParse2Init = kroYnJsonParseInit;
int32_t kroYnJsonParse2(JsonParseInfo* info, const char* text, int32_t length);
