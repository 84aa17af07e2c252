// Tests of the blocking calls, from the interface to the servers and back.
#include <random>

#include "base/byte_writer.h"
#include "manager_fixture.h"
#include "platform/clock.h"
#include "support/output.h"
#include "yn_manager/service/operations.h"

namespace KroYnManager {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;

// Records the arguments of the four kinds of callback as text.
class Listener {
 public:
  Listener() {
    kroYnManagerHulAddBeforeSignoutCallback(
        -1,
        [](int32_t, const KroYnManagerBeforeSignoutArg* info, void* self) {
          Note(self,
               std::string("before ") + (info->access_token ? info->access_token->text : "-"));
        },
        this);
    kroYnManagerHulAddSigninStateCallback(
        -1, [](int32_t, auto state, void* self) { Note(self, "state " + std::to_string(state)); },
        this);
    kroYnManagerHulAddActiveSigninStateCallback(
        kFirstUserId,
        [](int32_t, auto state, void* self) { Note(self, "active " + std::to_string(state)); },
        this);
    const KroYnOnlineId id = OnlineId("Alice_00");
    kroYnManagerHulAddUserStateCallback(
        &id,
        [](const KroYnOnlineId* who, auto, void* self) {
          KroYnActiveSigninState state = {};
          kroYnManagerHulGetUserState(who, &state);
          Note(self, who->data + (" " + std::to_string(state)));
        },
        this);
  }
  std::vector<std::string> Heard() { return heard_.Rest(); }

 private:
  static void Note(void* self, const std::string& text) {
    static_cast<Listener*>(self)->heard_.Put(text);
  }
  Inbox<std::string> heard_;
};

std::string Refusal(int code, int status = 400) {
  return Response(status, R"({"error":"invalid_grant","error_code":)" + std::to_string(code) +
                              R"(,"error_description":"x"})");
}

std::string LongTokenAnswer(size_t length) {
  return R"({"access_token":")" + std::string(length, 't') +
         R"(","token_type":"bearer","expires_in":3600})";
}

// Returns a ticket of version 2.1 that holds just enough for its expiry to be read.
std::string Ticket(std::chrono::minutes life) {
  const auto expiry = std::chrono::system_clock::now().time_since_epoch() + life;
  std::string ticket(72, '\0');
  base::ByteWriter out{std::span(ticket)};
  const auto atom = [&](uint16_t type, uint16_t length) { out.Big<uint32_t>(type << 16 | length); };
  out.Big<uint32_t>(0x21010000);
  atom(0, 64);
  atom(0x3000, 60);
  atom(8, 20);
  for (int i = 0; i < 5; ++i) out.Big<uint32_t>(0);
  atom(1, 4);
  out.Big<uint32_t>(0);
  for (int i = 0; i < 2; ++i) {
    atom(7, 8);
    out.Big<uint64_t>(std::chrono::duration_cast<std::chrono::milliseconds>(expiry).count());
  }
  atom(2, 0);
  return ticket;
}

TEST_F(ManagerTest, TenThreadsGetOneTokenWithOneExchange) {
  Start();
  server_.Hold();
  std::vector<std::future<Fetched>> calls;
  for (int i = 0; i < 10; ++i) {
    const int32_t request = kroYnManagerHulCreateRequest();
    calls.push_back(FetchMeanwhile(request, 0));
    EXPECT_TRUE(AwaitQueued(request));
  }
  const std::string output = CapturedOutput([&] {
    server_.Release();
    for (auto& call : calls) call.wait();
  });
  for (auto& call : calls) EXPECT_EQ(call.get(), TokenOf(0));
  EXPECT_EQ(Fetch(0), TokenOf(0));
  EXPECT_THAT(output, testing::Not(testing::ContainsRegex("1111|Secret")));

  const auto requests = server_.Requests("YnManager-agent/1.0.0 libhttp/");
  ASSERT_EQ(requests.size(), 2u);
  EXPECT_THAT(requests[0], testing::StartsWith("POST /2.0/oauth/token "));
  EXPECT_THAT(requests[0],
              testing::EndsWith("\r\nscope=wek%3Aryx&grant_type=refresh_token&refresh_token=" +
                                Account(0).refresh_token +
                                "&client_id=4f2d8c61-0e3b-47a9-9c15-d7e2a08b36f4"
                                "&client_secret=ProductionSecret"));
  EXPECT_THAT(requests[1], testing::StartsWith("GET /vl/api/v1/users/me/info "));
  EXPECT_THAT(requests[1], HasSubstr("Authorization: Bearer " + AccessToken(0)));
}

