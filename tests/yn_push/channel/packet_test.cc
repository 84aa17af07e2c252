#include "yn_push/channel/packet.h"

#include <gtest/gtest.h>

#include "base/hex.h"
#include "support/code.h"
#include "yn_push/channel/access_token.h"
#include "yn_push/channel/memory.h"
#include "yn_push/channel/protocol.h"

namespace kro::yn::push {
namespace {

using Packet = IntrusivePtr<PushPacket>;

constexpr KroYnOnlineId kAnna = {"Anna", 0, {}};

uint32_t InUse() {
  uint32_t stat[3];
  kroYnPushMemoryGetStat(stat);
  return stat[2];
}

class PacketTest : public testing::Test {
 protected:
  PacketTest() { EXPECT_EQ(kroYnPushMemoryInit(0x10000), 0); }
  ~PacketTest() override {
    packet_.reset();
    EXPECT_EQ(InUse(), 0);
    kroYnPushMemoryTerm();
  }

  uint32_t Parse(const std::string& text) {
    if (!packet_) packet_.reset(new (*kroYnPushMemoryGetAllocator()) PushPacket);
    return PushPacket::Parse(packet_.get(), text.data(), text.size());
  }
  // Makes a notification with these members.
  const PushPacket& With(const std::string& members) {
    EXPECT_EQ(Parse(R"({"method":3001,)" + members + "}"), 0) << members;
    return *packet_;
  }
  std::string Text() {
    std::string text(PushPacket::BuildBufSize(packet_.get()), '?');
    uint32_t length;
    EXPECT_EQ(Code(PushPacket::Build(packet_.get(), text.data(), text.size() - 1, &length)),
              0x80559e0d);
    EXPECT_EQ(PushPacket::Build(packet_.get(), text.data(), text.size(), &length), 0);
    EXPECT_EQ(length, text.size());
    return text.c_str();
  }

