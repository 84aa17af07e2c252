// There is one short function for each state. It reads as much of the text as it can and chooses
// the next state, which begins with the first byte that was left.
//
//   skip, text -<-> start name -> in tag ->-> skip, text
//                   start name -/-> end name -> skip
//   in tag -> attribute name -> after it -=-> value expected -> in value, in quotes -> in tag
#include "yn/xml/xml_parse.h"

#include <algorithm>
#include <span>
#include <string_view>
#include <utility>

#include "base/text.h"
#include "yn/xml/xml_escape.h"
#include "yn/ynext/util/byte_search.h"

namespace kro::yn {
namespace {

using enum XmlParseInfo::State;

constexpr size_t kLongest = 255;

constexpr auto kIsSpace = [](auto byte) {
  return (byte == ' ') | (byte == '\t') | (byte == '\n') | (byte == '\r');
};
constexpr auto kEndsWord = [](auto byte) { return kIsSpace(byte) | (byte == '/') | (byte == '>'); };

class Tokenizer : public ChunkReader {
 public:
  explicit Tokenizer(XmlParseInfo& info) : info_(info) {}

  void Step() {
    switch (info_.state) {
      case kSkip:
        return Skip();
      case kStartName:
        return StartName();
      case kInTag:
        return InTag();
      case kAttributeName:
        return AttributeName();
      case kAfterAttributeName:
        return AfterAttributeName();
      case kValueExpected:
        return ValueExpected();
      case kInValue:
        return InValue();
      case kInQuotes:
        return InQuotes();
      case kText:
        return Text();
      case kRestOfText:
        return RestOfText();
      case kEndName:
        return EndName();
    }
  }

 private:
  void Skip() {
    info_.value_length = 0;
    RestOfText();
  }

  void RestOfText() {
    TakeBefore(&text_, [](auto byte) { return byte == '<'; });
    if (text_.empty()) return;
    Take();
    info_.name_length = 0;
    info_.after_slash = info_.self_closing = false;
    info_.state = kStartName;
  }

  void StartName() {
    if (info_.name_length == 0 && text_.front() == '/') {
      Take();
      info_.state = kEndName;
    } else if (CollectName('<')) {
      info_.state = LookUp() ? kInTag : kSkip;
      if (info_.state == kSkip) return;
      info_.self_closing = text_.front() == '/';
      Report(kXmlStart, Name(), nullptr);
    }
  }

  void InTag() {
    const char byte = text_.front();
    const bool after_slash = std::exchange(info_.after_slash, byte == '/');
    info_.name_length = info_.value_length = 0;
    if (!kEndsWord(byte)) {
      info_.state = kAttributeName;
      return;
    }
    if (Take() != '>') return;
    ++info_.depth;
    info_.state = OpenElement().hasText == 1 ? kText : kSkip;
    if (after_slash || info_.self_closing) CloseElement();
  }

  void AttributeName() {
    if (CollectName('=')) info_.state = kAfterAttributeName;
  }

  void AfterAttributeName() {
    const char byte = text_.front();
    if (byte != '=' && byte != '/' && !kIsSpace(byte)) return EndAttribute();
    Take();
    if (byte == '/') info_.self_closing = true;
    if (byte == '=') info_.state = kValueExpected;
  }

  void ValueExpected() {
    if (kIsSpace(text_.front())) {
      Take();
    } else {
      info_.state = kInValue;
    }
  }

  void InValue() {
    CollectValue([](auto byte) { return kEndsWord(byte) | (byte == '"') | (byte == '\''); });
    if (text_.empty()) return;
    if (text_.front() == '/') info_.self_closing = true;
    if (kEndsWord(text_.front())) return EndAttribute();
    info_.quote = Take();
    info_.state = kInQuotes;
  }

  void InQuotes() {
    CollectValue([quote = static_cast<uint8_t>(info_.quote)](auto byte) { return byte == quote; });
    if (text_.empty()) return;
    Take();
    info_.state = kInValue;
  }

  void EndAttribute() {
    info_.state = kInTag;
    Report(kXmlAttribute, Name(), Value());
  }

  void Text() {
    bool fits = AppendText(TakeBefore(&text_, [](auto c) { return (c == '<') | (c == '&'); }));
    if (fits && text_.starts_with('&')) fits = AppendText(TakeEscape(NextXmlEntity).text());
    if (!fits || text_.starts_with('<')) info_.state = kRestOfText;
  }

  void EndName() {
    if (!CollectName('<')) return;
    info_.state = kSkip;
    if (info_.depth > 0 && base::EqualIgnoringCase(OpenElement().name, Name())) CloseElement();
  }

  void CloseElement() {
    const bool has_text = OpenElement().hasText == 1;
    --info_.depth;
    info_.state = kSkip;
    const char* text = has_text ? Value() : nullptr;
    Report(has_text ? kXmlEndWithText : kXmlEnd, text, text);
  }

  // Returns true if the current level of the filter names the element. Its entry is then the
  // level's current one.
  bool LookUp() {
    if (info_.depth >= std::min(info_.def->levelCount, kXmlMaxLevels)) return false;
    const XmlDefEntry* entries = info_.def->levels[info_.depth];
    const std::string_view name(info_.name, info_.name_length);
    for (uint32_t i = 0; entries[i].name[0] != '\0'; ++i) {
      if (!base::EqualIgnoringCase(entries[i].name, name)) continue;
      info_.entry[info_.depth] = i;
      return true;
    }
    return false;
  }

  const XmlDefEntry& OpenElement() const {
    return info_.def->levels[info_.depth - 1][info_.entry[info_.depth - 1]];
  }

  // Collects a name. Returns true when it has ended: at the byte `other`, or where any word ends.
  bool CollectName(uint8_t other) {
    const auto ends = [other](auto byte) { return kEndsWord(byte) | (byte == other); };
    info_.name_length +=
        TakeBefore(&text_, ends).copy(info_.name + info_.name_length, kLongest - info_.name_length);
    return !text_.empty();
  }

  void CollectValue(auto ends) {
    info_.value_length +=
        TakeBefore(&text_, ends)
            .copy(info_.value + info_.value_length, kLongest - info_.value_length);
  }

  bool AppendText(std::string_view piece) {
    return AppendCharacters({info_.value, kLongest}, &info_.value_length, piece);
  }

  const char* Name() {
    info_.name[info_.name_length] = '\0';
    return info_.name;
  }

  const char* Value() {
    info_.value[info_.value_length] = '\0';
    return info_.value;
  }

  void Report(XmlEvent event, const char* name, const char* value) {
    result_ = info_.callback(&info_, event, info_.depth, info_.entry[info_.depth], name, value,
                             info_.user);
  }

  XmlParseInfo& info_;
};

}  // namespace
}  // namespace kro::yn

int32_t kroYnXmlParseInit(XmlParseInfo* info, const XmlDef* def, XmlParseCallback callback,
                          void* user) {
  if (info == nullptr) return KRO_YN_UTIL_ERROR_INVALID_ARGUMENT;
  *info = {};
  info->def = def;
  info->callback = callback;
  info->user = user;
  return 0;
}

int32_t kroYnXmlParse(XmlParseInfo* info, const char* text, int32_t length) {
  kro::yn::Tokenizer tokenizer(*info);
  return tokenizer.Feed(info->pending, text, length, [&] { tokenizer.Step(); });
}