TEST_F(ManagerTest, ATokenServesUntilTenMinutesBeforeItsEnd) {
  Start();
  Listener listener;
  server_.Answer(kTokenPath, Response(200, TokenAnswer(0, 600)));
  EXPECT_EQ(Fetch(0), TokenOf(0));
  server_.Answer(kTokenPath, "");
  for (int i = 0; i < 2; ++i) EXPECT_EQ(Fetch(0), TokenOf(0));
  EXPECT_EQ(server_.Count(kTokenPath), 2u);

  platform::PassTime(2900s);
  EXPECT_EQ(Cached(0), TokenOf(0));
  platform::PassTime(101s);
  EXPECT_EQ(Cached(0), Failure(0x80559b03));
  EXPECT_EQ(Fetch(0), TokenOf(0));
  EXPECT_EQ(server_.Count(kTokenPath), 3u);
  EXPECT_THAT(listener.Heard(), ElementsAre());
}

TEST_F(ManagerTest, WithoutTheNetworkClockEveryCallGetsANewToken) {
  MakeUsers(1, {{"NetworkTimeOffset", std::nullopt}});
  manager_.emplace();
  for (int i = 0; i < 2; ++i) EXPECT_EQ(Fetch(0), TokenOf(0));
  EXPECT_EQ(server_.Count(kTokenPath), 2u);
}

TEST_F(ManagerTest, TheAccountServerMayLearnOfATokenLate) {
  Start();
  server_.Answer(kInfoPath, Response(401));
  auto token = FetchMeanwhile(kroYnManagerHulCreateRequest(), 0);
  EXPECT_TRUE(server_.Await(kInfoPath, 1));
  server_.Answer(kInfoPath, "");
  EXPECT_TRUE(AwaitTimedWait(1ms, 5s));
  platform::PassTime(5s);
  EXPECT_EQ(token.get(), TokenOf(0));
  EXPECT_EQ(server_.Count(kTokenPath), 1u);
}

TEST_F(ManagerTest, ARefusedRefreshTokenSignsTheUserOut) {
  Start(2);
  Listener listener;
  server_.Answer(kTokenPath, Refusal(20));
  const int32_t request = kroYnManagerHulCreateRequest();
  EXPECT_EQ(FetchOn(request, 0), Failure(0x82e00014));
  KroYnManagerServerError error;
  ASSERT_EQ(kroYnManagerHulGetServerError(request, &error), 0);
  EXPECT_EQ(std::tie(error.is_error, error.http_status, error.code), std::tuple(1, 400, 20));
  EXPECT_STREQ(error.description, "x");
  EXPECT_THAT(listener.Heard(), ElementsAre("before -", "state 2", "active 2", "Alice_00 2"));
  EXPECT_EQ(Fetch(0), Failure(0x80550006));
  EXPECT_EQ(server_.Count(kTokenPath), 1u);

  server_.Answer(kTokenPath, "");
  EXPECT_EQ(Fetch(1), TokenOf(1));
  EXPECT_EQ(kroYnManagerHulSignout(kFirstUserId + 1), 0);
  EXPECT_THAT(listener.Heard(), ElementsAre("before " + AccessToken(1), "state 2"));
  EXPECT_EQ(Cached(1), Failure(0x80550006));
}

