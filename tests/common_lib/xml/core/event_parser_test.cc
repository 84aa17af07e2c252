#include "common_lib/xml/core/event_parser.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "common_lib/xml/core/event_recorder.h"

namespace {

using base::ErrorCode;
using testing::ElementsAre;
using testing::IsEmpty;
using Events = std::vector<std::string>;

constexpr size_t kChunkSizes[] = {1, 2, 3, 5, 1000000};

enum Options { kDefault = 0, kResolve = 1, kKeepWhiteSpace = 2 };

void SetOptions(zHroXMLParser& parser, int options) {
  parser.SkipIgnorableWhiteSpace((options & kKeepWhiteSpace) == 0);
  parser.SetResolveEntity((options & kResolve) != 0);
  parser.SetResolveAttributeEntity((options & kResolve) != 0);
}

TEST(EventParserTest, ReportsADocumentHoweverItIsCut) {
  const struct {
    std::string text;
    int options;
    Events events;
  } kCases[] = {
      {"<?xml version='1.0'?><a x='1'>t&lt;&#x42;<!-- c --><b/></a>",
       kResolve,
       {"7 xml version='1.0'?>", "<a x=1", "text t<B", "11  c -->", "<b", ">b", ">a"}},
      {"<a b='x&amp;y&unk;&#x20AC;' c = '\"<>' d=\"\">&apos;&#65;&unk;&;&gt;</a >",
       kResolve,
       {"<a b=x&y&unk;\u20AC c=\"<> d=", "text 'A", "entity 5 unk", "text >", ">a"}},
      {"<a b='x&amp;&#1;'>t&lt;&#1;&</a>", kDefault, {"<a b=x&amp;&#1;", "text t&lt;&#1;&", ">a"}},

      // Comments, CDATA sections and the like end at the first complete occurrence of the
      // characters that end them.
      {"<!DOCTYPE a [<!ENTITY b '>'>]><a><![CDATA[x]]]><![CDATA[]]></a>",
       kDefault,
       {"5  a [<!ENTITY b '>'>]>", "<a", "9 x]]]>", "9 ]]>", ">a"}},
      {"<a/><!-->- ->--->\n<?>x?>", kDefault, {"<a", ">a", "11 >- ->--->", "7 >x?>"}},

      {"<a> <b/> </a>", kDefault, {"<a", "<b", ">b", ">a"}},
      {"<a> <b/> </a>", kKeepWhiteSpace, {"<a", "text  ", "<b", ">b", "text  ", ">a"}},
      {"<a>  x  <!--c--> y</a>", kDefault, {"<a", "text x  ", "11 c-->", "text y", ">a"}},
      {"<a>&lt; <b/></a>", kResolve, {"<a", "text < ", "<b", ">b", ">a"}},

      // This is a byte-order mark only at the beginning of the document. Later it is text.
      {"\xEF\xBB\xBF\n<a>\xEF\xBB\xBF</a>", kDefault, {"<a", "text \xEF\xBB\xBF", ">a"}},
      {"<><b\n></b></>", kDefault, {"<", "<b", ">b", ">"}},
      {"<a/><!AB", kDefault, {"<a", ">a"}},
  };
  for (const auto& [text, options, events] : kCases) {
    Events expected = events;
    expected.insert(expected.begin(), "document");
    expected.push_back("end");
    for (size_t size : kChunkSizes) {
      SCOPED_TRACE(text + " by " + std::to_string(size));
      EventRecorder recorder;
      zHroXMLParser parser;
      parser.SetProcessor(&recorder, false);
      SetOptions(parser, options);
      EXPECT_EQ(ParseInChunks(parser, text, size), 0);
      EXPECT_EQ(recorder.events, expected);
      EXPECT_THAT(recorder.errors, IsEmpty());
    }
  }
}

TEST(EventParserTest, NamesWhatIsWrong) {
  const struct {
    std::string text;
    uint32_t code;
    std::string last_event = {};
  } kCases[] = {
      {"", 0x80850027},
      {" \n", 0x80850027},
      {"\xEF\xBB\xBF", 0x80850027},
      {"<!--c-->", 0x80850027},
      {"<a>", 0x8085000A},
      {"<a><", 0x8085000A},
      {"<a", 0x8085000A},
      {"<a b='", 0x8085000A},
      {"<a b/>", 0x8085000A},
      {"<a></a", 0x8085000A},
      {"<a></b>", 0x8085000D},
      {"<a></ab>", 0x80850013},
      {"<a/ >", 0x80850013},
      {"<a x='1'y='2'/>", 0x80850013},
      {"<a b c='1'/>", 0x80850014},
      {"<a x=1/>", 0x80850019},
      {"<a x='1' y='' x='2'/>", 0x8085002A},
      {"<a><!--x</a>", 0x80850016},
      {"<a><![CDATA[x</a>", 0x80850017},
      {"<a><?x</a>", 0x80850025},
      {"<!DOCTYPE a [", 0x80850029},

      {"<a>&amp</a>", 0x80850015},
      {"<a b='&amp'/>", 0x80850015},
      {"<a b='&#xD800;'/>", 0x8085000B},
      {"<a>&#1;</a>", 0x8085000B, "<a"},
      {"<a>&#xZZ;</a>", 0x8085000B, "entity 7 #xZZ"},
      {"<a>&#4294967361;</a>", 0x8085000B, "entity 7 #4294967361"},

      // Parts that are correct but in the wrong place.
      {"x<a/>", 0x80850011},
      {"\xEF\xBB<a/>", 0x80850011},
      {"</a>", 0x80850011},
      {"<!ABCDEFG>", 0x80850011},
      {"<!DOCTYPE a><!DOCTYPE a><a/>", 0x80850011},
      {"<a><!DOCTYPE a></a>", 0x80850011},
      {"<a></a>x", 0x80850011},
      {"<a></a><b/>", 0x80850011},
      {"<a></a><!--c-->x", 0x80850011},
      {"<a/>x", 0x80850011},
      {"<a/>&lt;", 0x80850011},
      {"<a/><![CDATA[x]]>", 0x80850011},
      {"<a/></a>", 0x8085000D},
      {"<a/><b/>", 0x80850026},
      {"<a></a><?p?><b/>", 0x80850026},
  };
  for (const auto& [text, code, last_event] : kCases) {
    for (size_t size : kChunkSizes) {
      SCOPED_TRACE(text + " by " + std::to_string(size));
      EventRecorder recorder;
      zHroXMLParser parser;
      parser.SetProcessor(&recorder, false);
      SetOptions(parser, kResolve);
      EXPECT_EQ(ParseInChunks(parser, text, size), ErrorCode(code));
      EXPECT_THAT(recorder.errors, ElementsAre(ErrorCode(code)));
      if (!last_event.empty()) {
        EXPECT_EQ(recorder.events.back(), last_event);
      }

      EXPECT_EQ(parser.Parse("<a/>", true), 0) << "not ready for the next document";
    }
  }
}

TEST(EventParserTest, BoundsTheAttributesOfATag) {
  std::string attributes;
  for (int i = 0; i < 1024; ++i) attributes += " a" + std::to_string(i) + "=''";
  EventRecorder recorder;
  zHroXMLParser parser;
  parser.SetProcessor(&recorder, false);
  EXPECT_EQ(parser.Parse("<a" + attributes + "/>", true), 0);
  EXPECT_EQ(parser.Parse("<a" + attributes + " b=''/>", true), ErrorCode(0x8085020B));
}

TEST(EventParserTest, StopsAtTheCallThatAsksForIt) {
  constexpr std::string_view kText = "<!--c--><a>t&lt;&b;<b/><?p?></a>";
  zHroXMLParser parser;
  SetOptions(parser, kResolve);
  constexpr int kCalls = 11;
  for (int call = 0; call <= kCalls; ++call) {
    EventRecorder recorder;
    recorder.calls_left = call;
    parser.SetProcessor(&recorder, false);
    EXPECT_EQ(parser.Parse(kText, true), call < kCalls ? zhro::kStopped : 0) << call;
    if (call == kCalls) break;
    EXPECT_EQ(recorder.calls_left, -1) << "called again after call " << call;
    EXPECT_THAT(recorder.errors, ElementsAre(zhro::kStopped));
  }
}

TEST(EventParserTest, NeedsAReceiverAndASizeItCanReport) {
  zHroXMLParser parser;
  EXPECT_EQ(parser.Parse("<a/>", true), ErrorCode(0x80850024));
  EventRecorder recorder;
  parser.SetProcessor(&recorder, false);
  EXPECT_EQ(parser.Parse({"<a/>", size_t{1} << 31}, true), ErrorCode(0x80850002));
}

class OffsetRecorder : public EventRecorder {
 public:
  int32_t characters(void*, const char* text, int32_t length, int32_t offset) override {
    places.emplace_back(offset, std::string(text, length));
    return 0;
  }
  using EventRecorder::characters;

