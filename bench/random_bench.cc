// Filling an array with random numbers, compared with the standard library's generator of the same
// family.
#include <random>
#include <vector>

#include "peer_ratio.h"
#include "system/digest/sfmt19937.h"

namespace {

// Fills 65,536 numbers of 64 bits in each iteration. Sfmt fills the array with one call, while
// MersenneTwister draws number by number. Seeding and allocation come before the loops and aren't
// timed.
constexpr size_t kNumbers = 1 << 16;

void Sfmt(benchmark::State& state) {
  KroSfmt19937 generator;
  kroSfmt19937InitGenRand(&generator, 1);
  std::vector<uint64_t> numbers(kNumbers);
  for (auto _ : state) {
    kroSfmt19937FillArray64(&generator, numbers.data(), kNumbers);
    // Together with ClobberMemory this makes the compiler treat the numbers as read, so it can't
    // drop the writes.
    benchmark::DoNotOptimize(numbers.data());
    benchmark::ClobberMemory();
  }
}
BENCHMARK(Sfmt)->Name("ours/random numbers, 512 KiB");

void MersenneTwister(benchmark::State& state) {
  std::mt19937_64 generator(1);
  std::vector<uint64_t> numbers(kNumbers);
  for (auto _ : state) {
    for (uint64_t& number : numbers) number = generator();
    benchmark::DoNotOptimize(numbers.data());
    benchmark::ClobberMemory();
  }
}
BENCHMARK(MersenneTwister)->Name("the standard library/random numbers, 512 KiB");

}  // namespace

int main(int argc, char** argv) { return RunAgainstPeers(argc, argv); }
