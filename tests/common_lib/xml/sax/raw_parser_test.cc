/*
 * Exercises the raw SAX parser, which takes bytes and a length and reports to a handler. The tests
 * cover how entities are resolved, saved contexts, misuse, and what a handler may do while it is
 * being called. Others let allocations fail, or let parsers outlive the library instance that was
 * running when they began. Parsing needs Initialize and then SetHandler, since initializing again
 * drops the handler.
 */
#include "common_lib/xml/sax/raw_parser.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "common_lib/xml/core/event_recorder.h"
#include "common_lib/xml/xml_fixture.h"

namespace kro::zHro::SAX {
namespace {

using base::ErrorCode;
using testing::ElementsAre;

int32_t ParseText(Parser& parser, std::string_view text, bool last = true) {
  return parser.Parse(reinterpret_cast<const uint8_t*>(text.data()),
                      static_cast<uint32_t>(text.size()), last);
}

class RawRecorder : public EventRecorder {
 public:
  int32_t startElement(void* ctx, const char* name, int32_t length,
                       AttributeList& attributes) override {
    // The length 2 limits the comparison to "id", so the rest of "identity" must be ignored.
    if (const Attr* attr = attributes.GetAttribute("identity", 2)) {
      id = {attr->GetValue(), static_cast<size_t>(attr->GetValueLength())};
    }
    return EventRecorder::startElement(ctx, name, length, attributes);
  }
  // Reached once the recorder is also set with SetHandler2, and receives where the text starts in
  // the input. It hides the inherited overloads, which the using declaration below brings back.
  int32_t characters(void*, const char*, int32_t, int32_t offset) override {
    offsets.push_back(offset);
    return 0;
  }
  using EventRecorder::characters;

