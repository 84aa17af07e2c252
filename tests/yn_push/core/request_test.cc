// Requests and timers, without a connection.
#include "yn_push/core/request.h"

#include <gmock/gmock.h>

#include <thread>

#include "support/code.h"
#include "support/eventually.h"
#include "support/inbox.h"
#include "yn_push/channel/memory.h"
#include "yn_push/core/user_request.h"

namespace kro::yn::push {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using Result = std::pair<int32_t, uint32_t>;  // the request and its code

constexpr KroYnOnlineId kAnna = {"Anna", 0, {}};
constexpr KroYnOnlineId kBen = {"Ben", 0, {}};

IntrusivePtr<PushPacket> Packet(const std::string& text) {
  IntrusivePtr<PushPacket> packet(new (*kroYnPushMemoryGetAllocator()) PushPacket);
  EXPECT_EQ(PushPacket::Parse(packet.get(), text.data(), text.size()), 0) << text;
  return packet;
}

class RequestTest : public testing::Test, protected Request::ResultHandler {
 protected:
  RequestTest() {
    kroYnPushMemoryInit(0x80000);
    InitCallout();
    requests_.emplace([this] { ++timeouts_; });
  }
  ~RequestTest() override {
    requests_.reset();
    TermCallout();
    uint32_t stat[3];
    kroYnPushMemoryGetStat(stat);
    EXPECT_EQ(stat[2], 0u);
    kroYnPushMemoryTerm();
  }

  // Request N of a test has the transaction id "kx9-N".
  int32_t Start(int method = 1001, Request::Type type = Request::TYPE_REQUEST_TRANSACTION) {
    int32_t id = 0;
    const auto packet = Packet("{\"method\":" + std::to_string(method) + "}");
    EXPECT_EQ(requests_->Start({.type = type, .packet = packet, .handler = this}, &id), 0);
    return id;
  }
  void Answer(int32_t id, const std::string& members,
              Request::Type type = Request::TYPE_REQUEST_TRANSACTION) {
    requests_->SetResponse(
        type, Packet(R"({"method":1,"tranId":"kx9-)" + std::to_string(id) + "\"," + members + "}"));
  }
  std::vector<Result> Delivered() {
    requests_->DeliverFinished();
    return results_.Rest();
  }
  void onRequestResult(int32_t id, Request::Type, int32_t result, const PushPacket*,
                       const QueryCallback&) override {
    results_.Put({id, Code(result)});
  }

  std::optional<RequestList> requests_;
  std::atomic<int> timeouts_ = 0;
  Inbox<Result> results_;
};

TEST_F(RequestTest, TheAnswerDecidesTheResult) {
  const struct {
    int method;
    const char* answer;
    uint32_t result;
  } kCases[] = {
      {1001, R"("returnCode":0)", 0},
      {1001, R"("returnCode":2102273)", 0},
      {1003, R"("returnCode":2102273)", 0x82201401},
      {1002, R"("returnCode":2102275)", 0},
      {1001, R"("returnCode":2102275)", 0x82201403},
      {1001, R"("returnCode":12582912)", 0x82ffffff},
      {1001, R"("returnCode":-1)", 0x82ffffff},
      {1001, R"("returnCode":"0")", 0x8055a01c},
      {2001, R"("query":"result")", 0},
      {2001, R"("query":"error","errorSource":"client")", 0x8055a01f},
      {2001, R"("query":"error","errorSource":"server","returnCode":7)", 0x82000007},
      {2001, R"("query":"error","errorSource":"server")", 0x8055a01c},
      {2001, R"("query":"error")", 0x8055a020},
      {2001, R"("query":"get")", 0x8055a021},
  };
  for (const auto& [method, answer, result] : kCases) {
    const auto type =
        method == 2001 ? Request::TYPE_QUERY_REQUEST : Request::TYPE_REQUEST_TRANSACTION;
    const int32_t id = Start(method, type);
    Answer(id, answer, type);
    EXPECT_THAT(Delivered(), ElementsAre(Result(id, result))) << method << " " << answer;
  }
}

TEST_F(RequestTest, TheFirstResultCountsAndTheyComeInThatOrder) {
  const int32_t first = Start(), second = Start(), canceled = Start(), last = Start();
  Start(2001, Request::TYPE_REQUEST_NO_RESPONSE);
  Answer(99, R"("returnCode":0)");
  Answer(first, R"("query":"result")", Request::TYPE_QUERY_REQUEST);
  EXPECT_TRUE(requests_->Cancel(canceled));
  EXPECT_THAT(Delivered(), IsEmpty());

  Answer(second, R"("returnCode":0)");
  Answer(first, R"("returnCode":1)");
  Answer(first, R"("returnCode":0)");
  EXPECT_FALSE(requests_->Cancel(first));
  EXPECT_FALSE(requests_->TakePacket(first));
  requests_->SetErrorAll(KRO_YN_PUSH_ERROR_DISCONNECTED);
  EXPECT_THAT(Delivered(),
              ElementsAre(Result(second, 0), Result(first, 0x82000001), Result(last, 0x8055a011)));
}

TEST_F(RequestTest, TimesOutAMinuteAfterItWasSent) {
  const int32_t waiting = Start(), sent = Start();
  requests_->SetSent(sent);
  platform::PassTime(60s);
  ASSERT_TRUE(Eventually([&] { return timeouts_ == 1; }));
  for (const int32_t id : {sent, waiting}) Answer(id, R"("returnCode":0)");
  EXPECT_THAT(Delivered(), ElementsAre(Result(sent, 0x8055a012), Result(waiting, 0)));
}

TEST_F(RequestTest, CancellingRacesWithTheTimeOut) {
  for (int round = 0; round < 500; ++round) {
    const int32_t id = Start();
    requests_->SetSent(id);
    platform::PassTime(60s);
    std::this_thread::sleep_for(round % 50 * 1us);
    const bool canceled = requests_->Cancel(id);
    EXPECT_EQ(Delivered().size(), canceled ? 0u : 1u);
  }
}

TEST_F(RequestTest, AUserRequestFinishesOnce) {
  UserRequestList list;
  const auto add = [&](const KroYnOnlineId& user) {
    return list.Register(
        user,
        [](const KroYnOnlineId*, int32_t id, int32_t result, void* results) {
          static_cast<Inbox<Result>*>(results)->Put({id, Code(result)});
        },
        &results_);
  };
  const int32_t idle = add(kAnna), bens = add(kBen), annas = add(kAnna);
  list.Start(bens);
  list.Start(annas);
  list.SetResultOfRunning(kAnna, KRO_YN_PUSH_ERROR_REQUEST_TIMEOUT);
  EXPECT_FALSE(list.SetResult(annas, 0));
  EXPECT_FALSE(list.Start(annas));
  list.SetFinishedAll(KRO_YN_PUSH_ERROR_STOPPED);
  list.ProcessFinishedRequest();
  EXPECT_THAT(results_.Rest(), ElementsAre(Result(annas, 0x8055a023), Result(idle, 0x8055a015),
                                           Result(bens, 0x8055a015)));
}

}  // namespace
}  // namespace kro::yn::push
