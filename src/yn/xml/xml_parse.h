// A tokenizer for small XML documents whose form is known. It takes a text in chunks, which may end
// anywhere, and calls a callback for what it finds. It allocates nothing and takes no lock.
//
// A filter names, level by level, the elements that are reported to the callback:
//
//   constexpr XmlDefEntry kRoot[] = {{"patch", 0}, kXmlDefEnd};
//   constexpr XmlDefEntry kInside[] = {{"title", 1}, kXmlDefEnd};
//   constexpr const XmlDefEntry* kLevels[] = {kRoot, kInside};
//   constexpr XmlDef kFilter = {kLevels, 2};
//
// An element that the filter doesn't name is skipped, and doesn't count as a level: the tags inside
// it are looked up in the same level. Comments, declarations and CDATA are treated like such
// elements.
//
// The five predefined entities are resolved in texts, but not in attributes. Malformed text isn't a
// failure: the tokenizer skips what it doesn't understand. Names, values and texts are cut at 255
// bytes.
#pragma once

#include <cstdint>

#include "yn/ynext/util/chunk_reader.h"
#include "yn/ynext/yn_error.h"

struct XmlDefEntry {
  const char* name;  // matches without regard to case; an empty one ends the level
  // 1: the element's text is reported with its end. It is empty if the element holds another tag.
  int32_t hasText;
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
  kXmlEndWithText = 3,  // with the text, both as `name` and as `value`
  kXmlAttribute = 4,    // with `name` and `value`
};

struct XmlParseInfo;

// Called for each event. `depth` is the element's level in the filter, and `entry` the index of its
// entry there. A negative result ends the parse.
using XmlParseCallback = int32_t (*)(XmlParseInfo* info, int32_t event, uint32_t depth,
                                     uint32_t entry, const char* name, const char* value,
                                     void* user);

// The state of one parse. The caller provides the record, and the tokenizer fills it. It owns no
// memory, so the caller can drop it at any time.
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

// Prepares `info` for a new text.
int32_t kroYnXmlParseInit(XmlParseInfo* info, const XmlDef* def, XmlParseCallback callback,
                          void* user);
// Reads the next chunk of the text. It fails only if the callback does, with the callback's result.
// `info` then needs a new kroYnXmlParseInit.
int32_t kroYnXmlParse(XmlParseInfo* info, const char* text, int32_t length);
