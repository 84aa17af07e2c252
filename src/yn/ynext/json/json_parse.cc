// There is one short function for each state. It reads what it can of the text and chooses the next
// state. A byte that it leaves is read by that state.
//
//   scan -{-> name expected -"-> in name -"-> after name -:-> value expected
//   value expected -> in keyword, in number, in string -> after value
//   value expected -{-> name expected        after value -,-> name expected, value expected
//
// What the filter doesn't admit is read in the state "after value", which skips whole strings,
// objects and arrays.
#include "yn/ynext/json/json_parse.h"

#include <array>
#include <span>
#include <string_view>
#include <utility>

#include "base/text.h"
#include "yn/ynext/json/json_escape.h"
#include "yn/ynext/util/byte_search.h"

namespace kro::yn {
namespace {

using enum JsonParseInfo::State;

constexpr int32_t kObject = -1;
constexpr size_t kLongestName = 126;
constexpr size_t kLongestString = 1534;
constexpr size_t kLongestNumber = 1535;

// The keywords, in the order of JsonValueType.
constexpr std::string_view kKeywords[] = {"null", "true", "false"};

constexpr auto kEndsPlainText = [](auto byte) { return (byte == '"') | (byte == '\\'); };
constexpr auto kEndsNumber = [](auto byte) {
  return (byte < '+') | (byte == ',') | (byte == '/') | ((byte > '9') & ((byte | 0x20) != 'e'));
};

class Parser : public ChunkReader {
 public:
  Parser(JsonParseInfo& info, bool unnamed_is_any) : info_(info), unnamed_is_any_(unnamed_is_any) {}

  void Step() {
    switch (info_.state) {
      case kScan:
        return Scan(Take());
      case kNameExpected:
        return NameExpected(Take());
      case kInName:
        return InName();
      case kAfterName:
        return AfterName(Take());
      case kValueExpected:
        return ValueExpected();
      case kInKeyword:
        return InKeyword();
      case kInNumber:
        return InNumber();
      case kInString:
        return InString();
      case kAfterValue:
        return AfterValue(Take());
      case kSkipContainer:
        return SkipContainer(Take());
      case kSkipString:
        return SkipString();
    }
  }

 private:
  void Scan(char byte) {
    if (byte == '"') return BeginName();
    if (!Opens(byte)) return;
    container() = KindOf(byte);
    Open(byte);
  }

  void NameExpected(char byte) {
    if (byte == '"') return BeginName();
    if (Closes(byte)) Close();
  }

  void BeginName() {
    info_.count = 0;
    info_.state = kInName;
  }

  void InName() { CollectString({info_.name, kLongestName}, kAfterName); }

  void AfterName(char byte) {
    if (byte != ':') return;
    info_.state = kAfterValue;
    if (LookUp(info_.depth, [&](const JsonDefEntry& entry) { return IsMember(entry); })) {
      info_.state = kValueExpected;
      Report(kJsonName, info_.name, nullptr, kObject);
    }
  }

  void ValueExpected() {
    const char byte = text_.front();
    if (byte == 'n') return BeginScalar(kJsonNull, kInKeyword);
    if (byte == 't') return BeginScalar(kJsonTrue, kInKeyword);
    if (byte == 'f') return BeginScalar(kJsonFalse, kInKeyword);
    if (byte == '-' || (byte >= '0' && byte <= '9')) return BeginScalar(kJsonNumber, kInNumber);
    Take();
    if (byte == '"') return BeginScalar(kJsonString, kInString);
    if (Opens(byte)) return Open(byte);
    if (Closes(byte)) Close();
  }

  void BeginScalar(JsonValueType type, JsonParseInfo::State state) {
    info_.value.type = type;
    info_.value.text[0] = '\0';
    info_.count = 0;
    info_.state = state;
  }

  void InKeyword() {
    const std::string_view keyword = kKeywords[info_.value.type];
    if (text_.front() != keyword[info_.count]) {
      info_.state = kAfterValue;
      return;
    }
    Take();
    if (++info_.count < keyword.size()) return;
    info_.state = kAfterValue;
    ReportValue();
  }

