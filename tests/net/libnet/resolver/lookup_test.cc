// Tests which servers a lookup asks, and in which order, if some of them misbehave.
#include <gtest/gtest.h>

#include <chrono>
#include <optional>
#include <set>

#include "net/libnet/random.h"
#include "platform/clock.h"
#include "resolver_fixture.h"
#include "scripted_server.h"
#include "support/first_addresses.h"

namespace {

using namespace dns_bytes;
using namespace std::chrono_literals;
using Script = ScriptedServer::Script;

Script ReplyCode(int code) {
  return [code](const ServedQuery& query) { query.Send(query.With({}, kReply + code)); };
}

// Stays silent for longer than any attempt lasts. The empty message only wakes the resolver.
void TakeForever(const ServedQuery& query) {
  platform::PassTime(1h);
  query.Send("");
}

// Answers over UDP with the address 1.2.3.9, marked as truncated.
Script TruncateOr(Script over_tcp) {
  return [over_tcp](const ServedQuery& query) {
    query.tcp ? over_tcp(query) : query.Send(query.With({Address(9)}, kReply + kTruncated));
  };
}

class LookupTest : public EitherWayFixture {
 protected:
  QueryLog log_;
};
IN_EITHER_WAY(LookupTest);

TEST_P(LookupTest, SomeNamesNeedNoServer) {
  EXPECT_EQ(Resolve("localhost"), "127.0.0.1");
  EXPECT_EQ(Resolve("localhost."), "127.0.0.1");
  EXPECT_EQ(Resolve("10.0.0.1"), "10.0.0.1");
  EXPECT_EQ(NameOf(net::Ipv4(127, 0, 0, 1), 10), "localhost");
  EXPECT_EQ(NameOf(net::Ipv4(127, 0, 0, 1), 9), "804101de");
  EXPECT_EQ(Resolve("a.lab"), "804101e1");

  UseServers(1);
  ScriptedServer server(1, &log_, Answer);
  EXPECT_EQ(Resolve("LOCALHOST"), "1.2.3.4");
  EXPECT_EQ(Resolve("10.1"), "1.2.3.4");
  EXPECT_EQ(Resolve("10.0.0.1", 0, KRO_NET_RESOLVER_START_NTOA_DISABLE_IPADDRESS), "1.2.3.4");
}

TEST_P(LookupTest, WhoIsAskedAfterWhatReply) {
  UseServers(1, 2);
  const struct {
    Script first, second;  // none: the port is closed
    const char* result;
    const char* asked;
    const char* asked_next_time;
  } kCases[] = {
      {ReplyCode(3), Answer, "804101e6", "1u", "1u"},
      {ReplyCode(2), ReplyCode(3), "804101e6", "1u 2u", "1u 2u"},
      {ReplyCode(2), ReplyCode(2), "804101e5", "1u 2u 1u 2u 1u 2u", "1u 2u 1u 2u 1u 2u"},
      {nullptr, nullptr, "8041013d", "", ""},
      {nullptr, ReplyCode(2), "8041013d", "2u", "2u"},
      {ReplyCode(2), Answer, "1.2.3.4", "1u 2u", "2u"},
      // From here on the second server is asked first, because it has answered last.
      {TakeForever, TakeForever, "804101e2", "2u 1u 2u 1u 2u", "1u 2u 1u 2u 1u 2u"},
      {ReplyCode(5), ReplyCode(4), "804101e7", "1u 2u 1u 2u 1u 2u", "1u 2u 1u 2u 1u 2u"},
      {ReplyCode(5), Answer, "1.2.3.4", "1u 2u", "2u"},
      {Answer, TakeForever, "1.2.3.4", "2u 1u", "1u"},
  };
  for (const auto& expected : kCases) {
    SCOPED_TRACE(&expected - kCases);
    std::optional<ScriptedServer> first, second;
    if (expected.first) first.emplace(1, &log_, expected.first);
    if (expected.second) second.emplace(2, &log_, expected.second);
    for (const char* asked : {expected.asked, expected.asked_next_time}) {
      EXPECT_EQ(Resolve("a.lab", 2), expected.result);
      EXPECT_EQ(log_.Take(), asked);
    }
  }
}

TEST_P(LookupTest, PrefersAddressesWhoseServersAreOfUse) {
  using enum net::Rating;
  UseServers(1);
  ScriptedServer server(1, &log_, [](const ServedQuery& query) {
    query.Send(query.With({Address(1, 3600), Address(2, 3600), Address(3, 3600)}));
  });
  const auto found = [] { return FirstAddresses("a.lab"); };
  const auto rate = [](const char* host, KroNetInAddr address, net::Rating rating) {
    net::HostAddresses addresses(address);
    addresses.set_host(host);
    net::RateServer(addresses.current_server(), rating);
  };
  const KroNetInAddr one = net::Ipv4(1, 2, 3, 1), two = net::Ipv4(1, 2, 3, 2),
                     three = net::Ipv4(1, 2, 3, 3);
  const std::set all = {one, two, three};
  EXPECT_EQ(found(), all);
  rate("a.lab", one, kUseless);
  EXPECT_EQ(found(), (std::set{two, three}));
  EXPECT_EQ(FirstAddresses("b.lab"), found()) << "it may be of no use for other hosts either";
  rate("b.lab", one, kUseful);
  EXPECT_EQ(FirstAddresses("b.lab"), all);
  EXPECT_EQ(found(), (std::set{two, three})) << "it may work for the other host only";
  rate("b.lab", two, kUseless);
  rate("b.lab", three, kUseless);
  EXPECT_EQ(found(), (std::set{two, three})) << "they may work for this host";
  rate("a.lab", two, kNoHandshake);
  rate("a.lab", three, kNoHandshake);
  EXPECT_EQ(found(), std::set{one});
  rate("a.lab", one, kNoHandshake);
  EXPECT_EQ(found(), all);
  rate("a.lab", two, kDoubtful);
  EXPECT_EQ(found(), std::set{two});
  EXPECT_EQ(Resolve("a.lab"), "1.2.3.1") << "who asks for one address always gets the first";
  platform::PassTime(10min);
  EXPECT_EQ(found(), all);
  rate("a.lab", one, kUseless);
  UseServers(1, 2);
  EXPECT_EQ(found(), all) << "in another network it may be of use";
}

TEST_P(LookupTest, AUselessAddressMayBeTheSecondServersFault) {
  UseServers(1, 2);
  ScriptedServer first(1, &log_, ReplyCode(2));
  ScriptedServer second(2, &log_, Answer);
  EXPECT_EQ(Resolve("a.lab"), "1.2.3.4");
  net::RateServer({net::Ipv4(1, 2, 3, 4)}, net::Rating::kUseless);
  EXPECT_EQ(Resolve("a.lab"), "1.2.3.4");
  EXPECT_EQ(log_.Take(), "1u 2u 1u 2u");
}

TEST_P(LookupTest, ASilentServerIsLeftWhenItsTimeIsOver) {
  UseServers(1, 2);
  ScriptedServer first(1, &log_, BeSilent);
  ScriptedServer second(2, &log_, Answer);
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(Resolve("a.lab", 0, 0, 0), "1.2.3.4");
  EXPECT_GE(std::chrono::steady_clock::now() - start, 2s);
  EXPECT_TRUE(log_.Take().starts_with("1u 2u"));
}

TEST_P(LookupTest, AServerOutOfReach) {
  ScriptedServer first(1, &log_, ReplyCode(2));
  {
    ScriptedServer second(2, &log_, Answer);
    UseServers(1, 2);
    EXPECT_EQ(Resolve("a.lab"), "1.2.3.4");
  }
  const KroNetDnsInfo unreachable = {{net::Ipv4(127, 0, 0, 1), net::Ipv4(192, 0, 2, 1)}};
  kroNetSetDnsInfoToKernel(&unreachable, 0);
  log_.Take();
  EXPECT_EQ(Resolve("a.lab"), "80410133");
  EXPECT_EQ(log_.Take(), "1u");
  EXPECT_EQ(Resolve("a.lab"), "80410133");
  EXPECT_EQ(log_.Take(), "1u 1u") << "lookups don't begin with the unreachable one";
}

TEST_P(LookupTest, ListensOnAfterWhatCannotBeUsed) {
  UseServers(1);
  ScriptedServer server(1, &log_, [](const ServedQuery& query) {
    const std::string wrong = query.With({Address(66)});
    for (size_t size = 0; size < wrong.size(); ++size) query.Send(wrong.substr(0, size));
    query.Send(static_cast<char>(~wrong[0]) + wrong.substr(1));
    query.Send(std::string(wrong).replace(13, 1, "b"));
    query.Send(query.With({Record("\xff\xff", kA, "\6\6\6\6")}));
    query.Send(query.With({}));
    Answer(query);
  });
  EXPECT_EQ(Resolve("a.lab"), "1.2.3.4");
  EXPECT_EQ(log_.Take(), "1u");
}

TEST_P(LookupTest, AnAnswerWithoutAnAddressCostsAllRounds) {
  UseServers(1);
  ScriptedServer server(1, &log_, [](const ServedQuery& query) {
    platform::PassTime(1h);
    query.Send(query.With({Record(kAskedName, kTxt, "\2hi")}));
  });
  EXPECT_EQ(Resolve("a.lab", 40), "804101e2");
  EXPECT_EQ(log_.Take().size(), 41 * 3 - 1);
}

TEST_P(LookupTest, ALateAnswerStillCountsAndTheNextLookupHasAnotherId) {
  UseServers(1);
  std::vector<ServedQuery> queries;
  {
    ScriptedServer server(1, &log_, [&queries](const ServedQuery& query) {
      queries.push_back(query);
      queries.size() == 1 ? TakeForever(query) : Answer(queries.size() == 2 ? queries[0] : query);
    });
    EXPECT_EQ(Resolve("a.lab"), "1.2.3.4");
    EXPECT_EQ(Resolve("a.lab."), "1.2.3.4");
  }
  ASSERT_EQ(queries.size(), 3u);
  EXPECT_NE(queries[2].bytes, queries[0].bytes);
  EXPECT_EQ(queries[2].bytes.substr(2), queries[0].bytes.substr(2));
}

TEST_P(LookupTest, WhoKnowsTheOtherRandomNumbersCannotTellTheId) {
  UseServers(1);
  std::set<std::string> ids;
  for (int i = 0; i < 5; ++i) {
    {
      base::Lock hold(net::library_lock);
      net::libnet_random_initialize(1);
    }
    const ScriptedServer server(1, &log_, [&](const ServedQuery& query) {
      ids.insert(query.bytes.substr(0, 2));
      Answer(query);
    });
    EXPECT_EQ(Resolve("a.lab"), "1.2.3.4");
  }
  EXPECT_GT(ids.size(), 2u);
}

TEST_P(LookupTest, WhatBecomesOfATruncatedAnswer) {
  UseServers(1);
  const auto sending = [](std::string bytes, bool hang_up = false) -> Script {
    return [=](const ServedQuery& query) {
      query.SendRaw(bytes);
      if (hang_up) query.HangUp();
    };
  };
  const std::string good = Message(1, kReply, Asking("a.lab"), {Address()});
  const std::string truncated = Message(1, kReply + kTruncated, Asking("a.lab"), {Address(8)});
  const Script bytewise = [&good](const ServedQuery& query) {
    EXPECT_EQ(query.bytes.substr(2),
              Message(0, 0x100, Asking("a.lab"), {}, {kOptionsRecord}).substr(2));
    for (char byte : Word(0) + Word(2) + "??" + Word(good.size()) + good) {
      query.SendRaw({byte});
      std::this_thread::sleep_for(1ms);
    }
  };
  const struct {
    Script over_tcp;  // none: the port is closed
    const char* result;
    const char* asked;
  } kCases[] = {
      {bytewise, "1.2.3.4", "1u 1t"},
      {sending(Word(768) + good + std::string(768 - good.size(), '\0')), "1.2.3.4", "1u 1t"},
      {ReplyCode(3), "804101e6", "1u 1t"},
      {TakeForever, "804101e2", "1u 1t 1t"},
      {nullptr, "1.2.3.9", "1u 1u"},
      {sending("", true), "1.2.3.9", "1u 1t 1u"},
      {sending(Word(good.size()) + good.substr(0, 20), true), "1.2.3.9", "1u 1t 1u"},
      {sending(Word(769)), "1.2.3.9", "1u 1t 1u"},
      {sending(Word(good.size() - 1) + good), "1.2.3.9", "1u 1t 1u"},
      {sending(Word(truncated.size()) + truncated), "1.2.3.9", "1u 1t 1u"},
  };
  for (const auto& expected : kCases) {
    SCOPED_TRACE(&expected - kCases);
    ScriptedServer server(1, &log_, TruncateOr(expected.over_tcp), expected.over_tcp != nullptr);
    EXPECT_EQ(Resolve("a.lab", 1), expected.result);
    EXPECT_EQ(log_.Take(), expected.asked);
  }
}

TEST_P(LookupTest, TcpIsTriedWhenTheAttemptsLeftOutComeToSixSeconds) {
  UseServers(1, 2);
  {
    ScriptedServer first(1, &log_, TruncateOr(BeSilent));
    ScriptedServer second(2, &log_, Answer);
    EXPECT_EQ(Resolve("a.lab", 1, 0, 5'999'999), "1.2.3.4");
    EXPECT_EQ(log_.Take(), "1u 2t");
  }
  // Truncated in the very last attempt, which is too short.
  ScriptedServer first(1, &log_, TakeForever);
  ScriptedServer second(2, &log_, [count = 0](const ServedQuery& query) mutable {
    (++count == 1 ? Script(TakeForever) : TruncateOr(Answer))(query);
  });
  EXPECT_EQ(Resolve("a.lab", 1, 0, 5'999'999), "804101df");
  EXPECT_EQ(log_.Take(), "2u 1u 2u");
}

TEST_P(LookupTest, TheCacheKnowsAServerAndForgetsWhenTheServersChange) {
  const Script answer = [](const ServedQuery& query) { query.Send(query.With({Address(4, 600)})); };
  ScriptedServer first(1, &log_, answer);
  ScriptedServer second(2, &log_, answer);
  const auto asked = [this] {
    EXPECT_EQ(Resolve("a.lab"), "1.2.3.4");
    return log_.Take();
  };
  UseServers(1);
  EXPECT_EQ(asked(), "1u");
  const KroNetDnsInfo other = {{net::Ipv4(127, 0, 0, 2)}};
  kroNetSetDnsInfo(&other, 0);
  EXPECT_EQ(asked(), "2u");
  kroNetSetDnsInfo(nullptr, 0);
  EXPECT_EQ(asked(), "");

  platform::SetRealTime({4'000'000'000, 0});
  EXPECT_EQ(asked(), "") << "the time of day ages nothing";
  platform::SetRealTime({1000, 0});
  platform::PassTime(600s);
  EXPECT_EQ(asked(), "1u") << "and keeps nothing young";

  UseServers(1, 2);
  EXPECT_EQ(asked(), "1u");
}

}  // namespace
