/*
 * Drives the SAX parser with short documents and compares the callbacks and error codes that it
 * delivers. Recorder turns the events into lines of text, and the fixture connects it to a parser
 * on a started library. Further tests try misuse, calls made from inside a callback, and failing
 * allocations. One test runs the raw parser beside this one, to show that both refuse the same
 * documents under different codes.
 */
#include "common_lib/xml/sax/parser.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

#include "common_lib/xml/core/event_recorder.h"
#include "common_lib/xml/result.h"
#include "common_lib/xml/sax/raw_parser.h"
#include "common_lib/xml/xml_fixture.h"

namespace kro::Xml::Sax {
namespace {

using base::ErrorCode;
using testing::ElementsAre;

std::string Text(const String* text) { return std::string(text->view()); }

class Recorder : public DocumentHandler {
 public:
  int32_t startDocument(void*) override { return Add("document"); }
  int32_t startElement(void* userData, const String* name,
                       const AttributeList* attributes) override {
    // The fixture passes the recorder as its own user data, so this shows that the pointer arrives
    // unchanged.
    EXPECT_EQ(userData, this);
    std::string line = "<" + Text(name);
    for (uint32_t i = 0; i < attributes->getLength(); ++i) {
      const Attr attr = attributes->getAttribute(i);
      // Text takes an address, so the returned strings need names before they can be passed.
      const String attr_name = attr.getName(), value = attr.getValue();
      line += " " + Text(&attr_name) + "=" + Text(&value);
    }
    return Add(line);
  }
  int32_t characters(void*, const String* text) override { return Add("text " + Text(text)); }
  int32_t endElement(void*, const String* name) override { return Add(">" + Text(name)); }
  int32_t endDocument(void*) override { return Add("end"); }
  int32_t skippedText(void*, int32_t kind, const String* text) override {
    return Add(std::to_string(kind) + " " + Text(text));
  }
  int32_t entityData(void*, int32_t kind, const String* text) override {
    return Add("entity " + std::to_string(kind) + " " + Text(text));
  }
  int32_t fatalError(void*, int32_t code) override {
    errors.push_back(code);
    return 0;
  }

  std::vector<std::string> events;
  std::vector<int32_t> errors;
  // What each recorded event returns to the parser. Any value but 0 makes it stop. fatalError
  // returns 0 regardless.
  int32_t answer = 0;

 private:
  int32_t Add(const std::string& line) {
    events.push_back(line);
    return answer;
  }
};

class SaxParserTest : public XmlTest {
 protected:
  SaxParserTest() {
    EXPECT_EQ(parser_.initialize(&initializer_), 0);
    parser_.setDocumentHandler(&recorder_);
    parser_.setUserData(&recorder_);
  }
  // Runs before the base destructor, which ends the library and expects no blocks in use. The
  // result is not checked, because a test may have terminated the parser already.
  ~SaxParserTest() override { parser_.terminate(); }

  int32_t Parse(std::string_view text, bool last = true) {
    const String view(text);
    return parser_.parse(&view, last);
  }