  void InNumber() {
    AppendCharacters({info_.value.text, kLongestNumber}, &info_.count,
                     TakeBefore(&text_, kEndsNumber));
    if (text_.empty()) return;
    info_.value.text[info_.count] = '\0';
    info_.state = kAfterValue;
    ReportValue();
  }

  void InString() {
    if (CollectString({info_.value.text, kLongestString}, kAfterValue)) ReportValue();
  }

  // Collects a string. Returns true when the string has ended or `field` is full. It then writes a
  // NUL, for which there is room after `field`.
  bool CollectString(std::span<char> field, JsonParseInfo::State next) {
    bool fits = AppendCharacters(field, &info_.count, TakeBefore(&text_, kEndsPlainText));
    if (fits && text_.starts_with('\\')) {
      fits = AppendCharacters(field, &info_.count, TakeEscape(NextJsonEscape).text());
    }
    if (!fits) {
      BeginSkipString(next);
    } else if (text_.starts_with('"')) {
      Take();
      info_.state = next;
    } else {
      return false;
    }
    field.data()[info_.count] = '\0';
    return true;
  }

  void AfterValue(char byte) {
    if (byte == ',') return Comma();
    if (byte == '"') return BeginSkipString(kAfterValue);
    if (Opens(byte)) return BeginSkipContainer(byte, false);
    if (Closes(byte)) Close();
  }

  void Comma() {
    if (container() != kObject && info_.matched && container() < INT32_MAX) ++container();
    info_.state = container() == kObject ? kNameExpected : kValueExpected;
  }

  void Open(char bracket) {
    if (!MayGoDeeper()) return;
    const bool first = std::exchange(info_.first, false);
    const JsonDefEntry* entry = LookUp(info_.depth, [&](const JsonDefEntry& candidate) {
      if (first) return candidate.name == nullptr;
      return container() == kObject ? IsMember(candidate) : candidate.kind == kJsonElement;
    });
    if (entry == nullptr && info_.depth == 0) {
      info_.state = kScan;
    } else if (entry == nullptr) {
      BeginSkipContainer(bracket, false);
    } else if (bracket == '{') {
      OpenObject(*entry);
    } else {
      OpenArray();
    }
  }

  void OpenObject(const JsonDefEntry& entry) {
    Report(kJsonObjectStart, nullptr, nullptr, container());
    if (entry.descend != 1) return BeginSkipContainer('{', true);
    Enter('{');
    info_.state = kNameExpected;
  }

  void OpenArray() {
    Report(kJsonArrayStart, nullptr, nullptr, container());
    const auto is_for_elements = [](const JsonDefEntry& entry) {
      return entry.name == nullptr || entry.kind == kJsonElement;
    };
    if (info_.depth < 2) {
      info_.entry[info_.depth + 1] = info_.entry[info_.depth];
    } else if (LookUp(info_.depth + 1, is_for_elements) == nullptr) {
      return BeginSkipContainer('[', false);
    }
    Enter('[');
    info_.state = kValueExpected;
  }

  void Close() {
    info_.matched = true;
    Leave(true);
  }

  void BeginSkipContainer(char bracket, bool report_end) {
    Enter(bracket);
    info_.skip_depth = info_.depth;
    info_.report_skipped_end = report_end;
    info_.state = kSkipContainer;
  }

  void SkipContainer(char byte) {
    if (byte == '"') return BeginSkipString(kSkipContainer);
    if (Opens(byte)) return Enter(byte);
    if (!Closes(byte)) return;
    if (info_.depth == info_.skip_depth) return Leave(info_.report_skipped_end);
    --info_.depth;
  }

  void BeginSkipString(JsonParseInfo::State next) {
    info_.after_string = next;
    info_.state = kSkipString;
  }

  void SkipString() {
    TakeBefore(&text_, kEndsPlainText);
    if (text_.starts_with('\\')) {
      TakeEscape(NextJsonEscape);
    } else if (!text_.empty()) {
      Take();
      info_.state = info_.after_string;
    }
  }

