// The updater's two kinds of work. A round with 100 titles, each over a TLS connection of its own
// to nginx, is compared with libcurl without reuse. An update list of 1 MB in pieces of 512 bytes
// is compared with expat.
#include <curl/curl.h>
#include <expat.h>

#include <string>

#include "base/text.h"
#include "lab/ca_list.h"
#include "lab/web_server.h"
#include "peer_ratio.h"
#include "updater/checker/system/update_list_parser.h"
#include "updater/core/upsrv.h"
#include "updater/updater_fixture.h"

namespace {

constexpr int kTitles = 100;
constexpr size_t kPiece = 512;

// Returns an update list. As in a real one, nearly all of it is for other regions.
const std::string& LongList() {
  static const std::string text = [] {
    const std::string_view list = kList;
    const size_t start = list.find("<region");
    // The last closing tag is that of the root element, so this cuts out everything from the first
    // region up to it. The changed region name makes the copy one that the parser for "us" has to
    // pass over.
    const std::string other =
        With(std::string(list.substr(start, list.rfind("</") - start)), "\"us\"", "\"xx\"") + "\n";
    // Grows by whole copies until it holds at least 2^20 bytes, so it overshoots by less than one
    // copy.
    std::string regions;
    while (regions.size() < 1 << 20) regions += other;
    // The copies go in front of the region that was there, so the wanted one is reached last. The
    // replacement ends with "<region" to restore the text that was matched.
    return With(kList, "<region", regions + "<region");
  }();
  return text;
}

// substr shortens the last piece to what is left: 1,200 bytes are fed as 512, 512 and 176.
void InPieces(auto feed) {
  const std::string_view text = LongList();
  for (size_t at = 0; at < text.size(); at += kPiece) feed(text.substr(at, kPiece));
}

void OurList(benchmark::State& state) {
  for (auto _ : state) {
    // Declared before the parser, which gets a pointer to it.
    kro::Updater::Checker::UpdateList list;
    kro::Updater::Checker::UpdateListParser parser("us", &list);
    parser.Initialize();
    InPieces([&](std::string_view piece) { parser.Parse(piece, false); });
    // The empty final piece tells the parser that the text has ended. A list without system items
    // would mean that the region at the very end was missed.
    if (parser.Parse("", true) != 0 || list.system.items.empty()) state.SkipWithError("not read");
  }
}
BENCHMARK(OurList)->Name("ours/update list of 1 MB")->Unit(benchmark::kMillisecond);

void ExpatList(benchmark::State& state) {
  for (auto _ : state) {
    const XML_Parser parser = XML_ParserCreate(nullptr);
    // Empty handlers still make expat report its events, so the calls are part of its time.
    XML_SetElementHandler(
        parser, [](void*, const char*, const char**) {}, [](void*, const char*) {});
    XML_SetCharacterDataHandler(parser, [](void*, const char*, int) {});
    InPieces([&](std::string_view piece) { XML_Parse(parser, piece.data(), piece.size(), false); });
    if (XML_Parse(parser, "", 0, true) != XML_STATUS_OK) state.SkipWithError("not read");
    XML_ParserFree(parser);
  }
}
BENCHMARK(ExpatList)->Name("expat/update list of 1 MB")->Unit(benchmark::kMillisecond);

// The server has no version files, as for most titles.
void OurRound(benchmark::State& state) {
  // One handle serves all rounds, so its creation stays outside the measured loop.
  UpsrvUpdateChecker* handle;
  kroUpsrvUpdateCheckCreateHandlerInt(&handle);
  for (auto _ : state) {
    for (int title = 0; title < kTitles; ++title) {
      KroUpsrvUpdateCheckGameUpdateParam param = {};
      // The identifiers run from KXTA10000 to KXTA10099, always nine characters.
      base::CopyTerminated(param.titleId, "KXTA" + std::to_string(10000 + title));
      KroUpsrvUpdateCheckGameUpdateResult result;
      // A title without a version file must still end well: the call and the result code are zero,
      // and a flag is set.
      if (kroUpsrvUpdateCheckDoCheckGameInt(handle, &param, &result) != 0 ||
          result.resultCode != 0 || result.flags == 0) {
        state.SkipWithError("no answer");
      }
    }
  }
  kroUpsrvUpdateCheckDestroyHandlerInt(handle);
}
BENCHMARK(OurRound)->Name("ours/patch check of 100 titles")->Unit(benchmark::kMillisecond);

// It trusts the one authority that it needs.
void CurlRound(benchmark::State& state) {
  // Has to outlive the loop, because CURL_BLOB_NOCOPY makes libcurl read these bytes in place.
  std::string authority = lab::ListedAuthority(0).certificate;
  curl_blob trusted = {authority.data(), authority.size(), CURL_BLOB_NOCOPY};
  for (auto _ : state) {
    for (int title = 0; title < kTitles; ++title) {
      const std::string url = "https://localhost:8443/plo/yn/" + std::to_string(title) + "-ver.xml";
      CURL* curl = curl_easy_init();
      curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
      curl_easy_setopt(curl, CURLOPT_CAINFO_BLOB, &trusted);
      // Clears a default directory of authorities, which libcurl may have been built with.
      curl_easy_setopt(curl, CURLOPT_CAPATH, nullptr);
      curl_easy_setopt(curl, CURLOPT_SSLVERSION, CURL_SSLVERSION_MAX_TLSv1_2);
      curl_easy_setopt(curl, CURLOPT_SSL_CIPHER_LIST, "AES128-SHA");
      curl_easy_setopt(curl, CURLOPT_FAILONERROR, 1L);
      // CURLOPT_FAILONERROR turns a status of 400 or above into this error. It is the expected
      // outcome here, and even CURLE_OK would be wrong.
      if (curl_easy_perform(curl) != CURLE_HTTP_RETURNED_ERROR) state.SkipWithError("no answer");
      curl_easy_cleanup(curl);
    }
  }
}
BENCHMARK(CurlRound)->Name("libcurl/patch check of 100 titles")->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
  const TestDevice device("patch_host = localhost:8443\npatch_address_key = " +
                          std::string(64, '0'));
  lab::InstallCaList(device.folder());
  // The same authority that CurlRound trusts.
  const auto nginx = lab::WebServer::Nginx(device.folder(), lab::ListedAuthority(0));
  StartLowerFloors(device);
  kroUpsrvInitializeInt(nullptr);
  // Called while the benchmarks haven't started, before the first easy handle.
  curl_global_init(CURL_GLOBAL_DEFAULT);
  const int result = RunAgainstPeers(argc, argv);
  kroUpsrvTerminateInt();
  return result;
}