  std::vector<std::pair<int32_t, std::string>> places;
};

TEST(EventParserTest, TellsWhereTextLies) {
  // The byte-order mark isn't counted. The offset that is reported for "&#65;" is that of its end.
  constexpr std::string_view kText = "\xEF\xBB\xBF<a>ab&lt;c&#65;<b/>d</a>";
  for (size_t size : kChunkSizes) {
    OffsetRecorder recorder;
    zHroXMLParser parser;
    parser.SetProcessor(&recorder, true);
    SetOptions(parser, kResolve);
    EXPECT_EQ(ParseInChunks(parser, kText, size), 0);
    using Place = std::pair<int32_t, std::string>;
    if (recorder.places.front() == Place(3, "a")) {
      recorder.places.erase(recorder.places.begin());
      EXPECT_EQ(recorder.places.front(), Place(4, "b"));
      recorder.places.front() = Place(3, "ab");
    }
    EXPECT_THAT(recorder.places, ElementsAre(Place(3, "ab"), Place(5, "<"), Place(9, "c"),
                                             Place(15, "A"), Place(19, "d")));
  }
}

TEST(EventParserTest, PutsADocumentAsideAnywhere) {
  constexpr std::string_view kText = "<!DOCTYPE a><a b='1'><b>t&lt;u</b><!-- c --></a>";
  EventRecorder whole;
  zHroXMLParser parser;
  SetOptions(parser, kResolve);
  parser.SetProcessor(&whole, false);
  ASSERT_EQ(parser.Parse(kText, true), 0);

  for (size_t cut = 1; cut < kText.size(); ++cut) {
    EventRecorder recorder, other;
    parser.SetProcessor(&recorder, false);
    ASSERT_EQ(parser.Parse(kText.substr(0, cut), false), zhro::kMoreInput);
    const int32_t saved = parser.SaveContext();
    ASSERT_EQ(saved, 0);
    EXPECT_EQ(parser.Parse("<c/>", true), zhro::kNoProcessor);
    parser.SetProcessor(&other, false);
    EXPECT_EQ(parser.Parse("<c/>", true), 0);
    ASSERT_EQ(parser.Resume(saved), 0);
    EXPECT_EQ(parser.Parse(kText.substr(cut), true), 0);
    EXPECT_EQ(recorder.events, whole.events);
  }

  for (int32_t i = 0; i < 16; ++i) EXPECT_EQ(parser.SaveContext(), i);
  EXPECT_EQ(parser.SaveContext(), -1);
  EXPECT_EQ(parser.Resume(3), 0);
  for (int32_t index : {3, 16, -1, 256}) EXPECT_EQ(parser.Resume(index), -1) << index;
}

}  // namespace
