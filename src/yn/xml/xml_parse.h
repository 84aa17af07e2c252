// A tokenizer for small, known XML documents: no allocation, no lock, the text in chunks that may
// end anywhere. A filter names, level by level, the elements that the callback hears of:
//
//   constexpr XmlDefEntry kRoot[] = {{"patch", 0}, kXmlDefEnd};
//   constexpr XmlDefEntry kInside[] = {{"title", 1}, kXmlDefEnd};
//   constexpr const XmlDefEntry* kLevels[] = {kRoot, kInside};
//   constexpr XmlDef kFilter = {kLevels, 2};
//
// Any other element does not count as depth: the tags in it are looked up in the same level. So it
// is with comments, declarations and CDATA, which are taken for tags. The five predefined entities
// are resolved in texts, not in attributes. Malformed text is no failure: what does not fit is
// skipped. Names, values and texts are cut at 255 bytes.
#pragma once

#include <cstdint>

#include "yn/ynext/util/chunk_reader.h"
#include "yn/ynext/yn_error.h"

struct XmlDefEntry {
  const char* name;  // matches without regard to case; an empty one ends the level
  int32_t hasText;   // 1: its end comes with its text, which is empty if it holds another tag
};
constexpr XmlDefEntry kXmlDefEnd = {"", 1};

constexpr uint32_t kXmlMaxLevels = 6;

struct XmlDef {
  const XmlDefEntry* const* levels;
  uint32_t levelCount;
};

enum XmlEvent : int32_t {
  kXmlStart = 1,  // with `name`
  kXmlEnd = 2,
  kXmlEndWithText = 3,  // with the text as `name` and as `value`
  kXmlAttribute = 4,    // with `name` and `value`
};

// `depth` and `entry` are the element's level and its place in it. A negative result ends the
// parse.
struct XmlParseInfo;
using XmlParseCallback = int32_t (*)(XmlParseInfo* info, int32_t event, uint32_t depth,
                                     uint32_t entry, const char* name, const char* value,
                                     void* user);

// The caller's to keep and the tokenizer's to fill. It holds nothing that would have to be freed.
struct XmlParseInfo {
  enum State : int32_t {
    kSkip,
    kStartName,
    kInTag,
    kAttributeName,
    kAfterAttributeName,
    kValueExpected,
    kInValue,
    kInQuotes,
    kText,
    kRestOfText,
    kEndName,
  };

  const XmlDef* def;
  XmlParseCallback callback;
  void* user;

  State state;
  kro::yn::ChunkCarry pending;
  char name[256];
  char value[256];
  uint32_t name_length;
  uint32_t value_length;
  char quote;
  bool after_slash;
  bool self_closing;

  uint32_t depth;
  uint32_t entry[kXmlMaxLevels];
};

int32_t kroYnXmlParseInit(XmlParseInfo* info, const XmlDef* def, XmlParseCallback callback,
                          void* user);
// The next chunk. Fails only with the callback's result; the record then needs a new init.
int32_t kroYnXmlParse(XmlParseInfo* info, const char* text, int32_t length);
