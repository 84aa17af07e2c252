// The media storage library compared with libcurl and std::filesystem. The server is a thread of
// this process; the ratios are those of the client's processor time.
#include <curl/curl.h>
#include <sys/resource.h>

#include "abstract_storage/module/storage_module.h"
#include "abstract_storage/storage_manager.h"
#include "common_lib/json/json_manager.h"
#include "peer_ratio.h"
#include "support/device.h"
#include "support/web_services.h"

namespace {

using namespace AbstractStorage;
using kroMetadataReaderWriter::Value;

// A multiple of the 64 KiB piece, so full writes bring the count in Upload to exactly zero: 2^30 /
// 2^16 = 16,384 writes.
constexpr int64_t kVideoSize = 1 << 30;
constexpr int kFiles = 10'000;

char piece[64 << 10];

// Works in each build type, unlike an assert, so calls with side effects can stand inside it.
void Check(bool good) {
  if (!good) throw std::runtime_error("an operation has failed");
}

// Takes one request, whose header is in its first record, and forgets the body.
void Swallow(Peer& peer, const lab::Credential& credential) {
  lab::TlsEnd tls(credential);
  // The duplicate gives the TLS end a descriptor of its own, apart from the one that peer holds.
  tls.Attach(base::Descriptor(dup(peer.socket())));
  if (!tls.Handshake()) return;
  const WebRequest first = {tls.ReceiveRecord(), ""};
  // What is still to come is the body plus the header with its blank line, less what the first
  // record brought. With a header of 200 bytes, a Content-Length of 1,000 and a first record of
  // 250 bytes, that is 1000 + 196 + 4 - 250 = 950. The leading "0" turns an empty value into zero,
  // on which stoll would otherwise throw.
  int64_t left = std::stoll("0" + first.Header("Content-Length")) + first.head.find("\r\n\r\n") +
                 4 - first.head.size();
  // An empty record means that nothing more comes. Without that test a client that stops early
  // would keep the loop going forever.
  for (size_t size = 1; left > 0 && size > 0; left -= size) size = tls.ReceiveRecord().size();
  tls.Send(Response(200, R"({"id":"1","gender":"x","data":[{"id":"2"}]})"));
  // Waits for the client's next record or its end, so that the connection isn't torn down right
  // behind the answer.
  tls.ReceiveRecord();
}

std::shared_ptr<Folder> FolderAt(std::string_view path) {
  std::shared_ptr<Storage> storage;
  std::shared_ptr<Folder> folder;
  Check(StorageManager::GetInstance()->GetStorage(path, storage) == 0);
  Check(storage->GetForder(path, folder) == 0);
  return folder;
}

// The peak never falls, so a difference of two values shows only growth beyond what the process
// had reached before. The server's thread counts too. On Linux the unit is the kilobyte.
int64_t PeakKilobytes() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss;
}

void Upload(benchmark::State& state) {
  const auto folder = FolderAt("facebook:/me/");
  Metadata record;
  record.setField("content_type", Value::Text("video/mp4"));
  record.setField("filesize", Value::Integer(kVideoSize));
  const int64_t before = PeakKilobytes();
  for (auto _ : state) {
    std::shared_ptr<Content> video;
    Check(folder->NewContent("", video) == 0 && video->SetMetadata(record) == 0);
    Check(video->Open(kUploadMode, 0) == 0);
    int32_t done;
    // Counts down by what Write reports as taken, not by the size of the piece.
    for (int64_t left = kVideoSize; left > 0; left -= done) {
      Check(video->Write(piece, sizeof piece, done) == 0);
    }
    Check(video->Close() == 0);
  }
  state.counters["growth_kB"] = PeakKilobytes() - before;
}

void List(benchmark::State& state, const char* path, ItemType filter, int expected) {
  const auto folder = FolderAt(path);
  for (auto _ : state) {
    Check(folder->Open(filter) == 0);
    int count = 0;
    // The end of the folder and a failure both end this loop. The comparison with the expected
    // count tells them apart.
    for (std::shared_ptr<Item> item; folder->NextItem(item) == 0;) ++count;
    Check(count == expected && folder->Close() == 0);
  }
}