TEST_F(ManagerTest, TheKindOfRefusalDecidesWhetherAndHowTheUserIsSignedOut) {
  enum Effect { kNone, kTemporary, kFinal };
  const struct {
    const char* path;
    std::string response;
    uint32_t result;
    Effect effect;
  } kCases[] = {
      {kTokenPath, Response(503), 0x82e101f7, kNone},
      {kTokenPath, Response(410), 0x82e1019a, kNone},
      {kTokenPath, Response(410, R"({"error":"gone"})"), 0x82e1019a, kNone},
      {kTokenPath, Refusal(0x15, 410), 0x82e1019a, kFinal},
      {kTokenPath, Refusal(0x1b), 0x82e0001b, kFinal},
      {kTokenPath, Refusal(0x15), 0x82e00015, kTemporary},
      {kTokenPath, Response(400, R"({"error":"invalid_request"})"), 0x82e00000, kTemporary},
      {kTokenPath, Refusal(0x15, 500), 0x82e00015, kNone},
      {kTokenPath, Refusal(0x14, 429), 0x82e00014, kNone},
      {kInfoPath, Response(403, R"({"error":{"code":2105,"message":"x"}})"), 0x82000839,
       kTemporary},
      {kInfoPath, Response(502, R"({"error":{"code":2105,"message":"x"}})"), 0x82000839, kNone},
      {kInfoPath, Response(200, InfoAnswer(Account(99))), 0x80559b05, kNone},
      {kTokenPath, Response(200, LongTokenAnswer(256)), 0x80559b01, kNone},
  };
  Start(std::size(kCases));
  for (int user = 0; const auto& [path, response, result, effect] : kCases) {
    SCOPED_TRACE(response);
    server_.Answer(path, response);
    EXPECT_EQ(Fetch(user), Failure(result));
    server_.Answer(path, "");
    EXPECT_EQ(StatesOf(user), effect == kNone ? kSignedIn : kSignedOut);
    EXPECT_EQ(LoginSvc::GetInstance()->IsValidRefreshToken(kFirstUserId + user), effect != kFinal);
    EXPECT_EQ(Cached(user), Failure(effect == kNone ? 0x80559b03 : 0x80550006));
    EXPECT_EQ(Fetch(user), effect == kNone ? TokenOf(user) : Failure(0x80550006));
    ++user;
  }
}

TEST(RetryTest, ThoseWhoFailTogetherComeBackApart) {
  std::vector<platform::Deadline> attempts;
  for (int console = 0; console < 20; ++console) {
    Retry retry(1min);
    retry.Schedule();
    attempts.push_back(retry.due());
  }
  const auto [first, last] = std::ranges::minmax(attempts);
  EXPECT_GT(last - first, 3s);
}

TEST_F(ManagerTest, AUserWhoIsRefusedForNowIsSignedInAgainAfterLongerAndLongerPauses) {
  Start();
  const auto expect_sign_in_after = [&](std::chrono::seconds pause) {
    server_.Answer(kTokenPath, Refusal(0x15));
    EXPECT_EQ(Fetch(0), Failure(0x82e00015));
    EXPECT_EQ(StatesOf(0), kSignedOut);
    const std::chrono::seconds longest = pause * 3 / 2;
    EXPECT_TRUE(AwaitTimedWait(pause - 30s, longest));
    platform::PassTime(longest);
    EXPECT_TRUE(Eventually([&] { return StatesOf(0) == kSignedIn; }));
    server_.Answer(kTokenPath, "");
  };
  for (const auto pause : {1min, 2min, 4min, 8min, 16min, 32min, 60min, 60min}) {
    SCOPED_TRACE(pause.count());
    expect_sign_in_after(pause);
  }
  EXPECT_EQ(Fetch(0), TokenOf(0));
  platform::PassTime(1h);
  expect_sign_in_after(1min);
}

TEST_F(ManagerTest, ATokenThatTheServiceRefusesIsReplaced) {
  Start();
  EXPECT_EQ(Fetch(0), TokenOf(0));
  server_.Answer(kTokenPath, Response(200, TokenAnswer(50)));
  server_.Answer(kInfoPath, Response(200, InfoAnswer(Account(0))));
  const auto tokens_after = [&](auto pause, KroYnManagerTokenVerdict verdict, int token = 50) {
    platform::PassTime(pause);
    EXPECT_EQ(kroYnManagerHulReportHulToken(AccessToken(token).c_str(), verdict), 0);
    Fetch(0);
    return server_.Count(kTokenPath);
  };
  EXPECT_EQ(tokens_after(20s, KRO_YN_MANAGER_TOKEN_REFUSED, 0), 1u) << "it may not be known yet";
  EXPECT_EQ(tokens_after(10s, KRO_YN_MANAGER_TOKEN_REFUSED, 0), 2u);
  EXPECT_EQ(Fetch(0), TokenOf(50));
  EXPECT_EQ(tokens_after(0s, KRO_YN_MANAGER_TOKEN_REFUSED, 0), 2u)
      << "it has been replaced already";
  size_t tokens = 2;
  for (const auto pause : {30s, 60s, 120s, 240s, 480s, 600s, 600s}) {
    SCOPED_TRACE(pause.count());
    EXPECT_EQ(tokens_after(pause - 10s, KRO_YN_MANAGER_TOKEN_REFUSED), tokens)
        << "would hardly help";
    EXPECT_EQ(tokens_after(10s, KRO_YN_MANAGER_TOKEN_REFUSED), ++tokens);
  }
  for (int loss = 1; loss <= 3; ++loss) {
    for (const auto verdict : {KRO_YN_MANAGER_TOKEN_SUSPECTED, KRO_YN_MANAGER_TOKEN_REFUSED}) {
      EXPECT_EQ(tokens_after(0s, KRO_YN_MANAGER_TOKEN_ACCEPTED), tokens);
      EXPECT_EQ(tokens_after(0s, verdict), ++tokens) << "the last one has helped, but is lost";
    }
  }
  EXPECT_EQ(tokens_after(30s, KRO_YN_MANAGER_TOKEN_SUSPECTED), ++tokens);
  EXPECT_EQ(tokens_after(30s, KRO_YN_MANAGER_TOKEN_SUSPECTED), ++tokens);
  EXPECT_EQ(tokens_after(30s, KRO_YN_MANAGER_TOKEN_SUSPECTED), tokens)
      << "it may not be the reason";
  EXPECT_EQ(tokens_after(0s, KRO_YN_MANAGER_TOKEN_REFUSED), ++tokens) << "now it certainly is";
}

