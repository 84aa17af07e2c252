// The transfer engine compared with SQLite, libcurl and cp, and its start with 500 stored tasks.
// The ratios are those of processor time. Commits wait for the disk, so look at their real time
// too.
//
//   build/release/bench/dreb_bench
#include <curl/curl.h>
#include <sqlite3.h>
#include <sys/resource.h>

#include "dreb/base/file/file_ut.h"
#include "dreb/base/http/http_reader.h"
#include "dreb/base/param/param_extraction.h"
#include "dreb/base/param/param_transaction.h"
#include "dreb/engine/dreb.h"
#include "lab/ca_list.h"
#include "lab/network_lab.h"
#include "lab/web_server.h"
#include "net/module/net_module.h"
#include "peer_ratio.h"
#include "platform/file.h"
#include "support/bytes.h"
#include "support/sample_settings.h"
#include "support/stored_task.h"
#include "system/regmgr/regmgr.h"

namespace {

namespace fs = std::filesystem;

constexpr int32_t kTask = 1;
constexpr int kValues = 40;
constexpr int64_t kDownloadSize = 1 << 30;
constexpr char kUrl[] = "http://127.0.0.1:8080/large";
constexpr KroDrebInitParam kInitParam = {};

char room[64 << 10];

void Check(bool good) {
  if (!good) throw std::runtime_error("the work has failed");
}

void Start(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    kroDrebTerm();
    state.ResumeTiming();
    Check(kroDrebInit(&kInitParam) == 0);
  }
}

void Commit(benchmark::State& state) {
  int32_t number = 0;
  for (auto _ : state) Check(oru::OruParamTransaction::set(kTask, 200, ++number) == 0);
}

void SqliteCommit(benchmark::State& state, const fs::path& file) {
  sqlite3* database;
  sqlite3_stmt* update;
  sqlite3_open(file.c_str(), &database);
  sqlite3_exec(database,
               "pragma synchronous=FULL; create table if not exists t(k integer primary key, v);"
               "insert or ignore into t values(200, 0)",
               nullptr, nullptr, nullptr);
  sqlite3_prepare_v2(database, "update t set v = v + 1 where k = 200", -1, &update, nullptr);
  for (auto _ : state) Check(sqlite3_step(update) == SQLITE_DONE && sqlite3_reset(update) == 0);
  sqlite3_finalize(update);
  sqlite3_close(database);
}

void ReadValues(benchmark::State& state) {
  for (auto _ : state) {
    oru::OruParamExtraction reader(kTask);
    reader.open();
    int32_t value;
    for (int i = 0; i < kValues; ++i) Check(reader.get(200 + i, value) == 0);
  }
}

int64_t PeakKibibytes() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss;
}

void Download(benchmark::State& state) {
  const int64_t peak = PeakKibibytes();
  for (auto _ : state) {
    oru::OruHttpReader reader(nullptr);
    Check(reader.open(kUrl) == 0);
    while (!reader.isEof()) Check(reader.read(room, sizeof room, nullptr) == 0);
  }
  state.counters["peak_grew_KiB"] = PeakKibibytes() - peak;
}

void CurlDownload(benchmark::State& state) {
  CURL* curl = curl_easy_init();
  curl_easy_setopt(curl, CURLOPT_URL, kUrl);
  curl_easy_setopt(curl, CURLOPT_PROXY, "");
  curl_easy_setopt(curl, CURLOPT_FAILONERROR, 1L);
  curl_easy_setopt(curl, CURLOPT_BUFFERSIZE, long{sizeof room});
  curl_easy_setopt(
      curl, CURLOPT_WRITEFUNCTION, +[](char*, size_t, size_t size, void*) { return size; });
  for (auto _ : state) Check(curl_easy_perform(curl) == CURLE_OK);
  curl_easy_cleanup(curl);
}

double ProcessorSeconds() {
  double seconds = 0;
  for (const int who : {RUSAGE_THREAD, RUSAGE_CHILDREN}) {
    rusage usage;
    getrusage(who, &usage);
    for (const timeval& time : {usage.ru_utime, usage.ru_stime}) {
      seconds += time.tv_sec + time.tv_usec / 1e6;
    }
  }
  return seconds;
}

// Measures the time itself, because the benchmark library doesn't count a child's time.
void CompareCopies(const fs::path& partition) {
  const std::string block = RandomBytes(1 << 20);
  std::ofstream source(partition / "from");
  for (int i = 0; i < 256; ++i) source << block;
  source.close();
  const auto time_of = [&](auto copy) {
    fs::remove(partition / "to");
    const double start = ProcessorSeconds();
    copy();
    return ProcessorSeconds() - start;
  };
  ComparePairs(
      "copy of 256 MiB", "cp",
      [&] { return time_of([] { Check(oru::OruFileUT::copy("/user/from", "/user/to") == 0); }); },
      [&] { return time_of([&] { lab::Run("cd " + partition.string() + " && cp from to"); }); });
}

void PrepareDevice(const TestDevice& device) {
  MakeSampleDevice(device, StaticEthernet("10.7.0.7"));
  StoredTask task = StoredPatch(std::string(36, 'A'), "01.05");
  for (int i = 0; i < kValues; ++i) task[200 + i] = i;
  for (int32_t id = 1; id <= 500; ++id) WriteStoredTask(device, id, task);
  WriteFile(device.folder() / "web/files/large", "");
  fs::resize_file(device.folder() / "web/files/large", kDownloadSize);
  platform::Unmount("/user", 0);
  platform::Mount("/user", "/dev/da0x13.crypt", 0);
  kroRegMgrModuleStart();
}

// This is a test only because the lab's `main` runs tests inside the lab's network.
TEST(Benchmark, TransferEngine) {
  const TestDevice device(lab::OwnNetwork());
  PrepareDevice(device);
  const auto server = lab::WebServer::Nginx(device.folder() / "web", lab::ListedAuthority(0));
  Check(netInit() == 0 && kroDrebInit(&kInitParam) == 0);

  using benchmark::RegisterBenchmark;
  RegisterBenchmark("start with 500 tasks", Start)->Unit(benchmark::kMillisecond);
  RegisterBenchmark("read 40 values", ReadValues)->Unit(benchmark::kMicrosecond);
  for (auto* each : {RegisterBenchmark("ours/commit of a task's parameter", Commit),
                     RegisterBenchmark("SQLite/commit of a task's parameter", SqliteCommit,
                                       device.user_partition() / "db")}) {
    each->Iterations(200)->Unit(benchmark::kMicrosecond);
  }
  for (auto* each : {RegisterBenchmark("ours/the engine's reader, 1 GiB", Download),
                     RegisterBenchmark("libcurl/the engine's reader, 1 GiB", CurlDownload)}) {
    each->Iterations(1)->Unit(benchmark::kMillisecond);
  }
  RunAgainstPeers();
  CompareCopies(device.user_partition());
  kroDrebTerm();
  netTerm();
}

}  // namespace