  bool MayGoDeeper() {
    if (info_.depth >= kJsonMaxDepth) result_ = KRO_YN_UTIL_ERROR_PARSER_FAILED;
    return info_.depth < kJsonMaxDepth;
  }

  void Enter(char bracket) {
    if (MayGoDeeper()) info_.container[++info_.depth] = KindOf(bracket);
  }

  // Leaves an object or array. At depth 0 that is a root which was never entered.
  void Leave(bool report) {
    if (info_.depth > 0) {
      const JsonEvent event = container() == kObject ? kJsonObjectEnd : kJsonArrayEnd;
      --info_.depth;
      if (report) Report(event, nullptr, nullptr, container());
    }
    info_.state = info_.depth == 0 ? kScan : kAfterValue;
  }

  // Returns the first entry of the level for which `matches(entry)` is true, and makes it the
  // level's current entry. Returns null if there is none.
  const JsonDefEntry* LookUp(uint32_t level, auto matches) {
    info_.matched = false;
    if (level >= info_.def->levelCount) return nullptr;
    const JsonDefEntry* entries = info_.def->levels[level];
    for (int32_t i = 0; entries[i].kind == kJsonMember || entries[i].kind == kJsonElement; ++i) {
      if (!matches(entries[i])) continue;
      info_.matched = true;
      info_.entry[level] = i;
      return &entries[i];
    }
    return nullptr;
  }

  // Returns true if `entry` is for members with the name that was read last.
  bool IsMember(const JsonDefEntry& entry) const {
    if (entry.kind != kJsonMember) return false;
    return entry.name == nullptr ? unnamed_is_any_
                                 : base::EqualIgnoringCase(entry.name, info_.name);
  }

  void ReportValue() {
    Report(kJsonValue, container() == kObject ? info_.name : nullptr, &info_.value, container());
  }

  void Report(JsonEvent event, const char* name, const JsonValueElm* value, int32_t index) {
    result_ = info_.callback(&info_, event, info_.depth, info_.entry[info_.depth], name, value,
                             index, info_.user);
  }

  int32_t& container() const { return info_.container[info_.depth]; }
  static int32_t KindOf(char bracket) { return bracket == '{' ? kObject : 0; }
  static bool Opens(char byte) { return byte == '{' || byte == '['; }
  bool Closes(char byte) const { return byte == (container() == kObject ? '}' : ']'); }

  JsonParseInfo& info_;
  const bool unnamed_is_any_;
};

int32_t Parse(JsonParseInfo* info, const char* text, int32_t length, bool unnamed_is_any) {
  Parser parser(*info, unnamed_is_any);
  return parser.Feed(info->pending, text, length, [&] { parser.Step(); });
}

constexpr JsonDefEntry kAnything[] = {
    {kJsonMember, nullptr, 1}, {kJsonElement, nullptr, 1}, kJsonDefEnd};

constexpr auto kAllLevels = [] {
  std::array<const JsonDefEntry*, kJsonMaxDepth + 1> levels;
  levels.fill(kAnything);
  return levels;
}();

}  // namespace
}  // namespace kro::yn

const JsonDef kJsonAdmitAll = {kro::yn::kAllLevels.data(), kro::yn::kAllLevels.size()};

int32_t kroYnJsonParseInit(JsonParseInfo* info, const JsonDef* def, JsonParseCallback callback,
                           void* user) {
  if (info == nullptr) return KRO_YN_UTIL_ERROR_INVALID_ARGUMENT;
  *info = {};
  info->def = def;
  info->callback = callback;
  info->user = user;
  info->first = true;
  return 0;
}

int32_t kroYnJsonParse(JsonParseInfo* info, const char* text, int32_t length) {
  return kro::yn::Parse(info, text, length, false);
}

int32_t kroYnJsonParse2(JsonParseInfo* info, const char* text, int32_t length) {
  return kro::yn::Parse(info, text, length, true);
}