// Makes each request on a handle of its own, with the device's authorities and the cipher that our
// client uses.
void Curl(benchmark::State& state, std::string url, std::string authorities, int requests,
          int64_t size) {
  // Doesn't fill the buffer, because our client has nothing to copy either.
  const auto fill = +[](char*, size_t, size_t room, int64_t* left) {
    // Returns zero once nothing is left, which libcurl takes as the end of the upload.
    const size_t count = std::min<int64_t>(room, *left);
    *left -= count;
    return count;
  };
  // The plus sign makes a function pointer of the lambda. curl_easy_setopt is variadic and can't
  // convert a closure itself.
  const auto forget = +[](char*, size_t, size_t count, void*) { return count; };
  // A header name without a value removes the header. Otherwise libcurl could announce a large
  // upload with "Expect: 100-continue" and wait for an interim answer that Swallow doesn't send.
  curl_slist* const no_expect = curl_slist_append(nullptr, "Expect:");
  for (auto _ : state) {
    for (int i = 0; i < requests; ++i) {
      // Swallow answers one request per connection, so a handle that kept its connection would
      // gain nothing.
      CURL* const curl = curl_easy_init();
      curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
      curl_easy_setopt(curl, CURLOPT_CAINFO, authorities.c_str());
      // An empty string also overrides proxies that the environment names.
      curl_easy_setopt(curl, CURLOPT_PROXY, "");
      // The cipher list below governs suites up to TLS 1.2 only, so the version has to be capped
      // for it to decide.
      curl_easy_setopt(curl, CURLOPT_SSLVERSION, long{CURL_SSLVERSION_MAX_TLSv1_2});
      curl_easy_setopt(curl, CURLOPT_SSL_CIPHER_LIST, "AES128-SHA");
      curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, forget);
      curl_easy_setopt(curl, CURLOPT_HTTPHEADER, no_expect);
      // With a size of zero this is a plain GET, otherwise a PUT.
      curl_easy_setopt(curl, CURLOPT_UPLOAD, long{size > 0});
      curl_easy_setopt(curl, CURLOPT_INFILESIZE_LARGE, curl_off_t{size});
      int64_t left = size;
      curl_easy_setopt(curl, CURLOPT_READDATA, &left);
      curl_easy_setopt(curl, CURLOPT_READFUNCTION, fill);
      Check(curl_easy_perform(curl) == CURLE_OK);
      curl_easy_cleanup(curl);
    }
  }
  curl_slist_free_all(no_expect);
}

void Iterate(benchmark::State& state, std::filesystem::path folder) {
  for (auto _ : state) {
    int count = 0;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
      count += entry.is_regular_file();
    }
    Check(count == kFiles);
  }
}

}  // namespace

int main(int argc, char** argv) {
  const lab::Credential credential = WebServices::Certificate("localhost");
  // The handler refers to the credential, which is declared first and therefore outlives the
  // server.
  const ScriptedServer server([&](Peer& peer) { Swallow(peer, credential); });
  const std::string host = "localhost:" + std::to_string(server.port());
  // The port is known only once the server runs, so the device's settings come after it.
  const TestDevice device("social_api_host = " + host + "\nsocial_video_host = " + host + "\n");
  const std::string authorities = lab::InstallCaList(device.folder());
  const auto photos = device.user_partition() / "photos";
  for (int i = 0; i < kFiles; ++i) WriteFile(photos / (std::to_string(i) + ".jpg"), "");

  Check(jsonInit() == 0 && abstractStorageInit() == 0);
  StorageManager::GetInstance()->Load(ServiceType::kLocal);
  StorageManager::GetInstance()->Load(ServiceType::kFacebook);

  using benchmark::RegisterBenchmark;
  const std::string url = "https://" + host + "/me";
  RegisterBenchmark("ours/upload of 1 GiB", Upload);
  RegisterBenchmark("libcurl/upload of 1 GiB", Curl, url, authorities, 1, kVideoSize);
  RegisterBenchmark("ours/three short requests", List, "facebook:/me/", ItemType::kAny, 3);
  RegisterBenchmark("libcurl/three short requests", Curl, url, authorities, 3, 0);
  RegisterBenchmark("ours/listing of 10,000 files", List, "/user/photos", ItemType::kContent,
                    kFiles);
  RegisterBenchmark("std::filesystem/listing of 10,000 files", Iterate, photos);
  return RunAgainstPeers(argc, argv);
}
