// The HTTP library compared with libcurl and zlib, with the lab's nginx at the other end. The
// ratios are those of the client's processor time.
#include <curl/curl.h>
#include <malloc.h>
#include <zlib.h>

#include <fstream>
#include <list>

#include "lab/ca_list.h"
#include "lab/web_client.h"
#include "lab/web_server.h"
#include "peer_ratio.h"
#include "support/device.h"

namespace {

// Runs the same downloads through two clients of the same shape, Ours and Curl, so that the
// templates Fetch and PrintMemory can drive either one. In main, nginx is started and the files to
// download are written, then the memory per client is printed, and last the benchmarks are
// registered and run. Each peer is registered right after its counterpart, because RunAgainstPeers
// compares a row with the next one. A failed step throws through Check, which ends the whole run.
constexpr char kPlain[] = "http://127.0.0.1:8080";
constexpr char kTls[] = "https://localhost:8443";
constexpr int64_t kLargeSize = 100 << 20;
constexpr int64_t kTextSize = 16 << 20;
constexpr int32_t kPoolSize = 128 << 10;  // the least that an SSL context takes

// A buffer for received data. Both sides use one of this size.
char room[64 << 10];

void Check(bool good) {
  if (!good) throw std::runtime_error("a transfer has failed");
}

// Each client keeps one connection. Get returns the body's size.
class Ours {
 public:
  Ours(const lab::Credential& authority, const char* server) {
    Check(client_.Trust(authority) == 0);
    connection_ = client_.Connection(server);
  }

  int64_t Get(const char* path, bool gzip = false) {
    const int32_t request = kroHttpCreateRequest(connection_, KRO_HTTP_METHOD_GET, path, 0);
    if (gzip) kroHttpSetAcceptEncodingGZIPEnabled(request, 1);
    Check(kroHttpSendRequest(request, nullptr, 0) == 0);
    int64_t size = 0;
    // Each piece overwrites the one before, as only the length matters. A negative result ends the
    // loop just as the end of the body does; Fetch notices the loss because the sum then differs
    // from the work's size.
    for (int32_t piece; (piece = kroHttpReadData(request, room, sizeof room)) > 0;) size += piece;
    kroHttpDeleteRequest(request);
    return size;
  }

  // Returns how many bytes of the two pools are unused. Each pool has twice the size that was asked
  // for.
  int64_t UnusedBytes() const {
    KroHttpMemoryPoolStats http;
    KroSslMemoryPoolStats ssl;
    kroHttpGetMemoryPoolStats(client_.http, &http);
    kroSslGetMemoryPoolStats(client_.ssl, &ssl);
    // Both pools together have 2 * 2 * 131,072 = 524,288 bytes, from which the bytes in use are
    // taken.
    return 2 * 2 * kPoolSize - http.currentInuseSize - ssl.inUse;
  }

 private:
  lab::WebClient client_{kPoolSize};
  int32_t connection_;
};

class Curl {
 public:
  Curl(const lab::Credential& authority, const char* server) : server_(server) {
    // With CURL_BLOB_COPY libcurl keeps its own copy, so the certificate needn't outlive this
    // call. The cast is there because curl_blob has no pointer to const.
    curl_blob root = {const_cast<char*>(authority.certificate.data()), authority.certificate.size(),
                      CURL_BLOB_COPY};
    curl_easy_setopt(curl_, CURLOPT_CAINFO_BLOB, &root);
    curl_easy_setopt(curl_, CURLOPT_CAINFO, nullptr);
    curl_easy_setopt(curl_, CURLOPT_PROXY, "");
    curl_easy_setopt(curl_, CURLOPT_NOSIGNAL, 1L);
    // The version and the cipher that our client and the server agree on.
    curl_easy_setopt(curl_, CURLOPT_SSLVERSION, long{CURL_SSLVERSION_MAX_TLSv1_2});
    curl_easy_setopt(curl_, CURLOPT_SSL_CIPHER_LIST, "AES128-SHA");
    curl_easy_setopt(curl_, CURLOPT_WRITEFUNCTION, Count);
    // The handle keeps the address of size_, so the object must stay where it was built. It also
    // owns the handle, which a copy would clean up a second time.
    curl_easy_setopt(curl_, CURLOPT_WRITEDATA, &size_);
  }
  ~Curl() { curl_easy_cleanup(curl_); }

  int64_t Get(const char* path, bool gzip = false) {
    // Count only adds, so the total has to start again for each transfer.
    size_ = 0;
    if (gzip) curl_easy_setopt(curl_, CURLOPT_ACCEPT_ENCODING, "gzip");
    curl_easy_setopt(curl_, CURLOPT_URL, (server_ + path).c_str());
    Check(curl_easy_perform(curl_) == CURLE_OK);
    return size_;
  }

  // The option is read as a long from variable arguments, hence the explicit type. PrintMemory
  // doesn't call this, so its figures are for libcurl's default buffer.
  void UseLargeBuffer() { curl_easy_setopt(curl_, CURLOPT_BUFFERSIZE, long{sizeof room}); }
  // There is no pool here whose unused part would have to be subtracted from malloc's figures.
  int64_t UnusedBytes() const { return 0; }

 private:
  // libcurl takes any result other than the number of bytes passed in as a failed write and ends
  // the transfer.
  static size_t Count(char*, size_t, size_t size, void* total) {
    *static_cast<int64_t*>(total) += size;
    return size;
  }

