// Tests of the XML tokenizer and of escaping.
#include "support/code.h"
#include "yn/xml/xml_escape.h"
#include "yn/xml/xml_parse.h"
#include "yn/ynext/every_split.h"

namespace {

using std::string;

// Feeds XML to the tokenizer and checks the events that pass its filter, and then checks escaping
// and unescaping. Events gives the text to a new parser for each way of splitting it, and Note
// turns the callbacks into one line of text that is compared with the expected one. The filter has
// one list of element names per depth; the number beside a name decides whether the element's text
// is reported at its end.
constexpr XmlDefEntry kRoot[] = {{"r", 0}, kXmlDefEnd};
constexpr XmlDefEntry kInside[] = {{"e", 0}, {"t", 1}, kXmlDefEnd};
constexpr const XmlDefEntry* kLevels[] = {kRoot, kInside};
constexpr XmlDef kFilter = {kLevels, 2};

// Writes events as text. An element's end is written with its depth and entry.
int32_t Note(XmlParseInfo*, int32_t event, uint32_t depth, uint32_t entry, const char* name,
             const char* value, void* user) {
  string& events = *static_cast<string*>(user);
  if (event == kXmlStart) events += "<" + string(name);
  if (event == kXmlAttribute) events += " " + string(name) + "=(" + value + ")";
  if (event == kXmlEndWithText) events += " (" + string(value) + ")";
  if (event == kXmlEnd || event == kXmlEndWithText) {
    events += " " + std::to_string(depth) + "." + std::to_string(entry) + ">";
  }
  // Any reported text with "stop" in it makes the callback fail, and the parser must hand the -9
  // back to its caller.
  return events.find("stop") == string::npos ? 0 : -9;
}

string Events(std::string_view text) {
  return InEverySplit(text, [](const Chunks& chunks) {
    string events;
    XmlParseInfo info;
    kroYnXmlParseInit(&info, &kFilter, Note, &events);
    for (const auto& chunk : chunks) {
      if (kroYnXmlParse(&info, chunk.data(), chunk.size()) == -9) return events + " stopped";
    }
    return events;
  });
}

void ExpectInRoot(const string& text, const string& events) {
  EXPECT_EQ(Events("<r>" + text + "</r>"), "<r" + events + " 0.0>") << text;
}

TEST(XmlParse, ReportsOnlyWhatTheFilterNames) {
  // Names match in any letter case and are reported as written. The text of "e" is left out
  // because its entry has a 0.
  EXPECT_EQ(Events("<?xml version=\"1.0\"?>\n<!-- x --><R a='1'>\n <e>no</e ><T>yes</t></r><r/>"),
            "<R a=(1)<e 1.0><T (yes) 1.1> 0.0><r 0.0>");
  // An element that isn't in the filter adds no depth, so "t" inside "x" still counts as level 1.
  ExpectInRoot("<x a='1'><t>in</t></x>", "<t (in) 1.1>");
  // Level 2 has no list, so nothing there is reported, and the stray end tag of "x" is ignored.
  ExpectInRoot("<e><t>too deep</t></x></e>", "<e 1.0>");
  EXPECT_EQ(Events("</r><r a='stop' b='1'>"), "<r a=(stop) stopped");
}

TEST(XmlParse, ReadsAttributesInAllTheirForms) {
  const char* kCases[][2] = {
      {R"(<e a="1" b = '2'/>)", "<e a=(1) b=(2) 1.0>"},
      {R"(<e a="It's" b='"/>'></e>)", "<e a=(It's) b=(\"/>) 1.0>"},
      {R"(<e a="" b c=3 d/>)", "<e a=() b=() c=(3) d=() 1.0>"},
      {R"(<e a="&amp;" />)", "<e a=(&amp;) 1.0>"},
      {R"(<t a="no text"/>)", "<t a=(no text) () 1.1>"},
  };
  for (const auto& [text, events] : kCases) ExpectInRoot(text, events);
}

TEST(XmlParse, ResolvesEntitiesAndNeverLosesTheEndTag) {
  // Decoding happens once: "&amp;lt;" gives "&lt;" and not "<". Whatever isn't a known entity
  // stays as it is.
  const char* kCases[][2] = {{"&lt;&gt;&amp;&apos;&quot;&amp;lt;", "<>&'\"&lt;"},
                             {"R&D", "R&D"},
                             {"&", "&"},
                             {"&am&amp;&quot", "&am&&quot"},
                             {"&#65;€\xf0", "&#65;€\xf0"}};
  for (const auto& [text, decoded] : kCases) {
    ExpectInRoot("<t>" + string(text) + "</t>", "<t (" + string(decoded) + ") 1.1>");
  }
}

TEST(XmlParse, CutsWhatIsTooLongAndDropsTheRest) {
  // Values and names hold 255 bytes. After 254 letters the three bytes of "€" don't fit, so the
  // character is dropped whole, and so is the "y" behind it.
  const string most(255, 'x'), almost(254, 'x');
  ExpectInRoot("<t>" + most + "e a='1'/></t>", "<t (" + most + ") 1.1>");
  ExpectInRoot("<t>" + almost + "€y</t>", "<t (" + almost + ") 1.1>");
  ExpectInRoot("<t a='" + most + " c=3/>' b='2'>y</t>", "<t a=(" + most + ") b=(2) (y) 1.1>");
  ExpectInRoot("<e " + most + "yz='1'/><" + most + "e/>", "<e " + most + "=(1) 1.0>");
}

TEST(XmlParse, RubbishGivesTheSameEventsInEverySplit) {
  const char* kPieces[] = {"<r", "<t", "<t>", "</t>", "</r>", "<", ">",    "/",
                           " ",  "=",  "'",   "\"",   "&",    "a", "amp;", "\xe2"};
  // The fixed seed repeats the same texts in each run.
  std::mt19937 random(1);
  for (int round = 0; round < 150; ++round) {
    string text = "<r>";
    while (text.size() < 60) text += kPieces[random() % std::size(kPieces)];
    Events(text);
  }
}

string Converted(auto convert, const string& text) {
  uint32_t size;
  // The first call only measures; the size includes the terminating zero, so one byte less must
  // fail below and the exact size must do.
  if (Code(convert(nullptr, 0, text.data(), text.size(), &size)) == 0x80550608) return "refused";
  std::vector<char> out(size);
  EXPECT_EQ(Code(convert(out.data(), size - 1, text.data(), text.size(), nullptr)), 0x80550602);
  EXPECT_EQ(convert(out.data(), size, text.data(), text.size(), nullptr), 0);
  return out.data();
}

TEST(XmlEscape, GoesBothWays) {
  const string plain = "\t<é>&'\"", escaped = "\t&lt;é&gt;&amp;&apos;&quot;";
  EXPECT_EQ(Converted(kroYnUtilXmlEscape, plain), escaped);
  EXPECT_EQ(Converted(kroYnUtilXmlUnescape, escaped), plain);
  EXPECT_EQ(Converted(kroYnUtilXmlUnescape, "&x&lt;&am"), "&x<&am");
  EXPECT_EQ(Converted(kroYnUtilXmlEscape, "a\x01"), "refused");
  EXPECT_EQ(Converted(kroYnUtilXmlEscape, "a\xc3"), "refused");
}

TEST(XmlEscape, OneCharacterAsksForAsMuchAsAnEntityCouldNeed) {
  const struct {
    string text;
    // An unfinished entity claims one byte more than is there, but at least four, the length of
    // "&lt;": two bytes claim 4 and five claim 6. "&#123;" isn't resolved, so only its "&" is
    // used.
    uint32_t result, used;
  } kCases[] = {{"&x", 0x80550602, 4}, {"&xyz", 0x80550602, 5}, {"&quot", 0x80550602, 6},
                {"&lt;", 0, 4},        {"&quot;", 0, 6},        {"&#123;", 0, 1}};
  for (const auto& [text, result, claimed] : kCases) {
    uint32_t length, used;
    EXPECT_EQ(Code(kroYnUtilXmlGetOneChar(nullptr, 0, text.data(), text.size(), &length, &used)),
              result);
    EXPECT_EQ(used, claimed) << text;
  }
}

}  // namespace