TEST_F(ManagerTest, TheCallbacksHearThatTheServiceHasRenamedAUser) {
  Start();
  static Inbox<std::string> names;
  kroYnManagerHulAddUserStateCallback(
      nullptr, [](const KroYnOnlineId* id, auto, void*) { names.Put(id->data); }, nullptr);
  lab::Account renamed = Account(0);
  renamed.online_id = "Alicia";
  server_.Answer(kInfoPath, Response(200, InfoAnswer(renamed)));
  EXPECT_EQ(Fetch(0), TokenOf(0));
  EXPECT_THAT(names.Rest(), ElementsAre("Alicia"));
}

// The update list comes over plain HTTP, so anybody along the route may have written it. It must
// not sign users out.
TEST_F(ManagerTest, AForcedUpdateRefusesTokensUntilTheListNoLongerAsksForIt) {
  server_.Answer(kListPath,
                 Response(200, UpdateList(R"(<force_update><system level0_system_version=)"
                                          R"("01.000.000" level1_system_version="01.700.000"/>)"
                                          "</force_update>")));
  Start();
  EXPECT_EQ(Fetch(0), Failure(0x8055000d));
  EXPECT_EQ(server_.Count(kTokenPath), 0u);
  EXPECT_EQ(StatesOf(0), kSignedIn);
  server_.Answer(kListPath, "");
  EXPECT_EQ(Fetch(0), TokenOf(0));
}

TEST_F(ManagerTest, CallsThatWaitBehindARefusalOrASignOutAskNoServer) {
  Start(2);
  for (const bool refused : {true, false}) {
    const int user = refused ? 0 : 1;
    const size_t before = server_.Count(kTokenPath);
    server_.Hold();
    auto running = FetchMeanwhile(kroYnManagerHulCreateRequest(), user);
    ASSERT_TRUE(server_.Await(kTokenPath, before + 1));
    std::vector<std::future<Fetched>> waiting;
    for (int i = 0; i < 3; ++i) {
      const int32_t request = kroYnManagerHulCreateRequest();
      waiting.push_back(FetchMeanwhile(request, user));
      EXPECT_TRUE(AwaitQueued(request));
    }
    if (refused) {
      server_.Answer(kTokenPath, Refusal(20));
    } else {
      EXPECT_EQ(kroYnManagerHulSignout(kFirstUserId + user), 0);
    }
    server_.Release();
    EXPECT_EQ(running.get(), Failure(refused ? 0x82e00014 : 0x80550006));
    for (auto& call : waiting) EXPECT_EQ(call.get(), Failure(0x80550006));
    EXPECT_EQ(server_.Count(kTokenPath), before + 1);
    server_.Answer(kTokenPath, "");
  }
}

