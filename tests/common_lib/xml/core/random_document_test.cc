// Compares the parser with expat, on random documents.
#include <expat.h>
#include <gtest/gtest.h>

#include <cstdint>
#include <iterator>
#include <random>
#include <string>
#include <string_view>
#include <vector>

#include "common_lib/xml/core/event_recorder.h"

namespace {

// Makes random XML from a seed. Each choice goes through Pick, so the same seed and the same order
// of calls give the same document again.
class Writer {
 public:
  explicit Writer(uint32_t seed) : random_(seed) {}

  // Returns a correct document. It has no white space that our parser drops and expat reports.
  std::string Document() {
    std::string text = Pick(2) ? "" : "<?p document?>\n";
    AddElement(text, 5);
    return Pick(2) ? text : text + " \n<!-- end -->";
  }

  // Changes, removes or repeats a few bytes.
  std::string Damaged(std::string text) {
    constexpr std::string_view kBytes = "<>&;/='\"!?-[] xa#\n";
    // Makes one to three changes. Erasing can leave nothing, and Pick must not be called with 0,
    // so the loop stops at an empty text.
    for (uint32_t changes = 1 + Pick(3); changes > 0 && !text.empty(); --changes) {
      const size_t at = Pick(static_cast<uint32_t>(text.size()));
      switch (Pick(3)) {
        case 0:
          text[at] = kBytes[Pick(kBytes.size())];
          break;
        case 1:
          // erase stops at the end of the text, so `at` plus the length may lie beyond it.
          text.erase(at, 1 + Pick(5));
          break;
        default:
          // substr makes a copy first, so the text can be inserted into itself.
          text.insert(at, text.substr(Pick(static_cast<uint32_t>(text.size())), 1 + Pick(9)));
      }
    }
    return text;
  }

  // Returns a number from 0 to count - 1. `count` must not be 0, because it is the divisor.
  uint32_t Pick(uint32_t count) { return random_() % count; }

 private:
  std::string Name() {
    constexpr std::string_view kNames[] = {"a",
                                           "bc",
                                           "x:y",
                                           "_n-1.0",
                                           "\u00E9t\u00E9",
                                           "a_name_longer_than_its_first_buffer_of_some_bytes"};
    return std::string(kNames[Pick(std::size(kNames))]);
  }

  void AddText(std::string& text, std::string_view quote) {
    // A ">" appears only as a reference, so no sequence of parts can form "]]>", which isn't
    // allowed in text. "<" and "&" are written as references too.
    constexpr std::string_view kParts[] = {
        "t",        " ",      "&lt;", "&amp;",  "&#65;", "&gt;", "&quot;", "&apos;",
        "&#x20AC;", "\u20AC", "]",    "]]&gt;", "=",     "/",    "--",     "some text"};
    for (uint32_t parts = Pick(5); parts > 0; --parts) {
      const std::string_view part = kParts[Pick(std::size(kParts))];
      if (part != quote) text += part;
    }
  }

  void AddElement(std::string& text, uint32_t depth) {
    const std::string name = Name();
    text += "<" + name;
    for (uint32_t attributes = Pick(4); attributes > 0; --attributes) {
      const std::string quote = Pick(2) ? "'" : "\"";
      // The loop counter makes the names differ, as in n3, n2, n1. A repeated attribute name would
      // make the document malformed.
      text += " n" + std::to_string(attributes) + (Pick(4) ? "=" : " = ") + quote;
      AddText(text, quote);
      text += quote;
    }
    if (Pick(5) == 0) {
      text += Pick(2) ? "/>" : " />";
      return;
    }
    text += ">";
    // Up to six children, each made at the same `depth`; AddContent lowers it for a nested
    // element.
    for (uint32_t children = Pick(7); children > 0; --children) AddContent(text, depth);
    text += "</" + name + (Pick(5) ? ">" : "\n>");
  }

  void AddContent(std::string& text, uint32_t depth) {
    // Of eight equal chances, three go to markup, two to an element and three to text.
    switch (Pick(8)) {
      case 0:
        // The single hyphen and the ">" inside must not end the comment. The period puts a
        // character that isn't white space right behind the markup; the next two cases do the
        // same.
        text += "<!-- c - >-->.";
        break;
      case 1:
        text += "<?p x?y>z?>.";
        break;
      case 2:
        // Holds "]>" and "]]" that don't end the section, and then "]]]>", whose first bracket
        // still belongs to the content.
        text += "<![CDATA[ <]>]] ]]]>.";
        break;
      case 3:
      case 4:
        // At depth 0 nothing is added. Starting from 5, elements therefore nest at most six deep.
        if (depth > 0) AddElement(text, depth - 1);
        break;
      default:
        AddText(text, "");
    }
  }