  Packet packet_;
};

TEST_F(PacketTest, IsAnObjectWithANumberAsItsMethod) {
  ASSERT_EQ(Parse(R"({"method":3001,"x":[{"y":null}]})"), 0);
  EXPECT_EQ(Parse("[1]"), 0x8055a006);
  for (const char* nothing : {"", "5", "\"a\""}) EXPECT_NE(Parse(nothing), 0);
  EXPECT_EQ(Text(), R"({"method":3001,"x":[{"y":null}]})");
  for (const char* text : {R"({"method":"3001"})", R"({"dataType":"x"})", R"({"Method":1})", "{"}) {
    EXPECT_EQ(Parse(text), 0x8055a006) << text;
  }
  EXPECT_EQ(Parse(R"({"method":4294970297})"), 0x8055800e);
}

TEST_F(PacketTest, IsOfOneKindAtMost) {
  const std::pair<std::string, std::string> cases[] = {
      {"3001", "notification"},
      {"1001", ""},
      {R"(1001,"returnCode":"0")", ""},
      {R"(1000,"returnCode":0)", "control response"},
      {R"(1999,"returnCode":5)", "control response"},
      {R"(999,"returnCode":0)", ""},
      {R"(2000,"returnCode":0)", ""},
      {R"(2001,"query":5)", "communication"},
      {R"(2001,"returnCode":0)", "communication response"},
      {R"(2001,"query":"get")", "query"},
      {R"(2001,"query":"set","returnCode":0)", "query"},
      {R"(2001,"query":"result")", "query response"},
      {R"(2001,"query":"error")", "query response"},
      {R"(2001,"query":"Get")", ""},
      {R"(2002,"query":"get")", ""},
  };
  for (const auto& [rest, expected] : cases) {
    ASSERT_EQ(Parse(R"({"method":)" + rest + "}"), 0);
    std::string kinds;
    if (packet_->IsNotificationPacket()) kinds += "notification";
    if (packet_->IsControlResponse()) kinds += "control response";
    if (packet_->IsCommunicationPacket()) kinds += "communication";
    if (packet_->IsCommunicationResponse()) kinds += "communication response";
    if (packet_->IsQueryRequest()) kinds += "query";
    if (packet_->IsQueryResponse()) kinds += "query response";
    EXPECT_EQ(kinds, expected) << rest;
  }
}

TEST_F(PacketTest, TakesAMemberOfAnotherTypeForMissing) {
  for (const std::string wrong : {"null", "true", "[]"}) {
    std::string members = R"("x":0)";
    for (const char* name : {"tranId", "returnCode", "retryInterval", "errorSource", "query", "to",
                             "from", "onlineId", "dataType", "packetType", "body"}) {
      members += ",\"" + std::string(name) + "\":" + wrong;
    }
    const PushPacket& packet = With(members);
    const auto get = [&]<typename T>(int32_t (PushPacket::*getter)(T*) const) {
      T out;
      return Code((packet.*getter)(&out));
    };
    EXPECT_EQ(get(&PushPacket::GetTranId), 0x8055a006);
    EXPECT_EQ(get(&PushPacket::GetReturnCode), 0x8055a01c);
    EXPECT_EQ(get(&PushPacket::GetRetryInterval), 0x8055a028);
    EXPECT_EQ(get(&PushPacket::GetErrorSource), 0x8055a01d);
    EXPECT_EQ(get(&PushPacket::GetQueryType), 0x8055a01e);
    for (const uint32_t result : {get(&PushPacket::GetToAddr), get(&PushPacket::GetFromAddr),
                                  get(&PushPacket::GetFromAddrYnId), get(&PushPacket::GetOnlineId),
                                  get(&PushPacket::GetFromOnlineId), get(&PushPacket::GetToCommId),
                                  get(&PushPacket::GetDataType), get(&PushPacket::GetPacketType)}) {
      EXPECT_EQ(result, 0x8055a007);
    }
    EXPECT_FALSE(packet.HaveToCommId() || packet.HaveFromAddr() || packet.IsDataType("") ||
                 packet.StartWithDataType("") || packet.GetBodyData());
  }
  EXPECT_EQ(With(R"("body":{"data":[]})").GetBodyData(), nullptr);
  EXPECT_EQ(With(R"("body":{"data":{"a":1}})").GetBodyData()->GetFieldNum(), 1);
}

TEST_F(PacketTest, ReadsAddresses) {
  const std::pair<std::string, std::string> cases[] = {
      {R"("accountId":18446744073709551615,"onlineId":"a")", "18446744073709551615 a 0"},
      {R"("accountId":1,"onlineId":"abcdefghijklmnopqrst")", "1 abcdefghijklmnop 0"},
      {R"("accountId":1,"onlineId":"a","platform":"KX9")", "1 a 3"},
      {R"("accountId":1,"onlineId":"a","platform":"MERUN")", "1 a 3"},
      {R"("accountId":1,"onlineId":"a","platform":"JR5")", "1 a 1"},
      {R"("accountId":1,"onlineId":"a","platform":"TALOMU")", "1 a 2"},
      {R"("accountId":1,"onlineId":"a","platform":"Kx9")", "1 a 0"},
      {R"("accountId":1,"onlineId":"a","platform":3)", "1 a 0"},
      {R"("accountId":18446744073709551616,"onlineId":"a")", "8055800e"},
      {R"("accountId":"1","onlineId":"a")", "8055a007"},
      {R"("accountId":1)", "8055a007"},
  };
  for (const auto& [members, expected] : cases) {
    KroYnPushAddress to;
    memset(&to, 'x', sizeof to);
    std::ostringstream out;
    if (const int32_t result = With(R"("to":{)" + members + "}").GetToAddr(&to)) {
      out << std::hex << result;
    } else {
      out << to.accountId << " " << reinterpret_cast<char*>(&to.onlineId) << " " << to.platform;
    }
    EXPECT_EQ(out.str(), expected);
  }

  KroYnPushAddressYnId from;
  const auto read = [&](const std::string& opt) {
    return Code(
        With(R"("from":{"accountId":7,"onlineId":"a","platform":"TALOMU","opt":")" + opt + "\"}")
            .GetFromAddrYnId(&from));
  };
  EXPECT_EQ(read("abg"), 0x8055a007);
  EXPECT_EQ(read("abgbx"), 0x8055a007);
  ASSERT_EQ(read("abgb"), 0);
  EXPECT_EQ(base::ToHex({reinterpret_cast<uint8_t*>(&from.id), sizeof from.id}),
            "61" + std::string(38, '0') + "616267627a7732000100000000000000");

  KroYnCommunicationId title;
  ASSERT_EQ(With(R"("to":{"ynComId":"ABCD12345_07"})").GetToCommId(&title), 0);
  EXPECT_EQ(std::string(title.data, 9) + std::to_string(title.num), "ABCD123457");
  EXPECT_EQ(Code(With(R"("to":{"ynComId":"ABCD"})").GetToCommId(&title)), 0x80559e11);
}

TEST_F(PacketTest, ReadsADataTypeOfUpTo64Characters) {
  const std::string longest(64, 'a');
  KroYnPushDataType type;
  EXPECT_EQ(Code(With(R"("dataType":"b)" + longest + "\"").GetDataType(&type)), 0x8055a026);
  ASSERT_EQ(With(R"("dataType":")" + longest + "\"").GetDataType(&type), 0);
  EXPECT_EQ(type.data, longest);
  EXPECT_TRUE(packet_->IsDataType(longest.c_str()) && packet_->StartWithDataType("aa"));
  EXPECT_FALSE(packet_->IsDataType("aa") || packet_->StartWithDataType((longest + "a").c_str()));
}

