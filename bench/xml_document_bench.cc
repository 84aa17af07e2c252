// Loading, building and writing an XML document of 100,000 sibling elements, compared with pugixml.
#include <cstdlib>
#include <pugixml.hpp>
#include <string>

#include "common_lib/xml/document.h"
#include "common_lib/xml/document_loader.h"
#include "peer_ratio.h"

namespace {

using kro::Xml::String;
using kro::Xml::Dom::Document;
using kro::Xml::Dom::NodeId;

constexpr int kElements = 100000;
const char kValue[] = "a value of some length";
const char kText[] = "and a text that is about as long as those of a status document";

// Plain malloc and free, the functions that pugixml also uses by default.
class Heap final : public kro::Xml::MemAllocator {
 public:
  void* allocate(size_t size, void*) override { return malloc(size); }
  void deallocate(void* memory, void*) override { free(memory); }
};

// Initializes the library on the first call only. The heap is declared before the initializer that
// gets its address, so it is destroyed after it.
const kro::Xml::Initializer& Library() {
  static Heap heap;
  static kro::Xml::Initializer initializer;
  if (!initializer.isInitialized()) {
    const kro::Xml::InitParameter parameter = {.allocator = &heap};
    initializer.initialize(&parameter);
  }
  return initializer;
}

void BuildDocument(Document& document) {
  // Made once per document and reused for each of its elements, so the loop doesn't build them
  // again.
  const String row("row"), entry("entry"), name("name"), value(kValue), text(kText);
  document.initialize(&Library());
  const NodeId root = document.addElementChild(document.getDocRoot(), &row, nullptr, nullptr);
  for (int i = 0; i < kElements; ++i) {
    // The last argument is the element's text. The returned identifier is what the attribute is
    // then set on.
    const NodeId element = document.addElementChild(root, &entry, nullptr, &text);
    document.setAttribute(element, &name, &value);
  }
}

std::string Written(Document& document) {
  String text;
  document.serialize(nullptr, &text);
  return std::string(text.view());
}

// Must build the same tree as BuildDocument; Write compares the two texts and reports a
// difference.
void BuildPeer(pugi::xml_document& document) {
  pugi::xml_node root = document.append_child("row");
  for (int i = 0; i < kElements; ++i) {
    pugi::xml_node element = root.append_child("entry");
    element.append_attribute("name").set_value(kValue);
    element.text().set(kText);
  }
}

std::string WrittenByPeer(const pugi::xml_document& document) {
  struct Out : pugi::xml_writer {
    // pugixml hands over its output in several parts, so each is appended.
    void write(const void* data, size_t size) override {
      text.append(static_cast<const char*>(data), size);
    }
    std::string text;
  } out;
  // No indentation, line breaks or declaration, so that the text can match that of the other
  // library byte for byte.
  document.save(out, "", pugi::format_raw | pugi::format_no_declaration);
  return out.text;
}

void Build(benchmark::State& state) {
  for (auto _ : state) {
    // Declared inside the loop, so the time includes the destruction of the tree, as in PeerBuild.
    Document document;
    BuildDocument(document);
    // The results of the single calls aren't looked at while building, so the document's status is
    // asked at the end.
    if (document.getStatus() != 0) state.SkipWithError("is not built");
  }
}
BENCHMARK(Build)->Name("ours/build a document")->Unit(benchmark::kMillisecond);

void PeerBuild(benchmark::State& state) {
  for (auto _ : state) {
    pugi::xml_document document;
    BuildPeer(document);
  }
}
BENCHMARK(PeerBuild)->Name("pugixml/build a document")->Unit(benchmark::kMillisecond);

void Write(benchmark::State& state) {
  Document document;
  BuildDocument(document);
  pugi::xml_document peer;
  BuildPeer(peer);
  // Checked once before the loop. The times are comparable only if both libraries write the same
  // text.
  if (Written(document) != WrittenByPeer(peer)) state.SkipWithError("the texts differ");
  // Without this the compiler could drop work whose result isn't used.
  for (auto _ : state) benchmark::DoNotOptimize(Written(document));
}
BENCHMARK(Write)->Name("ours/write a document")->Unit(benchmark::kMillisecond);

void PeerWrite(benchmark::State& state) {
  pugi::xml_document document;
  BuildPeer(document);
  for (auto _ : state) benchmark::DoNotOptimize(WrittenByPeer(document));
}
BENCHMARK(PeerWrite)->Name("pugixml/write a document")->Unit(benchmark::kMillisecond);

// Written by pugixml and made once, so both loaders read identical input and neither depends on
// the other library's writer here.
const std::string& Text() {
  static const std::string text = [] {
    pugi::xml_document document;
    BuildPeer(document);
    return WrittenByPeer(document);
  }();
  return text;
}

void Load(benchmark::State& state) {
  for (auto _ : state) {
    std::unique_ptr<zHroDoc> document;
    if (zHUtils::GetDocumentFromBuffer(Text(), document) != 0) state.SkipWithError("is not loaded");
  }
}
BENCHMARK(Load)->Name("ours/load a document")->Unit(benchmark::kMillisecond);

void PeerLoad(benchmark::State& state) {
  for (auto _ : state) {
    pugi::xml_document document;
    // load_buffer works on a copy and leaves the shared text as it is, unlike the in-place
    // variant. The result converts to false on a parse error.
    if (!document.load_buffer(Text().data(), Text().size())) state.SkipWithError("is not loaded");
  }
}
BENCHMARK(PeerLoad)->Name("pugixml/load a document")->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) { return RunAgainstPeers(argc, argv); }
