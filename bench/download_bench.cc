// A system update and a package of 1 GiB from nginx onto the disk, compared with libcurl writing
// the same file with as many syncs. The ratios are those of processor time.
//
//   bench/run download
#include <curl/curl.h>

#include "common_lib/json/json_manager.h"
#include "dreb/fennox/bitmap.h"
#include "dreb_activities/activities.h"
#include "lab/ca_list.h"
#include "lab/network_lab.h"
#include "lab/sample_package.h"
#include "lab/web_server.h"
#include "net/module/net_module.h"
#include "peer_ratio.h"
#include "support/running_engine.h"
#include "support/sample_settings.h"
#include "support/stored_task.h"
#include "system/regmgr/regmgr.h"

namespace {

namespace fs = std::filesystem;
namespace key = oru::key;

constexpr uint64_t kSize = 1 << 30;
constexpr char kUrl[] = "http://127.0.0.1:8080/app.pkg";

fs::path MakeOutput(const TestDevice& device, const char* name) {
  const fs::path folder = device.user_partition() / "out";
  fs::remove_all(folder);
  WriteFile(folder / name, "");
  fs::resize_file(folder / name, kSize);
  return folder / name;
}

void Ours(benchmark::State& state, const TestDevice* device, RunningEngine* engine, bool update) {
  MakeOutput(*device, update ? "app.pkg.net.temp" : "app.pkg");
  oru::OruFennoxBitmap::Create({.path = "/user/out/app.fbm", .package_size = kSize});
  StoredTask task = update ? StoredSystemUpdate(0) : StoredDownload(KRO_DREB_TASK_SUB_TYPE_GAME);
  task[key::kTitleId] = "KXTA00001";
  task[key::kSequentialOnly] = task[key::kItemVerified] = 1;
  task[key::kTotalLength] = task[key::kItemLength] = kSize;
  task[key::kItemSource] = kUrl;
  task[key::kItemDestination] = "/user/out/app.pkg";
  task[key::kItemManifest] = R"({"numberOfSplitFiles":1,"pieces":[{"fileSize":)" +
                             std::to_string(kSize) + R"(,"fileOffset":0,"url":")" + kUrl + "\"}]}";
  WriteStoredTask(*device, 1, task);
  engine->Restart();
  for (auto _ : state) {
    const RunningEngine::Status status = engine->Run(1);
    EXPECT_TRUE(status.run_state == 3 && status.error == 0);
  }
}

// Writes what libcurl receives. Every `interval` bytes it syncs the file, and writes and syncs
// `records` small files.
struct Sink {
  static size_t Take(char* data, size_t, size_t size, void* argument) {
    Sink& sink = *static_cast<Sink*>(argument);
    if ((sink.unsynced += size) >= sink.interval) sink.Save();
    return write(sink.file.get(), data, size);
  }
  void Save() {
    fsync(file.get());
    for (int i = 0; i < records; ++i) {
      EXPECT_GT(pwrite(record.get(), &unsynced, sizeof unsynced, 0), 0);
      fsync(record.get());
    }
    unsynced -= std::min(unsynced, interval);
  }

  base::Descriptor file, record;
  uint64_t interval;
  int records;
  uint64_t unsynced = 0;
};

void Curl(benchmark::State& state, const TestDevice* device, uint64_t interval, int records) {
  const fs::path output = MakeOutput(*device, "app.pkg");
  Sink sink = {base::Descriptor(open(output.c_str(), O_WRONLY)),
               base::Descriptor(creat((output.parent_path() / "count").c_str(), 0600)), interval,
               records};
  const std::unique_ptr<CURL, void (*)(CURL*)> curl(curl_easy_init(), curl_easy_cleanup);
  curl_easy_setopt(curl.get(), CURLOPT_URL, kUrl);
  curl_easy_setopt(curl.get(), CURLOPT_NOPROXY, "*");
  curl_easy_setopt(curl.get(), CURLOPT_BUFFERSIZE, long{kPackageBlock});
  curl_easy_setopt(curl.get(), CURLOPT_WRITEFUNCTION, Sink::Take);
  curl_easy_setopt(curl.get(), CURLOPT_WRITEDATA, &sink);
  for (auto _ : state) {
    EXPECT_EQ(curl_easy_perform(curl.get()), CURLE_OK);
    sink.Save();
  }
}

// This is a test only because the lab's `main` runs tests inside the lab's network.
TEST(Benchmark, Downloads) {
  const TestDevice device(lab::OwnNetwork());
  MakeSampleDevice(device, StaticEthernet("10.7.0.7"));
  WriteFile(device.folder() / "web/files/app.pkg", SamplePackage());
  fs::resize_file(device.folder() / "web/files/app.pkg", kSize);
  const auto server = lab::WebServer::Nginx(device.folder() / "web", lab::ListedAuthority(0));
  kroRegMgrModuleStart();
  jsonInit();
  ASSERT_EQ(netInit(), 0);
  {
    RunningEngine engine(oru::CreateActivity);
    using benchmark::RegisterBenchmark;
    // A stored count takes two syncs, and so does a bitmap.
    for (auto* each :
         {RegisterBenchmark("ours/system update of 1 GiB onto the disk", Ours, &device, &engine,
                            true),
          RegisterBenchmark("libcurl/system update of 1 GiB onto the disk", Curl, &device, 17 << 16,
                            2),
          RegisterBenchmark("ours/package of 1 GiB onto the disk", Ours, &device, &engine, false),
          RegisterBenchmark("libcurl/package of 1 GiB onto the disk", Curl, &device, 32 << 20,
                            4)}) {
      each->Iterations(1)->Unit(benchmark::kMillisecond);
    }
    RunAgainstPeers();
  }
  netTerm();
}

}  // namespace
