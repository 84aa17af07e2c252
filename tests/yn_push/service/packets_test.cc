// How received packets reach their callbacks, and what the push client sends for others.
#include "yn_push/service/push_client_fixture.h"

namespace kro::yn::push {
namespace {

TEST_F(PushClientTest, HandsNotificationsToThoseWhoAskedForThem) {
  Connect();
  Listen("prefix", "yn:", KRO_YN_PUSH_MATCH_PREFIX | KRO_YN_PUSH_MATCH_EXACT);
  Listen("exact", "yn:a", KRO_YN_PUSH_MATCH_EXACT);
  const std::pair<std::string, std::vector<std::string>> kCases[] = {
      {Notification("yn:a"), {"prefix yn:a - -", "exact yn:a - -"}},
      {Notification("yn:ab"), {"prefix yn:ab - -"}},
      {Notification("yn"), {}},
      {Notification("yn:b", kToAnna + "," + kFromCarl + R"(,"body":{"data":{ "a": 1 }})"),
       {R"(prefix yn:b Carl {"a":1})"}},
      {Notification("yn:b",
                    kToAnna + R"(,"from":{"accountId":0,"onlineId":"x"},"body":{"data":1})"),
       {"prefix yn:b - -"}},
      {Notification("yn:b", kToAnna + R"(,"from":{})"), {}},
      {Notification("yn:b", R"("to":{"onlineId":"Anna"})"), {}},
      {Notification("yn:b", R"("to":{"accountId":1,"onlineId":"Anna","ynComId":"ABCD12345_00"})"),
       {}},
      {Notification("yn:" + std::string(62, 'x')), {}},
      {Notification("yn:service:pushnotification:kickout"), {}},
      {"{", {}},
  };
  for (const auto& [message, expected] : kCases) {
    service_->Send(message);
    EXPECT_EQ(Heard(), expected) << message;
  }
}

TEST_F(PushClientTest, ACallbackMayReplaceItself) {
  Connect();
  static int32_t id;
  static std::function<void()> replace = [this] {
    EXPECT_EQ(kroYnPushHulUnregisterNotificationPacketCallback(id), 0);
    Listen("new", "a", KRO_YN_PUSH_MATCH_EXACT);
  };
  kroYnPushHulRegisterNotificationPacketCallback(
      "a", KRO_YN_PUSH_MATCH_EXACT,
      [](const KroYnPushAddress*, const KroYnPushAddress*, const KroYnPushDataType*, const char*,
         uint32_t, void*) { replace(); },
      nullptr, &id);
  Listen("old", "a", KRO_YN_PUSH_MATCH_EXACT);
  service_->Send(Notification("a"), 2);
  EXPECT_THAT(Heard(), ElementsAre("old a - -", "new a - -", "old a - -", "new a - -"));
}

TEST_F(PushClientTest, HandsOnMessagesAndQueriesAlsoWithoutAPayload) {
  Connect();
  int32_t id;
  TheDispatcher::Get()->RegisterServiceCommunicationPacketCallback(
      [](const KroYnPushAddress*, const KroYnPushAddress*, const KroYnCommunicationId* title,
         const KroYnPushDataType*, const char* data, uint32_t length,
         void*) { heard_.Put(title->data + (" " + Payload(data, length))); },
      nullptr, &id);
  TheDispatcher::Get()->RegisterServiceQueryRequestPacketCallback(
      [](const KroYnPushAddress*, const KroYnPushAddress*, const KroYnPushAddressYnId* from,
         const KroYnCommunicationId* title, const char* transaction, KroYnPushQueryType,
         const KroYnPushDataType*, const char* data, uint32_t length, void*) {
        EXPECT_EQ(title, nullptr);
        heard_.Put(std::string(from->id.handle.data) + " " + transaction + " " +
                   Payload(data, length));
      },
      nullptr, &id);
  const std::string start = R"({"method":2001,"dataType":"t",)";
  const std::string to_title = R"("to":{"accountId":1,"onlineId":"Anna","ynComId":"ABCD12345_00"})";
  const std::string query = R"(,"query":"get","tranId":"kx9-7"})";
  for (const std::string& members :
       {to_title + "}", to_title + R"(,"body":{"data":{}}})", kToAnna + "}", kToAnna + query,
        kToAnna + "," + kFromCarl + query}) {
    service_->Send(start + members);
  }
  EXPECT_THAT(Heard(), ElementsAre("ABCD12345 -", "ABCD12345 {}", "Carl kx9-7 -"));
}

TEST_F(PushClientTest, AQueryGetsItsResponseOrTheSessionsEnd) {
  const auto ask = [](int32_t packet_type, const KroYnOnlineId& user = kAnna) {
    int32_t id;
    return Code(ctl().SendQueryPacket(
        Message(packet_type, KRO_YN_PUSH_QUERY_TYPE_GET, user), Request::TYPE_QUERY_REQUEST,
        [](int32_t, const KroYnPushAddress*, const KroYnPushAddress* from,
           const KroYnPushAddressYnId*, const KroYnCommunicationId*, KroYnPushQueryType,
           int32_t result, KroYnPushErrorSource, int32_t code, const KroYnPushDataType*,
           const char*, uint32_t, void*) {
          heard_.Put(Hex(result) + " " + std::to_string(code) + " " +
                     (from ? from->onlineId.data : "-"));
        },
        nullptr, &id));
  };
  Init();
  EXPECT_EQ(ask(1), 0x8055a000);
  Connect();
  EXPECT_EQ(ask(1, kBen), 0x8055a013);
  EXPECT_EQ(ask(2), 0x8055a014);
  EXPECT_EQ(ask(1), 0u);
  EXPECT_EQ(ask(1), 0u);
  EXPECT_THAT(service_->Await("message", 2).at(1).body, testing::EndsWith(R"("tranId":"kx9-3"})"));
  service_->Send(R"({"method":2001,"query":"error","errorSource":"server","returnCode":9,)"
                 R"("tranId":"kx9-3","dataType":"t",)" +
                 kToAnna + "," + kFromCarl + "}");
  service_->Misbehave("base", "silence");
  service_->CloseChannel();
  EXPECT_THAT(heard_.Next(2), ElementsAre("82000009 9 Carl", "8055a029 -1 -"));
  EXPECT_TRUE(Eventually([&] { return ask(1) == 0x8055a01a; }));
}

TEST_F(PushClientTest, APresenceRequestWaitsUntilTheUserIsOnline) {
  Connect();
  SetPresenceOnline(kAnna);
  SetPresenceOnline(kBen);
  EXPECT_THAT(heard_.Next(2), ElementsAre("Anna 8055a014", "Ben 8055a013"));

  service_->Misbehave("status", "silence");
  LogInAnna();
  EXPECT_THAT(service_->Await("status").at(0).body, HasSubstr(R"("active","loginTime":1)"));
  SetPresenceOnline(kAnna);
  ctl().AbortRequest(SetPresenceOnline(kAnna));
  EXPECT_THAT(heard_.Next(1), ElementsAre("Anna 8055a010"));
  service_->Send(R"({"method":1003,"tranId":"kx9-2","returnCode":0})");
  EXPECT_THAT(heard_.Next(1), ElementsAre("Anna 0"));

  service_->CutChannel();
  ASSERT_TRUE(output_.Shows("PRESENCE OFFLINE"));
  SetPresenceOnline(kAnna);
  ASSERT_EQ(service_->Await("status", 2).size(), 2u) << "bound, and then made active";
  kroYnPushCoreStop();
  EXPECT_THAT(heard_.Rest(), ElementsAre("Anna 8055a015"));
}

}  // namespace
}  // namespace kro::yn::push
