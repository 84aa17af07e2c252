#include "net/libnet/resolver/dns_message.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "dns_bytes.h"
#include "net/libnet/started.h"

namespace net::dns {
namespace {

using namespace dns_bytes;

constexpr uint16_t kId = 0x1234;
const Question kQuestion = {*Name::OfHost("www.lab"), RecordType::kAddress, kId};
const Question kReverse = {Name::OfAddress(Ipv4(1, 2, 30, 255)), RecordType::kHostName, kId};

std::string Answering(const std::vector<std::string>& answers, int flags = kReply) {
  return Message(kId, flags, Asking("www.lab"), answers);
}

Reply Read(const std::string& message, const Question& question = kQuestion,
           Transport transport = Transport::kUdp) {
  return ReadReply(Bytes(message), question, transport);
}

// A reply with pointers into the question and into the data of a record.
const std::string kChain = Answering({
    Record(kAskedName, kCname, "\6second\xc0\x10", 60),
    Record(Labels("other.lab"), kA, "\5\5\5\5", 50),
    Record("\xc0\x25", kTxt, "\2hi", 40),
    Record(Labels("SECOND.lab"), kCname, Labels("third.example"), 30),
    Record(kAskedName, kA, "\6\6\6\6", 70),
    Record(Labels("third.example"), kA, "\7\7\7\7", 80, 3),
    Record(Labels("third.example"), kA, "\1\2\3\4", 90),
});
const std::string kHostAnswer = Message(kId, kReply, Asking("255.30.2.1.in-addr.arpa", kPtr),
                                        {Record(kAskedName, kPtr, "\4Host\xc0\x1f", 5)});

TEST(DnsName, OnlyWhatAQueryCanCarry) {
  const std::string label(63, 'a');
  const std::string longest = label + "." + label + "." + label + "." + label;
  for (const std::string& host : {"a"s, "a.b"s, label, longest}) {
    EXPECT_EQ(Name::OfHost(host).value().text(), host);
  }
  EXPECT_EQ(Name::OfHost("a.b.").value().text(), "a.b");
  for (const std::string& host :
       {""s, "."s, ".a"s, "a..b"s, "a.."s, label + "a", std::string(192, 'a'), longest + "."}) {
    EXPECT_FALSE(Name::OfHost(host)) << host;
  }
  const Query query({*Name::OfHost(longest), RecordType::kAddress, 1}, Transport::kTcp);
  EXPECT_EQ(Text(query.bytes()), Message(1, 0x100, Asking(longest), {}, {kOptionsRecord}));
}

TEST(DnsMessage, Queries) {
  EXPECT_EQ(Text(Query(kQuestion, Transport::kUdp).bytes()),
            "\x12\x34\1\0\0\1\0\0\0\0\0\0\3www\3lab\0\0\1\0\1"s);
  EXPECT_EQ(Text(Query(kReverse, Transport::kUdpOnly).bytes()),
            Message(kId, 0x100, Asking("255.30.2.1.in-addr.arpa", kPtr)));
}

TEST(DnsMessage, FollowsAliasesAndIgnoresWhatIsBesideThem) {
  const Reply reply = Read(kChain);
  EXPECT_EQ(reply.kind, Reply::kAnswer);
  EXPECT_EQ(reply.addresses.current(), Ipv4(1, 2, 3, 4));
  EXPECT_EQ(Lifetime(Bytes(kChain)), 30u);
  EXPECT_EQ(Read(kHostAnswer, kReverse).host.text(), "Host.arpa");
}

TEST(DnsMessage, GivesTheHostsAddressesWhateverIsBetweenThem) {
  const std::string foreign = Record(Labels("www.lab.x"), kA, "\6\6\6\6");
  Reply reply = Read(Answering({Address(9), foreign, Record(kAskedName, kTxt, "a"),
                                Record(kAskedName, kA, "12345"), Address(4), Address().substr(9)}));
  EXPECT_EQ(reply.kind, Reply::kAnswer);
  EXPECT_THAT(reply.addresses.all(), testing::ElementsAre(Ipv4(1, 2, 3, 9), Ipv4(1, 2, 3, 4)));

  reply = Read(Answering(std::vector(40, Address())));
  EXPECT_EQ(reply.addresses.all().size(), 6u);
}

TEST(DnsMessage, TellsRepliesApart) {
  const std::string label = '\x3f' + std::string(63, 'a');
  const auto owned_by = [](const std::string& owner) {
    return Answering({Record(owner, kA, "\1\2\3\4")});
  };
  const struct {
    const char* what;
    std::string message;
    Reply::Kind kind;
    uint32_t error;
  } kCases[] = {
      {"other case", Message(kId, kReply, Asking("WWW.Lab"), {Address()}), Reply::kAnswer, 0},
      {"code 1", Answering({}, kReply + 1), Reply::kDenial, 0x804101e4},
      {"code 2", Answering({}, kReply + 2), Reply::kServerFailure, 0x804101e5},
      {"code 3", Answering({}, kReply + 3 + kTruncated), Reply::kDenial, 0x804101e6},
      {"code 4", Answering({}, kReply + 4), Reply::kServerFailure, 0x804101e7},
      {"code 5", Answering({}, kReply + 5), Reply::kServerFailure, 0x804101e8},
      {"code 6", Answering({Address()}, kReply + 6), Reply::kUnusable, 0x804101df},
      {"truncated", Answering({Address()}, kReply + kTruncated), Reply::kTruncated, 0x804101df},
      {"other id", Message(1, kReply + 3, Asking("www.lab")), Reply::kUnusable, 0x804101e2},
      {"a query", Answering({Address()}, 0x0100), Reply::kUnusable, 0x804101df},
      {"other operation", Answering({Address()}, kReply + 0x800), Reply::kUnusable, 0x804101df},
      {"two questions", Answering({Address()}).replace(5, 1, "\2"), Reply::kUnusable, 0x804101df},
      {"shorter name", Message(kId, kReply, Asking("www"), {Address()}), Reply::kUnusable,
       0x804101df},
      {"no records", Answering({}), Reply::kUnusable, 0x804101e9},
      {"other owner", owned_by(Labels("www.lab.x")), Reply::kUnusable, 0x804101e9},
      {"long address", Answering({Record(kAskedName, kA, "12345")}), Reply::kUnusable, 0x804101df},
      {"a name for an address", Answering({Record(kAskedName, kPtr, kAskedName)}), Reply::kUnusable,
       0x804101df},
      {"short data", Answering({Address().substr(0, 15)}), Reply::kCutShort, 0x804101de},
      {"pointer to itself", owned_by("\xc0\x19"), Reply::kUnusable, 0x804101df},
      {"circle with a label", owned_by("\1a\xc0\x19"), Reply::kUnusable, 0x804101df},
      {"pointer to the end", owned_by("\xc0\x29"), Reply::kUnusable, 0x804101df},
      {"pointer far out", owned_by("\xff\xff"), Reply::kUnusable, 0x804101df},
      {"label past the end", owned_by("\x3f"), Reply::kUnusable, 0x804101df},
      {"alias past the end", Answering({Record(kAskedName, kCname, "\x3f")}), Reply::kUnusable,
       0x804101df},
      {"endless name", owned_by(label + label + label + label + Labels("a")), Reply::kUnusable,
       0x804101df},
  };
  for (const auto& expected : kCases) {
    const Reply reply = Read(expected.message);
    EXPECT_EQ(reply.kind, expected.kind) << expected.what;
    EXPECT_EQ(Code(reply.error), expected.error) << expected.what;
  }
  const std::string address_for_a_name =
      Message(kId, kReply, Asking("255.30.2.1.in-addr.arpa", kPtr), {Address()});
  EXPECT_EQ(Read(address_for_a_name, kReverse).kind, Reply::kUnusable);
}

TEST(DnsMessage, TheTransportDecidesOnIdAndTruncation) {
  const std::string other_id = Message(1, kReply, Asking("www.lab"), {Address()});
  EXPECT_EQ(Read(other_id, kQuestion, Transport::kTcp).kind, Reply::kAnswer);
  EXPECT_EQ(Read(other_id, kQuestion, Transport::kUdpOnly).kind, Reply::kUnusable);
  EXPECT_EQ(Read(Answering({Address()}, kReply + kTruncated), kQuestion, Transport::kUdpOnly).kind,
            Reply::kAnswer);
}

TEST(DnsMessage, NoTruncationIsAnAnswer) {
  for (const auto& [whole, question] : {std::pair(kChain, kQuestion), {kHostAnswer, kReverse}}) {
    for (size_t size = 0; size < whole.size(); ++size) {
      const Reply reply = Read(whole.substr(0, size), question);
      EXPECT_TRUE(reply.kind == Reply::kUnusable || reply.kind == Reply::kCutShort) << size;
      EXPECT_EQ(Lifetime(Bytes(whole.substr(0, size))), 0u) << size;
    }
  }
}

TEST(DnsMessage, SurvivesRandomDamage) {
  std::mt19937 random(53);
  int answers = 0;
  for (int i = 0; i < 100'000; ++i) {
    const bool reverse = i % 4 == 0;
    std::string message = reverse ? kHostAnswer : kChain;
    for (int damages = 1 + random() % 4; damages > 0; --damages) {
      // Pointers and short labels get further into the code than any other bytes.
      const size_t choices[] = {random(), 0xc0, random() % message.size(), random() % 8};
      message[random() % message.size()] = static_cast<char>(choices[random() % 4]);
    }
    Lifetime(Bytes(message));
    Reply reply = Read(message, reverse ? kReverse : kQuestion);
    ASSERT_EQ(reply.kind == Reply::kAnswer, reply.error == 0) << i;
    if (reply.kind != Reply::kAnswer || reverse) continue;
    ++answers;
    for (const KroNetInAddr& address : reply.addresses.all()) {
      const std::string bytes(reinterpret_cast<const char*>(&address), 4);
      ASSERT_NE(message.find(Word(4) + bytes), message.npos) << i;
    }
  }
  EXPECT_GT(answers, 1000) << "the damage is too heavy to reach the end";
}

}  // namespace
}  // namespace net::dns