TEST_F(ManagerTest, AnAbortEndsACallWhereverItIs) {
  Start();
  server_.Hold();
  int32_t requests[3];
  for (int32_t& request : requests) request = kroYnManagerHulCreateRequest();
  auto running = FetchMeanwhile(requests[0], 0);
  ASSERT_TRUE(server_.Await(kTokenPath));
  EXPECT_EQ(FetchOn(requests[0], 0), Failure(0x80559d03));
  auto waiting = FetchMeanwhile(requests[1], 0);
  ASSERT_TRUE(AwaitQueued(requests[1]));

  EXPECT_EQ(kroYnManagerHulAbortRequest(requests[2]), 0);
  EXPECT_EQ(FetchOn(requests[2], 0), Failure(0x80559b02)) << "aborted before the call";
  EXPECT_EQ(kroYnManagerHulAbortRequest(requests[1]), 0);
  EXPECT_EQ(waiting.get(), Failure(0x80559b02));
  EXPECT_EQ(kroYnManagerHulAbortRequest(requests[0]), 0);
  EXPECT_EQ(running.get(), Failure(0x80559b02));

  server_.Release();
  EXPECT_EQ(StatesOf(0), kSignedIn);
  EXPECT_EQ(Fetch(0), TokenOf(0));
}

TEST_F(ManagerTest, AnAbortAlsoEndsTheLookAtTheUpdateList) {
  Start();
  server_.Hold(kListPath);
  const int32_t request = kroYnManagerHulCreateRequest();
  auto call = FetchMeanwhile(request, 0);
  ASSERT_TRUE(server_.Await(kListPath));
  EXPECT_EQ(kroYnManagerHulAbortRequest(request), 0);
  EXPECT_EQ(call.wait_for(20s), std::future_status::ready);
  server_.Release();
  EXPECT_EQ(call.get(), Failure(0x80559b02));
}

TEST_F(ManagerTest, TheEndOfTheManagerEndsTheCallsInFlight) {
  Start(5);
  server_.Hold();
  std::vector<std::future<Fetched>> calls;
  for (int user = 0; user < 5; ++user) {
    const int32_t request = kroYnManagerHulCreateRequest();
    calls.push_back(FetchMeanwhile(request, user));
    EXPECT_TRUE(AwaitQueued(request));
  }
  EXPECT_EQ(BeginGetHulToken(NewOperation(), Id(0)), 0);
  ASSERT_TRUE(server_.Await(kTokenPath, 4));
  manager_.reset();
  for (auto& call : calls) EXPECT_EQ(call.get(), Failure(0x80559b02));
  EXPECT_EQ(NextOutcome(), 0x80559b02);

  server_.Release();
  manager_.emplace();
  EXPECT_EQ(Fetch(0), TokenOf(0));
}

TEST_F(ManagerTest, AbortsAndDeletionsInFlightLeaveNothingInTheHeap) {
  Start();
  server_.Answer(kTokenPath, Response(200, TokenAnswer(0, 600)));
  EXPECT_EQ(Fetch(0), TokenOf(0));
  const uint32_t idle = GetMemoryUse().now;
  std::minstd_rand random;
  for (int round = 0; round < 60; ++round) {
    const int32_t request = kroYnManagerHulCreateRequest();
    ASSERT_EQ(request, 0x10000001);
    auto call = FetchMeanwhile(request, 0);
    std::this_thread::sleep_for(std::chrono::microseconds(1 << random() % 13));
    if (round % 3 == 1) kroYnManagerHulAbortRequest(request);
    if (round % 3 == 2) kroYnManagerHulDeleteRequest(request);
    const Fetched fetched = call.get();
    if (round % 3 != 2) kroYnManagerHulDeleteRequest(request);
    ASSERT_TRUE(fetched == TokenOf(0) || (round % 3 != 0 && fetched == Failure(0x80559b02)) ||
                (round % 3 == 2 && fetched == Failure(0x80550002)))
        << testing::PrintToString(fetched);
  }
  // The last command is deleted just after its callback.
  EXPECT_TRUE(Eventually([&] { return GetMemoryUse().now <= idle; }));
}

