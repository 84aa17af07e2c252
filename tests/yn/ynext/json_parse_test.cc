// Tests of the streaming parser, its escapes, and the reader of server errors.
#include "yn/ynext/json/json_parse.h"

#include "support/code.h"
#include "yn/ynext/every_split.h"
#include "yn/ynext/json/json_escape.h"
#include "yn/ynext/json/server_error.h"

namespace {

using std::string;
using testing::EndsWith;

// Writes events as text: the kind or the value, then "@" and the depth, then "." and the entry
// unless it is 0, and in an array "#" and the index.
int32_t Note(JsonParseInfo*, int32_t event, uint32_t depth, uint32_t entry, const char* name,
             const JsonValueElm* value, int32_t index, void* user) {
  string& events = *static_cast<string*>(user);
  if (event == kJsonName) return 0;
  if (event == kJsonValue) {
    const char* types[] = {"null", "true", "false", "", "'"};
    events += (name ? name + string("=") : "") + types[value->type] + value->text;
  } else {
    events += " {}[]"[event];
  }
  events += "@" + std::to_string(depth) + (entry ? "." + std::to_string(entry) : "") +
            (index >= 0 ? "#" + std::to_string(index) : "") + " ";
  return events.find("stop") == string::npos ? 0 : -9;
}

string Events(const JsonDef& filter, std::string_view text, auto parse) {
  return InEverySplit(text, [&](const Chunks& chunks) {
    string events;
    JsonParseInfo info;
    kroYnJsonParseInit(&info, &filter, Note, &events);
    for (const auto& chunk : chunks) {
      const int32_t result = parse(&info, chunk.data(), chunk.size());
      if (result < 0) return events + (result == -9 ? "stopped" : "too deep");
    }
    return events;
  });
}

constexpr JsonDefEntry kRoot[] = {{kJsonMember, nullptr, 1}, kJsonDefEnd};
constexpr JsonDefEntry kFirst[] = {
    {kJsonMember, "a", 0}, {kJsonMember, "in", 1}, {kJsonMember, nullptr, 0}, kJsonDefEnd};
constexpr JsonDefEntry kSecond[] = {{kJsonMember, "b", 1}, kJsonDefEnd};
constexpr const JsonDefEntry* kLevels[] = {kRoot, kFirst, kSecond};
constexpr JsonDef kFilter = {kLevels, 3};

string Filtered(std::string_view text) { return Events(kFilter, text, kroYnJsonParse); }
string All(std::string_view text) { return Events(kJsonAdmitAll, text, kroYnJsonParse2); }

TEST(JsonParse, ReportsEverythingWithItsPlace) {
  EXPECT_EQ(All(R"( {"n" : -2.5E+3, "l":[true,{"e":{}},[null],false ], "s":"x"} [1])"),
            "{@0 n=-2.5E+3@1 [@1 true@2#0 {@2.1#1 {@3 }@3 }@2.1#1 [@2.1#2 null@3#0 ]@2.1#2 "
            "false@2.1#3 ]@1 s='x@1 }@0 [@0.1#0 1@1.1#0 ]@0.1#0 ");
}

TEST(JsonParse, TheFilterChooses) {
  const char* kCases[][2] = {
      {R"({"x":1,"A":2,"y":{"a":3},"in":{"a":4,"b":5}})", "{@0 A=2@1 {@1.1 b=5@2 }@1.1 }@0 "},
      {R"({"a":{"b":1},"a":2})", "{@0 {@1 }@1 a=2@1 }@0 "},
      {R"({"in":[7,8]})", "{@0 [@1.1 7@2.1#0 8@2.1#1 ]@1.1 }@0 "},
      {R"({"in":{"b":[1],"b":2}})", "{@0 {@1.1 [@2 b=2@2 }@1.1 }@0 "},
      {R"({"a":tru,"a":1]})", "{@0 a=1@1 }@0 "},
      {R"({"in":{"x":1,},"a":1})", "{@0 {@1.1 }@1.1 a=1@1 }@0 "},
      {R"({"a":"stop","a":1})", "{@0 a='stop@1 stopped"},
  };
  for (const auto& [text, events] : kCases) EXPECT_EQ(Filtered(text), events) << text;
  EXPECT_EQ(Events(kFilter, R"({"x":1})", kroYnJsonParse2), "{@0 x=1@1.2 }@0 ");
}

TEST(JsonParse, SkippedStringsHideWhatLooksLikeStructure) {
  for (const string skipped : {R"("p,q")", R"("}")", R"("[{")", R"("\",\"a\":2")", R"("\\")",
                               R"({"k}":"}"})", R"(["]","\"]"])"}) {
    EXPECT_EQ(Filtered(R"({"x":)" + skipped + R"(,"a":1})"), "{@0 a=1@1 }@0 ") << skipped;
  }
}

TEST(JsonParse, DecodesEscapesAndNeverLosesTheClosingQuote) {
  const char* kCases[][2] = {
      {R"(\"\/\\\b\f\n\r\t)", "\"/\\\b\f\n\r\t"},
      {R"(\u0041\u00e9\u20AC\ud83d\ude00😀)", "Aé€😀😀"},
      {R"(\udc00)", "\xed\xb0\x80"},
      {R"(\q)", "\\q"},
      {"\xf0", "\xf0"},
      {R"(\uZZZZx)", "x"},
      {R"(\ud83d\u0041x)", "x"},
      {R"(x\u12)", "x"},
      {R"(x\ud83d)", "x"},
      {R"(\ud83d\")", "\""},
  };
  for (const auto& [text, decoded] : kCases) {
    EXPECT_EQ(Filtered(R"({"a":")" + string(text) + R"(","a":1})"),
              "{@0 a='" + string(decoded) + "@1 a=1@1 }@0 ");
  }
}