  Recorder recorder_;
  Parser parser_;
};

TEST_F(SaxParserTest, HandsOnEveryEvent) {
  parser_.setResolveEntity(true);
  // The cut falls inside the comment. Its content and its end still arrive as two events, of kinds
  // 10 and 11, and the blank before &foo; gives no event.
  EXPECT_EQ(Parse("<?p?><a x='&lt;1' y=''><!--c", false), kMoreInput);
  EXPECT_EQ(Parse("--> &foo;<b/>t</a>"), 0);
  EXPECT_THAT(recorder_.events, ElementsAre("document", "7 p?>", "<a x=<1 y=", "10 c", "11 -->",
                                            "entity 5 foo", "<b", ">b", "text t", ">a", "end"));
  EXPECT_THAT(recorder_.errors, ElementsAre());
}

TEST_F(SaxParserTest, RefusesWhatItCannotUse) {
  // A second initialize is refused, but the parser stays usable, as the calls below show.
  EXPECT_EQ(parser_.initialize(&initializer_), ErrorCode(0x00850003));
  // Empty input is refused even as the last piece, and without a startDocument event.
  EXPECT_EQ(Parse(""), ErrorCode(0x80850003));
  EXPECT_EQ(parser_.parse(nullptr, true), ErrorCode(0x80850003));
  EXPECT_THAT(recorder_.events, ElementsAre());

  EXPECT_EQ(Parse("<a>", false), kMoreInput);
  // Drops the open <a>. Without this, <b/> would be read as its child and the document would be
  // incomplete.
  EXPECT_EQ(parser_.reset(), 0);
  EXPECT_EQ(Parse("<b/>"), 0);

  parser_.setDocumentHandler(nullptr);
  EXPECT_EQ(Parse("<a/>"), ErrorCode(0x80850016));
  EXPECT_EQ(parser_.terminate(), 0);
  // This library object is not started, so the parser must refuse it just as it refuses null.
  const Initializer no_library;
  for (int32_t result : {parser_.terminate(), parser_.reset(), Parse("<a/>"),
                         parser_.initialize(nullptr), parser_.initialize(&no_library)}) {
    EXPECT_EQ(result, ErrorCode(0x80850002));
  }
}

TEST_F(SaxParserTest, TellsItsHandlerWhyItStops) {
  // The parser is not reset between the two calls: after a failure the next parse begins a new
  // document.
  EXPECT_EQ(Parse("<a></b>"), ErrorCode(0x8085000A));
  // The handler now stops the parser at its first event. The code for that has its top bit clear,
  // yet it is reported through fatalError like the other.
  recorder_.answer = 1;
  EXPECT_EQ(Parse("<a/>"), ErrorCode(0x00850002));
  EXPECT_THAT(recorder_.errors, ElementsAre(ErrorCode(0x8085000A), ErrorCode(0x00850002)));
}

TEST_F(SaxParserTest, RefusesItsHandlerWhatWouldTakeTheDocumentAway) {
  struct : Recorder {
    int32_t startElement(void*, const String* name, const AttributeList*) override {
      EXPECT_EQ(parser->parse(name, true), kInvalidArgument);
      EXPECT_EQ(parser->terminate(), kInvalidArgument);
      // Has no effect during a callback: the text and the end events below still reach this
      // handler.
      parser->setDocumentHandler(nullptr);
      return 0;
    }
    Parser* parser;
  } handler;
  handler.parser = &parser_;
  parser_.setDocumentHandler(&handler);
  EXPECT_EQ(Parse("<a>text</a>"), 0);
  EXPECT_THAT(handler.events, ElementsAre("document", "text text", ">a", "end"));
}

// Both SAX parsers must refuse a document for the same reason. Each has its own codes.
TEST_F(SaxParserTest, TranslatesTheCodesOfTheCore) {
  // The low digits of the two sets must not be compared. 0x8085000A means a wrong end tag here,
  // while 0x8085100A is the raw parser's code for an element left open.
  const struct {
    std::string text;
    uint32_t code;
    uint32_t raw_code;
  } kCases[] = {
      {"<a></b>", 0x8085000A, 0x8085100D},
      {"<a>", 0x80850008, 0x8085100A},
      {"  ", 0x80850019, 0x80851027},
      {"<a/><b/>", 0x80850018, 0x80851026},
      {"<a></a>x", 0x8085000B, 0x80851011},
      {"<a x=\"1\" x=\"2\"/>", 0x8085001A, 0x8085102A},
      {"<a x=\"1\"y=\"2\"/>", 0x8085000E, 0x80851013},
      {"<a x=1/>", 0x80850011, 0x80851019},
      {"<a b c=\"1\"/>", 0x8085000F, 0x80851014},
      {"<a>&#1;</a>", 0x80850009, 0x8085100B},
      {"<a>&amp</a>", 0x80850010, 0x80851015},
      {"<a><!--x</a>", 0x80850012, 0x80851016},
      {"<a><![CDATA[x</a>", 0x80850013, 0x80851017},
      {"<a><?x</a>", 0x80850017, 0x80851025},
      {"<!DOCTYPE a [", 0x80850014, 0x80851029},
  };
  EventRecorder raw_recorder;
  zHro::SAX::Parser raw_parser;
  ASSERT_EQ(raw_parser.Initialize(nullptr), 0);
  raw_parser.SetHandler(&raw_recorder);
  raw_parser.SetResolveEntity(true);
  parser_.setResolveEntity(true);
  // Both parsers are reused for all rows, so each row also tests recovery from the one before.
  // Checking the last error is enough, because no two rows share a code.
  for (const auto& [text, code, raw_code] : kCases) {
    EXPECT_EQ(Parse(text), ErrorCode(code)) << text;
    EXPECT_EQ(recorder_.errors.back(), ErrorCode(code));
    const auto* bytes = reinterpret_cast<const uint8_t*>(text.data());
    EXPECT_EQ(raw_parser.Parse(bytes, static_cast<uint32_t>(text.size()), true),
              ErrorCode(raw_code));
    EXPECT_EQ(raw_recorder.errors.back(), ErrorCode(raw_code));
  }
}

TEST(SaxParserMemoryTest, SurvivesEveryFailingAllocation) {
  WithEveryFailingAllocation([](WatchedAllocator& allocator) {
    const InitParameter parameter = allocator.parameter();
    Initializer initializer;
    if (int32_t result = initializer.initialize(&parameter); result != 0) {
      // Starting the library can run out of memory with either of two codes. Once it runs, the
      // parser reports just the first of them.
      EXPECT_TRUE(result == ErrorCode(0x80850001) || result == ErrorCode(0x80851000)) << result;
      return false;
    }
    Recorder recorder;
    Parser parser;
    int32_t result = parser.initialize(&initializer);
    if (result == 0) {
      parser.setDocumentHandler(&recorder);
      parser.setUserData(&recorder);
      parser.setResolveEntity(true);
      // The long text serves as element name and as part of a value, so that the parser needs more
      // memory than for a short document and can fail while it holds some.
      const std::string long_text(1000, 'x');
      const std::string text =
          "<" + long_text + " a='1' b='&lt;" + long_text + "'><b>&amp;</b></" + long_text + ">";
      const String view(text);
      result = parser.parse(&view, true);
    }
    EXPECT_TRUE(result == 0 || result == ErrorCode(0x80850001)) << result;
    return result == 0;
  });
}

}  // namespace
}  // namespace kro::Xml::Sax