TEST_F(ManagerTest, AHeapThatEndsAtAnyPointOfAFetchFailsThatFetchAlone) {
  Start();
  const uint32_t idle = GetMemoryUse().now;
  std::vector<void*> ballast;
  CapturedOutput([&] {
    while (void* block = _kroYnManagerDefaultMallocImpl(240)) ballast.push_back(block);
  });
  int failures = 0;
  for (Fetched fetched = {}; fetched != TokenOf(0); ++failures) {
    ASSERT_FALSE(ballast.empty());
    _kroYnManagerDefaultFreeImpl(ballast.back());
    ballast.pop_back();
    const int32_t request = kroYnManagerHulCreateRequest();
    fetched = request < 0 ? Failure(request) : FetchOn(request, 0);
    kroYnManagerHulDeleteRequest(request);
    ASSERT_EQ(StatesOf(0), kSignedIn);
    ASSERT_EQ(fetched.token, fetched.result == 0 ? AccessToken(0) : "untouched");
  }
  EXPECT_GT(failures, 10);
  std::ranges::for_each(ballast, _kroYnManagerDefaultFreeImpl);
  EXPECT_TRUE(Eventually([&] { return GetMemoryUse().now == idle; }));
}

TEST_F(ManagerTest, ThereAreSixtyFourRequestIds) {
  Start();
  for (int i = 0; i < 64; ++i) ASSERT_EQ(kroYnManagerHulCreateRequest(), 0x10000001 + i);
  EXPECT_EQ(Code(kroYnManagerHulCreateRequest()), 0x80559d05);
  EXPECT_EQ(kroYnManagerHulDeleteRequest(0x10000001), 0);
  EXPECT_EQ(Code(kroYnManagerHulDeleteRequest(0x10000001)), 0x80550002);
  EXPECT_EQ(FetchOn(0x10000001, 0), Failure(0x80550002));
  EXPECT_EQ(kroYnManagerHulCreateRequest(), 0x10000001);
}

TEST_F(ManagerTest, AnIdThatIsUsedAgainNeverGivesTheAnswerOfTheCallBefore) {
  Start(3);
  EXPECT_EQ(Fetch(1), TokenOf(1));
  server_.Hold();
  auto first = FetchMeanwhile(kroYnManagerHulCreateRequest(), 0);
  ASSERT_TRUE(server_.Await(kTokenPath, 2));
  const int32_t request = kroYnManagerHulCreateRequest();
  auto from_the_cache = FetchMeanwhile(request, 0);
  ASSERT_TRUE(AwaitQueued(request));
  server_.Release();
  EXPECT_EQ(from_the_cache.get(), TokenOf(0));

  EXPECT_EQ(FetchOn(request, 1), TokenOf(1));
  EXPECT_EQ(FetchOn(request, 2), Failure(0x80559b00)) << "it has been to a worker for another";

  server_.Answer(kTokenPath, Response(200, TokenAnswer(50)));
  server_.Answer(kInfoPath, Response(200, InfoAnswer(Account(0))));
  EXPECT_EQ(FetchOn(request, 0, kroYnManagerHulUpdateHulToken), TokenOf(50));
  EXPECT_EQ(Cached(0), TokenOf(50));
}

TEST_F(ManagerTest, SixteenUsersGetTheirOwnTokensFourAtATime) {
  Start(16);
  server_.Hold();
  std::vector<std::future<Fetched>> calls;
  for (int user = 0; user < 16; ++user) {
    const int32_t request = kroYnManagerHulCreateRequest();
    calls.push_back(FetchMeanwhile(request, user));
    EXPECT_TRUE(AwaitQueued(request));
  }
  EXPECT_TRUE(server_.Await(kTokenPath, 4));
  EXPECT_EQ(server_.Count(kTokenPath), 4u);
  EXPECT_EQ(Cached(0), Failure(0x80559b03)) << "no exchange keeps a query waiting";
  server_.Release();
  for (int user = 0; user < 16; ++user) EXPECT_EQ(calls[user].get(), TokenOf(user));
}

