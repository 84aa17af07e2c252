// Reading a patch version file of 64 KB with the online library's tokenizer, compared with expat.
// Both must see every attribute.
#include <expat.h>

#include <string>

#include "peer_ratio.h"
#include "yn/xml/xml_parse.h"

namespace {

constexpr int kPackages = 200;
constexpr int kAttributes = 1 + 6 * kPackages;

const std::string& Text() {
  static const std::string text = [] {
    std::string file = "<?xml version=\"1.0\"?>\n<titlepatch titleid=\"ABCD12345\">\n<tag>\n";
    for (int i = 0; i < kPackages; ++i) {
      file += "  <package version=\"01." + std::to_string(i % 90 + 10) +
              "\" size=\"123456789\" system_ver=\"23134208\" digest=\"" + std::string(64, 'a') +
              "\" content_id=\"XX0000-ABCD12345_00-0123456789ABCDEF\""
              " manifest_url=\"http://patch.online.lab/ABCD12345/manifest.json\">\n"
              "    <title>Cats &amp; Dogs \u2122</title>\n  </package>\n";
    }
    return file + "</tag>\n</titlepatch>\n";
  }();
  return text;
}

constexpr XmlDefEntry kRoot[] = {{"titlepatch", 0}, kXmlDefEnd};
constexpr XmlDefEntry kTag[] = {{"tag", 0}, kXmlDefEnd};
constexpr XmlDefEntry kPackage[] = {{"package", 0}, kXmlDefEnd};
constexpr XmlDefEntry kTitle[] = {{"title", 1}, kXmlDefEnd};
constexpr const XmlDefEntry* kLevels[] = {kRoot, kTag, kPackage, kTitle};
constexpr XmlDef kFilter = {kLevels, 4};

void Read(benchmark::State& state) {
  const auto count = [](XmlParseInfo*, int32_t event, uint32_t, uint32_t, const char*, const char*,
                        void* seen) { return *static_cast<int*>(seen) += event == kXmlAttribute; };
  for (auto _ : state) {
    int seen = 0;
    XmlParseInfo info;
    kroYnXmlParseInit(&info, &kFilter, count, &seen);
    kroYnXmlParse(&info, Text().data(), Text().size());
    if (seen != kAttributes) state.SkipWithError("misses attributes");
  }
}
BENCHMARK(Read)->Name("ours/patch version file");

void PeerRead(benchmark::State& state) {
  const auto count = [](void* seen, const char*, const char** attributes) {
    for (; *attributes != nullptr; attributes += 2) ++*static_cast<int*>(seen);
  };
  for (auto _ : state) {
    int seen = 0;
    XML_Parser parser = XML_ParserCreate(nullptr);
    XML_SetUserData(parser, &seen);
    XML_SetElementHandler(parser, count, [](void*, const char*) {});
    XML_SetCharacterDataHandler(parser, [](void*, const char*, int) {});
    XML_Parse(parser, Text().data(), Text().size(), true);
    XML_ParserFree(parser);
    if (seen != kAttributes) state.SkipWithError("misses attributes");
  }
}
BENCHMARK(PeerRead)->Name("expat/patch version file");

}  // namespace

int main(int argc, char** argv) { return RunAgainstPeers(argc, argv); }