  std::mt19937 random_;
};

// Reads a document with expat, and writes down its events as EventRecorder does.
class Judge {
 public:
  // Takes the whole text in one call. The recorder isn't cleared, so each document needs a new
  // Judge. If expat refuses the text, the events up to the error stay and there is no "end".
  bool Accepts(std::string_view text) {
    XML_Parser parser = XML_ParserCreate("UTF-8");
    XML_SetUserData(parser, this);
    XML_SetElementHandler(parser, StartElement, EndElement);
    XML_SetCharacterDataHandler(parser, Characters);
    XML_SetCdataSectionHandler(parser, StartCData, EndCData);
    XML_SetCommentHandler(parser, Comment);
    XML_SetProcessingInstructionHandler(parser, Instruction);
    recorder_.startDocument(nullptr);
    const int size = static_cast<int>(text.size());
    const bool accepted = XML_Parse(parser, text.data(), size, XML_TRUE) == XML_STATUS_OK;
    if (accepted) recorder_.endDocument(nullptr);
    XML_ParserFree(parser);
    return accepted;
  }

  const std::vector<std::string>& events() const { return recorder_.events; }

 private:
  static Judge& Of(void* ctx) { return *static_cast<Judge*>(ctx); }

  static void StartElement(void* ctx, const char* name, const char** attributes) {
    zHroAttrList list;
    // expat passes names and values in turn, with a null pointer after the last pair.
    for (; *attributes; attributes += 2) list.AddAttribute(attributes[0], attributes[1]);
    Of(ctx).recorder_.startElement(nullptr, name, Length(name), list);
  }
  static void EndElement(void* ctx, const char* name) {
    Of(ctx).recorder_.endElement(nullptr, name, Length(name));
  }
  static void Characters(void* ctx, const char* text, int length) {
    if (Of(ctx).in_cdata_) {
      // expat may report one section in several pieces. The recorder collects them and writes the
      // line when EndCData sends the closing piece.
      Of(ctx).recorder_.skippedText(nullptr, kCDataPiece, text, length);
    } else {
      Of(ctx).recorder_.characters(nullptr, text, length);
    }
  }
  static void StartCData(void* ctx) { Of(ctx).in_cdata_ = true; }
  static void EndCData(void* ctx) {
    Of(ctx).in_cdata_ = false;
    Of(ctx).recorder_.skippedText(nullptr, kCData, "]]>", 3);
  }
  static void Comment(void* ctx, const char* text) {
    const std::string written = std::string(text) + "-->";
    Of(ctx).recorder_.skippedText(nullptr, kComment, written.data(), Length(written));
  }
  static void Instruction(void* ctx, const char* target, const char* data) {
    // expat reports target and data without the space between them. Writer puts exactly one space
    // there, so the joined text equals the source.
    const std::string written = std::string(target) + " " + data + "?>";
    Of(ctx).recorder_.skippedText(nullptr, kInstruction, written.data(), Length(written));
  }
  static int32_t Length(std::string_view text) { return static_cast<int32_t>(text.size()); }

  EventRecorder recorder_;
  bool in_cdata_ = false;
};

// Runs the parser once and keeps its result and events, so that runs with different chunks can be
// compared. `chunk_size` may be 0 only for an empty text; otherwise ParseInChunks would make no
// progress.
struct Outcome {
  explicit Outcome(std::string_view text, size_t chunk_size) {
    EventRecorder recorder;
    zHroXMLParser parser;
    parser.SetProcessor(&recorder, false);
    // White space is kept and references are resolved, because expat reports text that way.
    parser.SkipIgnorableWhiteSpace(false);
    parser.SetResolveEntity(true);
    parser.SetResolveAttributeEntity(true);
    result = ParseInChunks(parser, text, chunk_size);
    events = recorder.events;
  }
  bool operator==(const Outcome&) const = default;

  zHResult result;
  std::vector<std::string> events;
};

TEST(RandomDocumentTest, ReadsWhatExpatReads) {
  for (uint32_t seed = 0; seed < 2000; ++seed) {
    Writer writer(seed);
    const std::string text = writer.Document();
    SCOPED_TRACE(text);
    Judge judge;
    // This tests Writer: if expat refuses the document, the comparison below would mean nothing.
    ASSERT_TRUE(judge.Accepts(text));
    const Outcome outcome(text, 1 + writer.Pick(20));
    ASSERT_EQ(outcome.result, 0);
    ASSERT_EQ(outcome.events, judge.events());
  }
}

// Our parser must accept every document that expat accepts; it may accept more. The result must not
// depend on where the chunks end.
TEST(RandomDocumentTest, ReadsDamagedDocumentsAlikeHoweverTheyAreCut) {
  int accepted = 0;
  for (uint32_t seed = 0; seed < 5000; ++seed) {
    Writer writer(seed);
    const std::string text = writer.Damaged(writer.Document());
    SCOPED_TRACE(text);
    const Outcome whole(text, text.size());
    if (Judge().Accepts(text)) {
      ASSERT_EQ(whole.result, 0);
      ++accepted;
    }
    // Chunks of one byte put a cut at each possible place. Result and events must be the same,
    // also for a document that fails.
    ASSERT_EQ(Outcome(text, 1), whole);
    ASSERT_EQ(Outcome(text, 1 + writer.Pick(20)), whole);
  }
  // Makes sure that enough damaged documents were still well-formed; otherwise the comparison with
  // expat would hardly have run.
  EXPECT_GT(accepted, 100);
}

}  // namespace