TEST_F(PacketTest, WritesRequestsInTheOrderOfTheirMembers) {
  const std::string anna = R"(,"onlineId":"Anna")";
  const auto start = [](int method) {
    return R"({"version":"1.1","method":)" + std::to_string(method);
  };
  ASSERT_EQ(PushPacket::CreateBindUserRequest(&packet_, kAnna, false), 0);
  for (int attempt = 0; attempt < 2; ++attempt) {
    TranId id;
    TranId::Assign(&id);
    ASSERT_EQ(packet_->SetTranId(id), 0);
    ASSERT_EQ(packet_->SetAuthAccessToken(YnAccessToken()), 0);
  }
  EXPECT_EQ(Text(),
            start(1001) + anna + R"(,"guest":false,"tranId":"kx9-2","auth":{"accessToken":""}})");

  KroYnOnlineId full;
  memset(&full, 'x', sizeof full);
  ASSERT_EQ(PushPacket::CreateUnbindUserRequest(&packet_, full), 0);
  EXPECT_EQ(Text(), start(1002) + R"(,"onlineId":"xxxxxxxxxxxxxxxx"})");

  const auto change = [&](KroYnPushUserStatus status, Time time) {
    return Code(PushPacket::CreateChangeStatusRequest(&packet_, kAnna, status, &time));
  };
  const Time login = {63835596800000000};
  ASSERT_EQ(change(KRO_YN_PUSH_USER_STATUS_SLEEP, login), 0);
  EXPECT_EQ(change(KRO_YN_PUSH_USER_STATUS_ACTIVE, {}), 0x8055a022);
  EXPECT_EQ(Text(), start(1003) + anna + R"(,"status":"sleep"})");
  ASSERT_EQ(change(KRO_YN_PUSH_USER_STATUS_ACTIVE, login), 0);
  EXPECT_EQ(Text(), start(1003) + anna + R"(,"status":"active","loginTime":1700000000})");

  const JsonObject* data = With(R"("body":{"data":{"a":[1]}})").GetBodyData();
  const KroYnCommunicationId title = {{'A', 'B', 'C', 'D', '1', '2', '3', '4', '5'}, 0, 7, 0};
  ASSERT_EQ(PushPacket::CreateCommunicationPacket(
                &packet_, kAnna, 2, "t", true, KRO_YN_PUSH_QUERY_TYPE_ERROR,
                KRO_YN_PUSH_ERROR_SOURCE_CLIENT, kAnna, 3, &title, data),
            0);
  EXPECT_EQ(Text(), start(2001) + anna +
                        R"(,"query":"error","errorResponse":true,"packetType":2,)"
                        R"("errorSource":"client","dataType":"t","to":{"onlineId":"Anna",)"
                        R"("platform":"KX9","ynComId":"ABCD12345_07"},"body":{"data":{"a":[1]}}})");
  ASSERT_EQ(PushPacket::CreateCommunicationPacket(
                &packet_, kAnna, 1, "t", false, KRO_YN_PUSH_QUERY_TYPE_NONE,
                KRO_YN_PUSH_ERROR_SOURCE_SERVER, kAnna, 9, nullptr, packet_->GetBodyData()),
            0);
  EXPECT_EQ(Text(),
            start(2001) + anna +
                R"(,"packetType":1,"dataType":"t","to":{"onlineId":"Anna",)"
                R"("platform":"unknown","ynComId":"XXXX00000_00"},"body":{"data":{"a":[1]}}})");
}

TEST_F(PacketTest, IsMadeWholeOrNotAtAllAsTheHeapFills) {
  const JsonObject data(kroYnPushMemoryGetAllocator(), JsonValue::TYPE_OBJECT);
  std::vector<void*> ballast;
  while (void* block = _kroYnPushMallocImpl(32)) ballast.push_back(block);
  while (PushPacket::CreateCommunicationPacket(&packet_, kAnna, 1, "t", false, {}, {}, kAnna, 3,
                                               nullptr, &data) < 0) {
    ASSERT_FALSE(packet_);
    _kroYnPushFreeImpl(ballast.back());
    ballast.pop_back();
  }
  EXPECT_TRUE(Text().ends_with(R"("ynComId":"XXXX00000_00"},"body":{"data":{}}})"));
  for (void* block : ballast) _kroYnPushFreeImpl(block);
}

TEST(TranId, CountsRoundPastZeroAndKnowsItsOwn) {
  TranId id;
  for (const auto& [last, next] :
       {std::pair{0, "kx9-1"}, {INT32_MAX, "kx9--2147483648"}, {-1, "kx9-1"}}) {
    TranId::SetLastId(last);
    TranId::Assign(&id);
    EXPECT_STREQ(id.GetStr(), next);
  }
  TranId parsed;
  ASSERT_EQ(TranId::Parse(&parsed, "kx9-12abcdefghijklmnopqrstuvwxyz0123"), 0);
  EXPECT_NE(parsed, id);
  ASSERT_EQ(TranId::Parse(&parsed, "kx9-1"), 0);
  EXPECT_EQ(parsed, id);
  for (const char* text : {"kx9-", "kx9-a", "kx9-2147483648"}) {
    EXPECT_EQ(Code(TranId::Parse(&parsed, text)), 0x8055800e) << text;
  }
  EXPECT_EQ(Code(TranId::Parse(&parsed, "jr5-1")), 0x8055a01b);
}

TEST(Version, IsANumberAndAText) {
  EXPECT_EQ(Version(1, 1), 0x10001u);
  EXPECT_STREQ(Version(0x10000).text(), "1.0");
  EXPECT_STREQ(Version(-1, -1).text(), "65535.6");
  EXPECT_TRUE(0xffffu < Version(1, 0) && Version(1, 0) < Version(1, 1));
}

}  // namespace
}  // namespace kro::yn::push