TEST_F(ManagerTest, ACallThatWaitsBehindATokenFetchGetsTheAccountThatCameWithIt) {
  lab::Account child = Account(0);
  child.sub_account = true;
  server_.Answer(kInfoPath, Response(200, InfoAnswer(child)));
  Start();
  const KroYnOnlineId id = Id(0);
  int8_t age = 0;
  std::array<uint8_t, 3> bytes = {9, 9, 9};
  auto* const info = reinterpret_cast<KroYnParentalControlInfo*>(bytes.data());
  EXPECT_EQ(Code(kroYnManagerHulGetParentalControlInfoNB(&id, &age, info)), 0x80559b0a);
  EXPECT_EQ(kroYnManagerHulGetParentalControlFlag(&id, info), 0);
  EXPECT_THAT(bytes, ElementsAre(0, 0, 0));

  server_.Hold();
  auto token = FetchMeanwhile(kroYnManagerHulCreateRequest(), 0);
  ASSERT_TRUE(server_.Await(kTokenPath));
  const int32_t request = kroYnManagerHulCreateRequest();
  auto parental = std::async(std::launch::async, kroYnManagerHulGetParentalControlInfo, request,
                             &id, &age, info);
  ASSERT_TRUE(AwaitQueued(request));
  server_.Release();
  EXPECT_EQ(parental.get(), 0);
  EXPECT_EQ(age, 30);
  EXPECT_THAT(bytes, ElementsAre(0, 0, 1));

  bytes = {};
  EXPECT_EQ(kroYnManagerHulGetParentalControlFlag(&id, info), 0);
  EXPECT_THAT(bytes, ElementsAre(0, 0, 1));
  KroYnLanguageCode language;
  EXPECT_EQ(kroYnManagerHulGetAccountLanguage(request, &id, &language), 0);
  EXPECT_STREQ(language.text, "fr");
  EXPECT_EQ(server_.Count(kTokenPath), 1u);

  LoginSvc::GetInstance()->ClearParentalControlInfoSubAccount();
  EXPECT_EQ(Cached(0), Failure(0x80559b03));
}

TEST_F(ManagerTest, ATicketBringsATokenIfItHasToAndIsCachedWhileItLasts) {
  const std::string ticket = Ticket(30min);
  server_.Answer(kTicketPath, Response(200, ticket, "X-YN-Status: OK\r\n"));
  Start();
  const KroYnId id = {Id(0), {}, {}, 1, {}};
  const int32_t request = kroYnManagerHulCreateRequest();
  std::string buffer(ticket.size(), '\0');
  uint32_t size = 0;
  EXPECT_EQ(kroYnManagerHulGetTicket(request, &id, nullptr, &size), 0);
  EXPECT_EQ(size, ticket.size());
  EXPECT_EQ(Cached(0), TokenOf(0));
  EXPECT_EQ(kroYnManagerHulGetTicket(request, &id, buffer.data(), &size), 0);
  EXPECT_EQ(buffer, ticket);
  --size;
  EXPECT_EQ(Code(kroYnManagerHulGetTicketNB(&id, buffer.data(), &size)), 0x80550005);
  EXPECT_EQ(kroYnManagerHulGetTicketNB(&id, buffer.data(), &size), 0);
  EXPECT_EQ(server_.Count(kTicketPath), 1u);

  platform::PassTime(21min);
  EXPECT_EQ(Code(kroYnManagerHulGetTicketNB(&id, buffer.data(), &size)), 0x80559b03);
  EXPECT_EQ(kroYnManagerHulGetTicket(request, &id, buffer.data(), &size), 0);
  EXPECT_EQ(server_.Count(kTicketPath), 2u);
  EXPECT_EQ(server_.Count(kTokenPath), 1u);
}

TEST_F(ManagerTest, CodesAndWebTokensAreNotCachedAndTheirRefusalSignsNobodyOut) {
  Start();
  const KroYnOnlineId id = Id(0);
  const int32_t request = kroYnManagerHulCreateRequest();
  const KroYnClientId client = {"client", {}};
  KroYnAuthorizationCode code = {};
  server_.Answer(kAuthorizePath, Refusal(20));
  EXPECT_EQ(Code(kroYnManagerHulGetAuthorizationCode(request, &id, &client, "a:b", nullptr, &code)),
            0x82e00014);
  EXPECT_EQ(StatesOf(0), kSignedIn);

  server_.Answer(kAuthorizePath,
                 Response(302, "", "Location: a://b/?code=c0de\r\nX-YN-GRANT-CODE: c0de\r\n"));
  EXPECT_EQ(kroYnManagerHulGetAuthorizationCode(request, &id, &client, "a:b", "s", &code), 0);
  EXPECT_STREQ(code.text, "c0de");
  EXPECT_THAT(server_.Requests(kAuthorizePath).back(), HasSubstr("scope=s&"));

  LoginSvc::GetInstance()->TemporarySignout(kFirstUserId);
  EXPECT_EQ(FetchOn(request, 0, kroYnManagerHulGetWebAppToken), TokenOf(0));
  EXPECT_EQ(StatesOf(0), kSignedOut);
}

}  // namespace
}  // namespace KroYnManager
