// Parsing and writing a JSON text of 500 KB, like those that web services send, compared with
// RapidJSON.
#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <string>

#include "common_lib/json/parser.h"
#include "common_lib/qam/misc/allocator/heap_allocator.h"
#include "peer_ratio.h"

namespace {

// Parses and writes one generated text with both libraries, and reports how much memory a parsed
// document holds. This class passes the JSON library's allocations on to a heap, which main
// installs before any benchmark runs, so Parse can read the memory use from that same heap. The
// text and the heap are created on first use and then shared by the benchmarks.
class Heap final : public kro::Json::MemAllocator {
 public:
  void* allocate(uint32_t size, void*) override { return heap.kro_qam_malloc(size); }
  void deallocate(void* block, void*) override { heap.kro_qam_free(block); }

  qam::memory::HeapAllocator heap{nullptr, 16 << 20, "json_bench", nullptr};
};

// As a static it outlives the initializer in main, which has its address.
Heap& TheHeap() {
  static Heap heap;
  return heap;
}

const std::string& Text() {
  static const std::string text = [] {
    std::string records = "{\"titles\": [";
    for (int i = 0; records.size() < 500000; i++) {
      if (i > 0) records += ",\n";
      const std::string number = std::to_string(10000 + i);
      // For i = 0 the number is 10000, which gives the titleId ABCD10000_00 and the size
      // 10000000000, too large for 32 bits. The doubled backslash leaves an escape in the text
      // that the parsers have to decode.
      records += "  {\"titleId\": \"ABCD" + number + "_00\", \"name\": \"Title \\u2122 no. " +
                 number + "\", \"size\": " + number +
                 "000000, \"rating\": 4.25, \"installed\": true, " +
                 "\"tags\": [\"action\", \"multiplayer\"], \"patch\": null}";
    }
    return records + "]}";
  }();
  return text;
}

void Parse(benchmark::State& state) {
  const uint32_t used = TheHeap().heap.used_bytes();
  for (auto _ : state) {
    kro::Json::Value document;
    const int32_t result =
        kro::Json::Parser::parse(document, Text().data(), static_cast<uint32_t>(Text().size()));
    if (result != 0) state.SkipWithError("does not parse");
    // Read while the document is still alive, so the difference is what one parsed document
    // occupies.
    state.counters["memory"] = TheHeap().heap.used_bytes() - used;
  }
}
BENCHMARK(Parse)->Name("ours/parse 500 KB");

void PeerParse(benchmark::State& state) {
  for (auto _ : state) {
    rapidjson::Document document;
    if (document.Parse(Text().data(), Text().size()).HasParseError()) {
      state.SkipWithError("does not parse");
    }
    state.counters["memory"] = document.GetAllocator().Size();
  }
}
BENCHMARK(PeerParse)->Name("RapidJSON/parse 500 KB");

void Serialize(benchmark::State& state) {
  kro::Json::Value document;
  kro::Json::Parser::parse(document, Text().data(), static_cast<uint32_t>(Text().size()));
  for (auto _ : state) {
    // A new string in each iteration makes the growth of the output part of the measured work, as
    // the new StringBuffer does for the peer.
    kro::Json::String out;
    document.serialize(out);
    benchmark::DoNotOptimize(out.data());
  }
}
BENCHMARK(Serialize)->Name("ours/write 500 KB");

void PeerSerialize(benchmark::State& state) {
  rapidjson::Document document;
  document.Parse(Text().data(), Text().size());
  for (auto _ : state) {
    rapidjson::StringBuffer out;
    rapidjson::Writer<rapidjson::StringBuffer> writer(out);
    document.Accept(writer);
    benchmark::DoNotOptimize(out.GetString());
  }
}
BENCHMARK(PeerSerialize)->Name("RapidJSON/write 500 KB");

}  // namespace

int main(int argc, char** argv) {
  const kro::Json::InitParameter parameter = {.allocator = &TheHeap()};
  kro::Json::Initializer initializer;
  // Has to come before the benchmarks, whose values take their memory from the allocator set here.
  initializer.initialize(&parameter);
  return RunAgainstPeers(argc, argv);
}
