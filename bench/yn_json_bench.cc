// Parsing and writing push packets of 16 KB on the online library's heap, compared with RapidJSON.
#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <memory>
#include <string>

#include "peer_ratio.h"
#include "yn/ynext/json/json_doc_builder.h"
#include "yn/ynext/json/json_doc_parser.h"
#include "yn/ynext/memory/heap.h"

namespace {

using kro::yn::JsonValue;

// Returns a packet whose items each contain a text of this length.
std::string Packet(size_t text_length) {
  std::string packet = R"({"version":"2.1","method":3001,"tranId":4711,"body":{"items":[)";
  // Items are added until the packet has at least 16,000 characters, so the text length decides
  // their number. An item with its comma takes 76 characters and the text: 92 for a text of 16
  // makes 174 items, 576 for one of 500 makes 28.
  for (int i = 0; packet.size() < 16000; ++i) {
    packet += (i > 0 ? "," : "") + (R"({"id":)" + std::to_string(100000 + i)) +
              R"(,"from":"Anna","read":false,"title":"Level \u2122 7","data":")" +
              std::string(text_length, 'Q') + R"("})";
  }
  return packet + "]}}";
}

// Returns null if the text doesn't parse, since root is then never set. Otherwise the caller owns
// the tree.
std::unique_ptr<JsonValue> Tree(const std::string& text) {
  kro::yn::JsonDocParser parser(kroYnGlobalHeapGetAllocator(), &kJsonAdmitAll);
  JsonValue* root = nullptr;
  if (parser.Parse(text.data(), text.size()) == 0) parser.GetResult(&root);
  return std::unique_ptr<JsonValue>(root);
}

void Parse(benchmark::State& state, const std::string& text) {
  for (auto _ : state) {
    // The temporary tree is destroyed within the iteration, so freeing it is measured, as with the
    // document in PeerParse.
    if (Tree(text) == nullptr) state.SkipWithError("does not parse");
  }
}

void PeerParse(benchmark::State& state, const std::string& text) {
  for (auto _ : state) {
    rapidjson::Document document;
    if (document.Parse(text.data(), text.size()).HasParseError()) {
      state.SkipWithError("does not parse");
    }
  }
}

// Writes the text as the push client does: measure, allocate, write.
void Write(benchmark::State& state, const std::string& text) {
  // Parsed once outside the loop. The builder works on this tree, which is declared first and so
  // outlives it.
  const auto root = Tree(text);
  const kro::yn::JsonDocBuilder builder(root.get());
  for (auto _ : state) {
    const uint32_t size = builder.BuildBufSize();
    const auto out = kro::yn::AllocateBuffer(kroYnGlobalHeapGetAllocator(), size);
    if (builder.Build(out.get(), size, nullptr) != 0) state.SkipWithError("does not fit");
  }
}

void PeerWrite(benchmark::State& state, const std::string& text) {
  rapidjson::Document document;
  document.Parse(text.data(), text.size());
  for (auto _ : state) {
    // A new buffer for each iteration makes its allocation part of the time, as in Write.
    rapidjson::StringBuffer out;
    rapidjson::Writer<rapidjson::StringBuffer> writer(out);
    document.Accept(writer);
    benchmark::DoNotOptimize(out.GetString());
  }
}

}  // namespace

int main(int argc, char** argv) {
  // Comes before the first use of the online library's heap.
  kroYnArchInit();
  // Only the first pair names its type. The list's type is deduced from it, which lets the second
  // be written in braces.
  for (const auto& [kind, text] : {std::pair<std::string, std::string>("short texts", Packet(16)),
                                   {"long texts", Packet(500)}}) {
    // The registered function keeps a copy of the text. It runs after this loop, when the list is
    // gone.
    benchmark::RegisterBenchmark(("ours/parse " + kind).c_str(), Parse, text);
    benchmark::RegisterBenchmark(("RapidJSON/parse " + kind).c_str(), PeerParse, text);
    benchmark::RegisterBenchmark(("ours/write " + kind).c_str(), Write, text);
    benchmark::RegisterBenchmark(("RapidJSON/write " + kind).c_str(), PeerWrite, text);
  }
  return RunAgainstPeers(argc, argv);
}
