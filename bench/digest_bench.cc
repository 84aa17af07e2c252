// Digests of large and small messages, compared with OpenSSL.
#include <openssl/evp.h>

#include <vector>

#include "peer_ratio.h"
#include "system/digest/md5.h"
#include "system/digest/sha1.h"
#include "system/digest/sha256.h"

namespace {

template <auto digest>
void Ours(benchmark::State& state) {
  const std::vector<uint8_t> message(state.range(0), 7);
  uint8_t result[32];
  for (auto _ : state) {
    digest(message.data(), static_cast<uint32_t>(message.size()), result);
    benchmark::DoNotOptimize(result);
  }
  state.SetBytesProcessed(state.iterations() * state.range(0));
}

template <auto algorithm>
void Openssl(benchmark::State& state) {
  const std::vector<uint8_t> message(state.range(0), 7);
  uint8_t result[32];
  for (auto _ : state) {
    EVP_Digest(message.data(), message.size(), result, nullptr, algorithm(), nullptr);
    benchmark::DoNotOptimize(result);
  }
  state.SetBytesProcessed(state.iterations() * state.range(0));
}

constexpr int kLarge = 1 << 20;
constexpr int kSmall = 100;
BENCHMARK(Ours<kroSha256Digest>)->Name("ours/SHA-256 of 1 MiB")->Arg(kLarge);
BENCHMARK(Openssl<EVP_sha256>)->Name("OpenSSL/SHA-256 of 1 MiB")->Arg(kLarge);
BENCHMARK(Ours<kroSha1Digest>)->Name("ours/SHA-1 of 1 MiB")->Arg(kLarge);
BENCHMARK(Openssl<EVP_sha1>)->Name("OpenSSL/SHA-1 of 1 MiB")->Arg(kLarge);
BENCHMARK(Ours<kroMd5Digest>)->Name("ours/MD5 of 1 MiB")->Arg(kLarge);
BENCHMARK(Openssl<EVP_md5>)->Name("OpenSSL/MD5 of 1 MiB")->Arg(kLarge);
BENCHMARK(Ours<kroSha1Digest>)->Name("ours/SHA-1 of 100 bytes")->Arg(kSmall);
BENCHMARK(Openssl<EVP_sha1>)->Name("OpenSSL/SHA-1 of 100 bytes")->Arg(kSmall);

}  // namespace

int main(int argc, char** argv) { return RunAgainstPeers(argc, argv); }
