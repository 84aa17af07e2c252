// The account manager with sixteen users and the lab's online service: compares its cached answers
// with a hash table under a mutex, and a new token with libcurl making the same two requests. Also
// prints the peak of the manager's heap. The ratios are those of processor time.
#include <future>
#include <list>
#include <mutex>
#include <unordered_map>

#include "curl_token_client.h"
#include "lab/online_service.h"
#include "peer_ratio.h"
#include "support/running_manager.h"
#include "yn_manager/data/memory.h"

namespace {

constexpr int kUsers = 16;

void Check(bool good) {
  if (!good) throw std::runtime_error("a call has failed");
}

// Anna comes last, so she takes longest to find. The server takes all others for Ben, which the
// manager notices only when their exchange is over.
lab::Account AccountOf(int user) {
  if (user == kUsers - 1) return Anna();
  return {1u + user, "User_" + std::to_string(user), "", lab::kBensRefreshToken};
}

struct Tokens {
  KroYnAccessToken access;
  KroYnIdToken id;
};

int32_t Fetch(auto get, int32_t request, const KroYnOnlineId& online_id) {
  Tokens tokens;
  return get(request, &online_id, &tokens.access, &tokens.id);
}

// Asks for a new token on a thread of its own. The destructor aborts the request.
class Exchange {
 public:
  explicit Exchange(int user)
      : result_(std::async(std::launch::async, [this, user] {
          return Fetch(kroYnManagerHulUpdateHulToken, request_,
                       OnlineId(AccountOf(user).online_id));
        })) {}
  ~Exchange() { kroYnManagerHulDeleteRequest(request_); }
  int32_t Wait() { return result_.get(); }

 private:
  const int32_t request_ = kroYnManagerHulCreateRequest();
  std::future<int32_t> result_;
};

const KroYnOnlineId kAnna = OnlineId("Anna");
lab::OnlineService* service;

void LookUp(benchmark::State& state) {
  int32_t user_id;
  for (auto _ : state) Check(kroYnManagerHulOnlineId2UserId(&kAnna, &user_id) == 0);
}

// Gets the token in the same way as a web request that needs it: with a request id of its own.
void CachedToken(benchmark::State& state) {
  for (auto _ : state) {
    const int32_t request = kroYnManagerHulCreateRequest();
    Check(Fetch(kroYnManagerHulGetHulToken, request, kAnna) == 0);
    kroYnManagerHulDeleteRequest(request);
  }
}

void CachedTokenWhileFourExchangesHang(benchmark::State& state) {
  service->Misbehave("token", "silence");
  const size_t before = service->Requests("token").size();
  const Exchange hanging[] = {Exchange(0), Exchange(1), Exchange(2), Exchange(3)};
  service->Await("token", before + 4);
  CachedToken(state);
  service->Behave();
}

template <typename Value>
void HashTable(benchmark::State& state) {
  std::unordered_map<std::string, Value> table;
  for (int user = 0; user < kUsers; ++user) table[AccountOf(user).online_id] = {};
  std::mutex mutex;
  for (auto _ : state) {
    std::lock_guard hold(mutex);
    Value value = table.at(kAnna.data);
    benchmark::DoNotOptimize(value);
  }
}

void NewToken(benchmark::State& state) {
  const int32_t request = kroYnManagerHulCreateRequest();
  for (auto _ : state) Check(Fetch(kroYnManagerHulUpdateHulToken, request, kAnna) == 0);
  kroYnManagerHulDeleteRequest(request);
}

void NewTokenByCurl(benchmark::State& state) {
  CurlTokenClient curl;
  for (auto _ : state) Check(curl.NewToken());
}

BENCHMARK(LookUp)->Name("ours/user look-up");
BENCHMARK(HashTable<int32_t>)->Name("a hash table under a mutex/user look-up");
BENCHMARK(CachedToken)->Name("ours/request for a cached token");
BENCHMARK(HashTable<Tokens>)->Name("a hash table under a mutex/request for a cached token");
// Here the peer is our own code without such exchanges.
BENCHMARK(CachedTokenWhileFourExchangesHang)
    ->Name("ours/cached token while four exchanges hang")
    ->Iterations(200'000);
BENCHMARK(CachedToken)
    ->Name("ours without them/cached token while four exchanges hang")
    ->Iterations(200'000);
BENCHMARK(NewToken)->Name("ours/new token")->MeasureProcessCPUTime()->Iterations(200);
BENCHMARK(NewTokenByCurl)->Name("libcurl/new token")->MeasureProcessCPUTime()->Iterations(200);

void PrintHeapPeak() {
  const uint32_t idle = KroYnManager::GetMemoryUse().now;
  std::list<Exchange> exchanges;
  for (int user = 0; user < kUsers; ++user) exchanges.emplace_back(user);
  for (Exchange& exchange : exchanges) {
    const int32_t result = exchange.Wait();
    Check(result == 0 || result == KRO_YN_MANAGER_ERROR_OTHER_ACCOUNT);
  }
  printf("Heap with %d users: %u bytes when idle, at most %u when all ask at once\n", kUsers, idle,
         KroYnManager::GetMemoryUse().peak);
}

// This is a test only because the lab's `main` runs tests inside the lab's network.
TEST(AccountManager, Benchmarks) {
  const TestDevice device(lab::OnlineDeviceConf());
  lab::OnlineService online;
  service = &online;
  lab::PlugIn(device.folder());
  std::vector<lab::Account> accounts;
  for (int user = 0; user < kUsers; ++user) accounts.push_back(AccountOf(user));
  MakeSignedInDevice(device, accounts);
  const RunningManager manager;
  PrintHeapPeak();
  RunAgainstPeers();
}

}  // namespace