TEST(JsonParse, CutsWhatIsTooLongBetweenCharactersAndDropsTheRest) {
  const string name(126, 'n'), text(1532, 's'), digits(1535, '7');
  EXPECT_EQ(All("{\"" + name + ":\\\",\":1}"), "{@0 " + name + "=1@1 }@0 ");
  EXPECT_EQ(Filtered("{\"a\":\"" + text + "€,}\",\"a\":1}"), "{@0 a='" + text + "@1 a=1@1 }@0 ");
  EXPECT_EQ(Filtered("{\"a\":\"" + text + "\\u20acx\"}"), "{@0 a='" + text + "@1 }@0 ");
  EXPECT_EQ(Filtered("{\"a\":\"" + text + "é\"}"), "{@0 a='" + text + "é@1 }@0 ");
  EXPECT_EQ(Filtered("{\"a\":" + digits + "89}"), "{@0 a=" + digits + "@1 }@0 ");
}

TEST(JsonParse, TheSeventeenthBracketFailsAlsoWhereItIsSkipped) {
  const auto nested = [](int depth) {
    return "{\"x\":" + string(depth - 1, '[') + string(depth - 1, ']') + "}";
  };
  for (const auto events : {All, Filtered}) {
    EXPECT_THAT(events(nested(16)), EndsWith("}@0 "));
    EXPECT_THAT(events(nested(17)), EndsWith("too deep"));
  }
}

TEST(JsonParse, RubbishGivesTheSameEventsInEverySplit) {
  const char* kPieces[] = {"{", "}",  "[",   "]",       "\"",   "\"",  ":",    ",",      "\"a\":",
                           "1", "\\", "\\u", "\\ud83d", "de00", "tru", "\xe2", "\"in\":"};
  std::mt19937 random(1);
  for (int round = 0; round < 150; ++round) {
    string text = "{";
    while (text.size() < 60) text += kPieces[random() % std::size(kPieces)];
    round % 2 ? All(text) : Filtered(text);
  }
}

TEST(JsonEscape, OneCharacterTellsWhatItClaims) {
  const struct {
    string text;
    uint32_t result, used;
  } kCases[] = {{"\\", 0x80550602, 2},
                {"\\u12", 0x80550602, 6},
                {"\\uZZZZ", 0x80550602, 6},
                {"\\ud83d", 0x80550602, 12},
                {"\xe2\x82", 0x80550602, 3},
                {"\xe2xx", 0, 1},
                {"\\nx", 0, 2},
                {"\\ud83d\\ude00", 0, 12}};
  for (const auto& [text, result, claimed] : kCases) {
    char out[4];
    uint32_t length, used;
    EXPECT_EQ(Code(kroYnUtilJsonGetOneChar(out, 4, text.data(), text.size(), &length, &used)),
              result);
    EXPECT_EQ(used, claimed) << text;
  }
}

TEST(JsonEscape, AWholeStringKeepsItsDamagedEscapes) {
  const struct {
    string text, decoded;
    uint32_t result;
  } kCases[] = {{R"(a\n\ud83d\ude00é\)", "a\n😀é\\", 0},
                {R"(\ud83dxxde00\u12)", R"(\ud83dxxde00\u12)", 0},
                {R"(\uZZZZ\u0041)", R"(\uZZZZA)", 0},
                {R"(\u0041\uZZZZ)", R"(A\uZZZZ)", 0x80550602}};
  for (const auto& [text, decoded, result] : kCases) {
    std::vector<char> out(decoded.size() + 1);
    uint32_t length;
    const auto unescape = [&, in = text](uint32_t size) {
      return Code(kroYnUtilJsonUnescape(out.data(), size, in.data(), in.size(), &length));
    };
    EXPECT_EQ(unescape(decoded.size()), 0x80550602);
    EXPECT_EQ(unescape(out.size()), result);
    EXPECT_EQ(out.data(), decoded);
    EXPECT_EQ(length, out.size());
  }
}

TEST(ServerError, IsTheBodysCodeOrElseTheStatus) {
  const struct {
    int32_t status;
    string body;
    uint32_t code;
  } kCases[] = {
      {400, R"({"error":{"message":"Invalid, token","code":2105}})", 0x82000000 | 2105},
      {400, R"({"id":"}","x":{"code":1},"Error":{"Code":12582911}})", 0x82bfffff},
      {400, R"({"error":{"code":12582912}})", 0x82ffffff},
      {400, R"({"error":{"code":16777216}})", 0x82f00000 | 400},
      {400, R"({"error":{"code":"2105"}})", 0x82f00000 | 400},
      {400, R"({"error":[5],"code":6})", 0x82f00000 | 400},
      {404, "", 0x82f00000 | 404},
      {700, "<html>", 0x82ffffff},
  };
  for (const auto& [status, body, code] : kCases) {
    EXPECT_EQ(Code(kroYnServerErrorJsonGetErrorCode(status, body.data(), body.size())), code)
        << body;
  }
}

}  // namespace
