// Parsing the MIME type database in chunks as they come from a file or a connection, compared with
// expat.
#include <expat.h>

#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

#include "common_lib/xml/sax/raw_parser.h"
#include "peer_ratio.h"
#include "support/files.h"

namespace {

constexpr size_t kChunk = 512;

// Read once and then kept, as both parsers ask for it again for each chunk.
const std::string& Text() {
  static const std::string text = [] {
    return ReadFile("/usr/share/mime/packages/freedesktop.org.xml");
  }();
  return text;
}

// Counts start tags and does nothing else, so nearly all of the time is the parser's own.
class Counter : public kro::zHro::SAX::DocumentHandler {
 public:
  int32_t startDocument(void*) override { return 0; }
  int32_t startElement(void*, const char*, int32_t, kro::zHro::AttributeList&) override {
    ++elements;
    return 0;
  }
  int32_t characters(void*, const char*, int32_t) override { return 0; }
  int32_t endElement(void*, const char*, int32_t) override { return 0; }
  int32_t endDocument(void*) override { return 0; }
  int32_t skippedText(void*, int32_t, const char*, int32_t) override { return 0; }
  int32_t entityData(void*, int32_t, const char*, int32_t) override { return 0; }
  // The error isn't recorded here; Parse judges by the result of the last chunk.
  int32_t fatalError(void*, int32_t) override { return 0; }

  int64_t elements = 0;
};

void Parse(benchmark::State& state) {
  Counter counter;
  for (auto _ : state) {
    // Reset for each document, so the reported counter is that of one parse and not a sum.
    counter.elements = 0;
    kro::zHro::SAX::Parser parser;
    parser.Initialize(nullptr);
    parser.SetHandler(&counter);
    // Expat reports white space and replaces entities as well, so these settings ask for
    // comparable work.
    parser.SkipIgnorableWhiteSpace(false);
    parser.SetResolveEntity(true);
    parser.SetResolveAttributeEntity(true);
    // Remains -1 if the text is empty and no chunk is parsed, which is then reported as an error.
    int32_t result = -1;
    for (size_t at = 0; at < Text().size(); at += kChunk) {
      const std::string_view chunk = std::string_view(Text()).substr(at, kChunk);
      // The last argument is true for the final chunk alone. With 1,300 bytes the chunks start at
      // 0, 512 and 1024, and only 1024 + 512 reaches the size; with exactly 1,024 bytes it is the
      // second chunk.
      result = parser.Parse(reinterpret_cast<const uint8_t*>(chunk.data()),
                            static_cast<uint32_t>(chunk.size()), at + kChunk >= Text().size());
    }
    if (result != 0) state.SkipWithError("does not parse");
  }
  state.counters["elements"] = static_cast<double>(counter.elements);
}
BENCHMARK(Parse)->Name("ours/events of a document");

void PeerParse(benchmark::State& state) {
  int64_t elements = 0;
  for (auto _ : state) {
    elements = 0;
    XML_Parser parser = XML_ParserCreate(nullptr);
    // The element handler gets this pointer as its first argument. The lambda captures nothing,
    // since expat takes plain function pointers.
    XML_SetUserData(parser, &elements);
    XML_SetElementHandler(
        parser, [](void* ctx, const char*, const char**) { ++*static_cast<int64_t*>(ctx); },
        [](void*, const char*) {});
    XML_SetCharacterDataHandler(parser, [](void*, const char*, int) {});
    // Starts as an error for the same reason as the result in Parse.
    XML_Status status = XML_STATUS_ERROR;
    for (size_t at = 0; at < Text().size(); at += kChunk) {
      const std::string_view chunk = std::string_view(Text()).substr(at, kChunk);
      status = XML_Parse(parser, chunk.data(), static_cast<int>(chunk.size()),
                         at + kChunk >= Text().size());
    }
    XML_ParserFree(parser);
    if (status != XML_STATUS_OK) state.SkipWithError("does not parse");
  }
  // Should equal the counter of the other benchmark, which shows that both saw the same elements.
  state.counters["elements"] = static_cast<double>(elements);
}
BENCHMARK(PeerParse)->Name("expat/events of a document");

}  // namespace

int main(int argc, char** argv) { return RunAgainstPeers(argc, argv); }