  std::string id;
  std::vector<int32_t> offsets;
};

TEST(RawParserTest, ResolvesTextAndAttributesApart) {
  RawRecorder recorder;
  Parser parser;
  ASSERT_EQ(parser.Initialize(nullptr), 0);
  parser.SetHandler(&recorder);
  parser.SetResolveEntity(true);
  // Entities are resolved in text but not in attributes: x keeps "&lt;" while the text becomes
  // "<". The second document swaps the two settings. The code returned here asks for more input.
  EXPECT_EQ(ParseText(parser, "<a x='&lt;' id='7'>", false), ErrorCode(0x00851001));
  EXPECT_EQ(ParseText(parser, "&lt;</a>"), 0);
  parser.SetResolveEntity(false);
  parser.SetResolveAttributeEntity(true);
  EXPECT_EQ(ParseText(parser, "<a x='&lt;'>&lt;</a>"), 0);
  EXPECT_THAT(recorder.events, ElementsAre("document", "<a x=&lt; id=7", "text <", ">a", "end",  //
                                           "document", "<a x=<", "text &lt;", ">a", "end"));
  EXPECT_EQ(recorder.id, "7");

  parser.SetHandler2(&recorder);
  EXPECT_EQ(ParseText(parser, "<a>t<b/>u</a>"), 0);
  // In <a>t<b/>u</a> the t is at index 3, and the four characters of <b/> put the u at 8.
  EXPECT_THAT(recorder.offsets, ElementsAre(3, 8));
}

TEST(RawParserTest, RefusesWhatItCannotUse) {
  Parser parser;
  for (int32_t result :
       {ParseText(parser, "<a/>"), parser.Reset(), parser.Resume(0), parser.Terminate()}) {
    EXPECT_EQ(result, ErrorCode(0x80851001));
  }
  // This call returns a context number, so it signals failure with -1 instead of a code.
  EXPECT_EQ(parser.SaveContext(), -1);

  ASSERT_EQ(parser.Initialize(nullptr), 0);
  EXPECT_EQ(ParseText(parser, "<a/>"), ErrorCode(0x80851024));
  RawRecorder recorder;
  parser.SetHandler(&recorder);
  EXPECT_EQ(parser.Parse(nullptr, 1, true), ErrorCode(0x80851002));
  // Nothing has been saved yet, so there is no context 0 to return to.
  EXPECT_EQ(parser.Resume(0), ErrorCode(0x80851002));
  EXPECT_EQ(ParseText(parser, "<a>", false), ErrorCode(0x00851001));
  EXPECT_EQ(parser.SaveContext(), 0);
  // Returns to the point where <a> was open, so the end tag alone completes the document.
  EXPECT_EQ(parser.Resume(0), 0);
  EXPECT_EQ(ParseText(parser, "</a>"), 0);

  ASSERT_EQ(parser.Initialize(nullptr), 0);
  EXPECT_EQ(ParseText(parser, "<a/>"), ErrorCode(0x80851024)) << "still has its old handler";
  EXPECT_EQ(parser.Terminate(), 0);
}

TEST(RawParserTest, TellsItsHandlerWhyItStops) {
  RawRecorder recorder;
  Parser parser;
  ASSERT_EQ(parser.Initialize(nullptr), 0);
  parser.SetHandler(&recorder);
  recorder.calls_left = 1;
  // A refusal by the handler ends the parse, and the handler is then told the same code through
  // fatalError.
  EXPECT_EQ(ParseText(parser, "<a/>"), ErrorCode(0x80851101));
  EXPECT_THAT(recorder.errors, ElementsAre(ErrorCode(0x80851101)));
}

TEST(RawParserMemoryTest, SurvivesEveryFailingAllocation) {
  WithEveryFailingAllocation([](WatchedAllocator& allocator) {
    const Xml::InitParameter parameter = allocator.parameter();
    Xml::Initializer initializer;
    if (initializer.initialize(&parameter) != 0) return false;
    RawRecorder recorder;
    Parser parser;
    int32_t result = parser.Initialize(nullptr);
    if (result == 0) {
      parser.SetHandler(&recorder);
      result = ParseText(parser, "<a b='c'><d/></a>");
    }
    EXPECT_TRUE(result == 0 || result == ErrorCode(0x80851000)) << result;
    return result == 0;
  });
}

// One parser begins before an Initializer exists, and one while it exists. Both end after it, and
// every block must go back to the allocator that it came from.
TEST(RawParserMemoryTest, OutlivesTheLibraryInstanceOnItsOwnMemory) {
  WatchedAllocator allocator;
  RawRecorder recorder;
  // Declared after the allocator and the recorder, and outside the inner block, so that both
  // parsers outlive the library but not what they use.
  Parser early, late;
  const auto begin = [&](Parser& parser) {
    ASSERT_EQ(parser.Initialize(nullptr), 0);
    parser.SetHandler(&recorder);
    // Two elements stay open, so the parser still holds memory when the library instance ends.
    ASSERT_EQ(ParseText(parser, "<a><b>", false), kMoreInput);
  };
  begin(early);
  {
    const Xml::InitParameter parameter = allocator.parameter();
    Xml::Initializer initializer;
    ASSERT_EQ(initializer.initialize(&parameter), 0);
    begin(late);

    // Two threads make and end parsers at once while the library runs, which puts the choice of
    // allocator and its counters under load.
    const auto make_and_end = [] {
      for (int i = 0; i < 10000; ++i) {
        EventRecorder own_recorder;
        Parser parser;
        ASSERT_EQ(parser.Initialize(nullptr), 0);
        parser.SetHandler(&own_recorder);
        ASSERT_EQ(ParseText(parser, "<a b='c'/>"), 0);
      }
    };
    std::thread other(make_and_end);
    make_and_end();
    // The thread must be finished before the block ends, because the Initializer is destroyed
    // there.
    other.join();
  }
  // These blocks belong to late. The count reaches 0 once it ends, although early still exists, so
  // early holds none of them.
  EXPECT_GT(allocator.blocks, 0);
  EXPECT_EQ(ParseText(late, "</b></a>"), 0);
  EXPECT_EQ(ParseText(early, "</b></a>"), 0);
  late.Terminate();
  EXPECT_EQ(allocator.blocks, 0);
}

TEST(RawParserTest, RefusesItsHandlerWhatWouldTakeTheDocumentAway) {
  struct : EventRecorder {
    int32_t startDocument(void*) override { return Meddle(); }
    int32_t startElement(void*, const char*, int32_t, AttributeList&) override { return Meddle(); }
    int32_t endDocument(void*) override { return Meddle(); }
    int32_t fatalError(void*, int32_t) override { return Meddle(); }
    // Tries the calls that would replace or end the document being read. They are refused, and
    // removing the handler has no effect until the parse is over, or the later callbacks would not
    // be counted.
    int32_t Meddle() {
      ++calls;
      EXPECT_EQ(parser.SaveContext(), -1);
      for (const int32_t result : {parser.Resume(0), ParseText(parser, "<b/>"),
                                   parser.Initialize(nullptr), parser.Terminate()}) {
        EXPECT_EQ(result, kInvalidArgument);
      }
      parser.SetHandler(nullptr);
      return 0;
    }
    Parser parser;
    int calls = 0;
  } handler;
  ASSERT_EQ(handler.parser.Initialize(nullptr), 0);
  handler.parser.SetHandler(&handler);
  // With a context saved, Resume(0) has something to return to, so its refusal comes from the
  // running callback.
  ASSERT_EQ(handler.parser.SaveContext(), 0);
  handler.parser.SetHandler(&handler);
  EXPECT_EQ(ParseText(handler.parser, "<a>text</a>"), 0);
  EXPECT_EQ(ParseText(handler.parser, "<a></b>"), ErrorCode(0x8085100D));
  // The first document makes three calls: its start, its element and its end. The second makes
  // three as well, with fatalError in place of the end.
  EXPECT_EQ(handler.calls, 6);
  EXPECT_EQ(handler.parser.Terminate(), 0);
}

TEST(RawParserTest, AHandlerMayDropTheDocument) {
  struct : EventRecorder {
    int32_t startElement(void*, const char* name, int32_t, AttributeList&) override {
      // Reset is allowed inside a callback, unlike terminating or initializing.
      return *name == 'b' ? parser.Reset() : 0;
    }
    Parser parser;
  } handler;
  ASSERT_EQ(handler.parser.Initialize(nullptr), 0);
  handler.parser.SetHandler(&handler);
  // What follows <b> in this input is dropped with the old document, so the parser then waits for
  // a new one.
  EXPECT_EQ(ParseText(handler.parser, "<a><b>text</b>more", false), kMoreInput);
  EXPECT_EQ(ParseText(handler.parser, "<c/>"), 0) << "a new document";
}

}  // namespace
}  // namespace kro::zHro::SAX
