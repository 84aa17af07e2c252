// The bitmap of a package of 100 GB: compares a commit with writing and syncing the same bytes
// twice, and a game's query about 1,000 chunks with a bare count of the same bits.
#include <fcntl.h>
#include <unistd.h>

#include <bit>
#include <numeric>

#include "dreb/base/base_fixture.h"
#include "dreb/fennox/fennox_ut.h"
#include "lab/sample_package.h"
#include "peer_ratio.h"

namespace {

constexpr uint64_t kChunks = 1000;
constexpr uint64_t kMchunks = 8000;
constexpr uint64_t kMchunkSize = 191 * kPackageBlock;
constexpr uint64_t kPackageSize = kMchunks * kMchunkSize;

std::string LargeTable() {
  constexpr uint32_t kIds = 0x8000, kRanges = 0x10000, kScenario = 0x30000;
  std::string table = SampleChunkTable();
  table.resize(kScenario + 32);
  table.replace(kScenario, 32, table, 0x1e0, 32);
  const auto put = [&](size_t at, std::initializer_list<uint64_t> words) {
    base::ByteWriter out = WriterAt(table, at);
    for (const uint64_t word : words) out.Little<uint64_t>(word);
  };
  put(8, {kChunks << 16 | kMchunks << 32 | 1ull << 48, table.size()});
  put(0xc8, {kIds | 2 * kMchunks << 32, 0, kRanges, kScenario});
  for (uint64_t id = 0; id < kChunks; ++id) put(0x100 + 32 * id, {0x30080, 8ull << 48, 1, 16 * id});
  for (uint64_t id = 0; id < kMchunks; ++id) {
    WriterAt(table, kIds + 2 * id).Little<uint16_t>(id);
    put(kRanges + 16 * id, {id * kMchunkSize, kMchunkSize});
  }
  return table;
}

// A package with nothing to force to the disk.
struct NoPackage : oru::OruOutputStream {
  int32_t Sync() override { return 0; }
};

void Commit(benchmark::State& state, oru::OruFennoxBitmap* bitmap) {
  NoPackage package;
  static uint64_t next = 0;
  for (auto _ : state) {
    bitmap->enableBlock(next++ * kPackageBlock, kPackageBlock);
    if (bitmap->commit(package) != 0) state.SkipWithError("is not committed");
  }
}

void PlainCommit(benchmark::State& state, std::filesystem::path path) {
  const std::string image = ReadFile(path);
  for (auto _ : state) {
    for (const char* ending : {".1", ".2"}) {
      const base::Descriptor file(open((path.string() + ending).c_str(), O_WRONLY | O_CREAT, 0600));
      if (write(file.get(), image.data(), image.size()) < 0 || fsync(file.get()) != 0) {
        state.SkipWithError("is not written");
      }
    }
  }
}

void Progress(benchmark::State& state, const oru::OruFennoxBitmap* bitmap) {
  oru::OruFennoxChunkResolver table;
  table.initialize(base::AsBytes(LargeTable()));
  oru::OruFennoxIdList ids(kChunks);
  std::iota(ids.begin(), ids.end(), 0);
  for (auto _ : state) {
    uint64_t installed = 0, total = 0;
    oru::OruFennoxUT::ReflectProgress(ids, table, *bitmap, installed, total);
    if (total != kPackageSize) state.SkipWithError("counts wrongly");
  }
}

// Counts the wanted blocks and those that are present, as the query has to, but with masks that
// exist already.
void BareCount(benchmark::State& state) {
  std::vector<uint64_t> wanted(kPackageSize / kPackageBlock / 64, ~0ull), present = wanted;
  for (auto _ : state) {
    uint64_t count = 0;
    benchmark::DoNotOptimize(wanted.data());
    for (size_t i = 0; i < wanted.size(); ++i) {
      count += std::popcount(wanted[i]) + std::popcount(wanted[i] & present[i]);
    }
    benchmark::DoNotOptimize(count);
  }
}

}  // namespace

int main(int argc, char** argv) {
  const TestDevice device;
  const EngineBase engine(device);
  oru::OruFennoxBitmap bitmap;
  oru::OruFennoxBitmap::Create({.path = "/user/a.fbm", .package_size = kPackageSize});
  if (bitmap.open("/user/a.fbm") != 0) return 1;
  benchmark::RegisterBenchmark("ours/bitmap commit", Commit, &bitmap)->Iterations(200);
  benchmark::RegisterBenchmark("bare writes/bitmap commit", PlainCommit,
                               device.user_partition() / "a.fbm")
      ->Iterations(200);
  benchmark::RegisterBenchmark("ours/progress query", Progress, &bitmap);
  benchmark::RegisterBenchmark("a bare count of bits/progress query", BareCount);
  return RunAgainstPeers(argc, argv);
}