  CURL* const curl_ = curl_easy_init();
  const std::string server_;
  int64_t size_ = 0;
};

struct Work {
  std::string name;
  const char* server;
  const char* path;
  int64_t size;
  bool gzip = false;
};

template <typename Client>
void Fetch(benchmark::State& state, const lab::Credential& authority, const Work& work) {
  Client client(authority, work.server);
  // Ours has no such method, so the call must be discarded at compile time.
  if constexpr (std::same_as<Client, Curl>) client.UseLargeBuffer();
  // Opens the connection, with its TLS handshake if there is one, before the clock runs. The loop
  // then measures requests on a connection that is already there.
  client.Get("/ok");
  for (auto _ : state) Check(client.Get(work.path, work.gzip) == work.size);
  state.SetItemsProcessed(state.iterations());
  state.SetBytesProcessed(state.iterations() * work.size);
}

void Inflate(benchmark::State& state, std::string encoded) {
  for (auto _ : state) {
    z_stream zlib = {};
    // 32 + 15 = 47 makes zlib recognize a gzip or zlib header by itself, with the largest window
    // of 32 KiB.
    inflateInit2(&zlib, 32 + MAX_WBITS);
    zlib.next_in = reinterpret_cast<Bytef*>(encoded.data());
    zlib.avail_in = encoded.size();
    // Every round reuses the 64 KiB of room, so 16 MiB take at least 256 rounds. The end of the
    // stream and an error both end the loop; the total length tells them apart.
    do {
      zlib.next_out = reinterpret_cast<Bytef*>(room);
      zlib.avail_out = sizeof room;
    } while (inflate(&zlib, Z_SYNC_FLUSH) == Z_OK);
    Check(zlib.total_out == kTextSize);
    inflateEnd(&zlib);
  }
  state.SetBytesProcessed(state.iterations() * kTextSize);
}

template <typename Client>
void PrintMemory(const char* name, const lab::Credential& authority) {
  constexpr int kClients = 20;
  Client(authority, kTls).Get("/ok");  // makes what the process needs only once
  std::list<Client> clients;
  int64_t before = 0;
  // Returns the average growth per client since the previous call, and keeps the new total for the
  // next one. Pool bytes that are reserved but unused don't count as a client's use.
  const auto growth = [&] {
    const struct mallinfo2 heap = mallinfo2();
    int64_t bytes = heap.uordblks + heap.hblkhd;
    for (const Client& client : clients) bytes -= client.UnusedBytes();
    return (bytes - std::exchange(before, bytes)) / kClients;
  };
  // Only sets the starting point; its result means nothing.
  growth();
  for (int i = 0; i < kClients; ++i) clients.emplace_back(authority, kTls);
  const int64_t idle = growth();
  for (Client& client : clients) client.Get("/ok");
  printf("%s: %ld bytes in use for an idle client, %ld more with a TLS connection\n", name, idle,
         growth());
}

void WriteFiles(const std::filesystem::path& folder) {
  std::ofstream(folder / "large") << std::string(kLargeSize, 'x');
  std::string text;
  for (int64_t line = 0; text.size() < kTextSize; ++line) {
    text += R"({"id": )" + std::to_string(line * line) +
            R"(, "state": "ready"},)"
            "\n";
  }
  const gzFile file = gzopen((folder / "text.gz").c_str(), "w");
  // The last line usually runs past kTextSize and is cut there, so the unpacked length is exactly
  // the one that Fetch and Inflate check.
  gzwrite(file, text.data(), kTextSize);
  gzclose(file);
}

}  // namespace

int main(int argc, char** argv) {
  const TestDevice device;
  lab::InstallCaList(device.folder());
  const lab::Credential authority = lab::MakeCertificate({.name = "Lab CA", .is_authority = true});
  const auto nginx = lab::WebServer::Nginx(device.folder(), authority);
  WriteFiles(device.folder() / "files");

  PrintMemory<Ours>("ours", authority);
  PrintMemory<Curl>("peer", authority);

  const Work kWorks[] = {
      {"download of 100 MiB", kPlain, "/large", kLargeSize},
      {"download of 100 MiB over TLS", kTls, "/large", kLargeSize},
      {"small request", kPlain, "/ok", 2},
      {"small request over TLS", kTls, "/ok", 2},
      {"gzip body of 16 MiB", kPlain, "/text", kTextSize, true},
  };
  for (const Work& work : kWorks) {
    // UseRealTime bases the throughput on elapsed time. The ratio still comes from processor time,
    // which Stopwatch reads itself.
    benchmark::RegisterBenchmark(("ours/" + work.name).c_str(), Fetch<Ours>, authority, work)
        ->UseRealTime();
    benchmark::RegisterBenchmark(("libcurl/" + work.name).c_str(), Fetch<Curl>, authority, work)
        ->UseRealTime();
  }
  // Index 4 is the gzip work, so an entry added before it must change this number too.
  benchmark::RegisterBenchmark("ours/gzip body beside bare inflate", Fetch<Ours>, authority,
                               kWorks[4]);
  benchmark::RegisterBenchmark("zlib/gzip body beside bare inflate", Inflate,
                               lab::Content(device.folder() / "files/text.gz"));
  return RunAgainstPeers(argc, argv);
}
