#include <zlib.h>

#include "platform/net/wait_limit.h"
#include "updater/checker/download.h"
#include "updater/core/core_fixture.h"

namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;
using SystemCheckTest = CoreTest;

std::string Gzip(std::string text) {
  z_stream stream = {};
  deflateInit2(&stream, 9, Z_DEFLATED, 15 + 16, 8, Z_DEFAULT_STRATEGY);
  std::string packed(deflateBound(&stream, text.size()), 0);
  stream.next_in = reinterpret_cast<Bytef*>(text.data());
  stream.avail_in = text.size();
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = packed.size();
  deflate(&stream, Z_FINISH);
  deflateEnd(&stream);
  return packed.substr(0, stream.total_out);
}

std::string Padded(size_t size) { return (kList + std::string(size, '\n')).substr(0, size); }

TEST_F(SystemCheckTest, AsksTheRegionsServerAndBootsOnlyWhenToldTo) {
  Start();
  EXPECT_EQ(CheckSystem(), 0u);
  EXPECT_EQ(result_, 1);
  const std::string request = list.requests.Rest().at(0);
  EXPECT_THAT(request, StartsWith("GET /update/kx9/list/us/kx9-updatelist.xml HTTP/1.1\r\n"));
  EXPECT_THAT(request, HasSubstr("\r\nAccept-Encoding: gzip\r\n"));
  EXPECT_THAT(request, HasSubstr("\r\nUser-Agent: Download/1.00 libhttp/1.61 (Varnholt)\r\n"));
  EXPECT_EQ(device.BootRequests(), "");
  CheckSystem(0, 4);
  EXPECT_EQ(device.BootRequests(), "8\n");

  Change({{"AutomaticDownload", "0"}});
  CheckSystem(0, 4);
  EXPECT_EQ(device.BootRequests(), "8\n");
  CheckSystem(0, 5);
  EXPECT_EQ(device.BootRequests(), "8\n8\n");
  Change({{"AutomaticDownload", std::nullopt}});
  CheckSystem(0, 4);
  EXPECT_EQ(device.BootRequests(), "8\n8\n8\n");

  char url[100];
  EXPECT_EQ(kroUpsrvUpdateCheckGetUpdatelistURLInt(url, sizeof url), 0);
  EXPECT_EQ(url, ListUrl());
}

TEST_F(SystemCheckTest, TellsOfEveryAnswerAndRecoversFromAll) {
  Start();
  const std::pair<std::string, uint32_t> kAnswers[] = {
      {Response(200, With(kList, R"("us")", R"("eu")")), 0x8018220d},
      {Response(200, std::string(kList, 200)), 0x8085100a},
      {Response(200, R"(<update_data_list><region id="us"/></update_data_list>)"), 0x80182213},
      {Response(404), 0x80182260},
      {Response(503), 0x80182264},
      {With(Response(200, Padded(600)), "Length: 600", "Length: 601"), 0x80431064},
      {Response(200, Padded(512)), 0},
      {Response(200, Padded(1024)), 0},
      {Chunked(With(kList, "<system_vog", "<!--" + std::string(3000, 'c') + "--><system_vog")), 0},
      {Response(200, Gzip(Padded(50000)),
                "Content-Encoding: gzip\r\nX-Long: " + std::string(4000, 'x') + "\r\n"),
       0},
      {Response(200, Gzip(Padded((4 << 20) + 1)), "Content-Encoding: gzip\r\n"), 0x80182201},
  };
  std::string boots;
  for (const auto& [answer, code] : kAnswers) {
    SCOPED_TRACE(answer.substr(0, 300));
    list.Set(answer);
    EXPECT_EQ(CheckSystem(0, 4), code);
    const Event event = events_.Rest().at(0);
    EXPECT_EQ(event.type, 2);
    EXPECT_EQ(Code(event.errorCode), code);
    EXPECT_EQ(event.result, code == 0);
    if (code == 0) boots += "8\n";
    EXPECT_EQ(device.BootRequests(), boots);
  }
}

TEST_F(SystemCheckTest, ProbesASizeThatTheListLeavesOpen) {
  Start();
  list.Set(
      Response(200, With(kList, R"( size="1000">http://127.0.0.1:1/p.vog)", ">" + PackageUrl())));
  EXPECT_EQ(CheckSystem(), 0u);
  EXPECT_THAT(head.requests.Rest(), ElementsAre(StartsWith("HEAD /p.vog ")));
  head.Set("HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n");
  EXPECT_EQ(CheckSystem(), 0x80182262u);
  head.Set("HTTP/1.1 200 OK\r\n\r\n");
  EXPECT_EQ(CheckSystem(), 0x80182263u);

  head.requests.Rest();
  const std::jthread canceller = CancelAt(head);
  EXPECT_EQ(CheckSystem(), 0x8018224au);
}

TEST_F(SystemCheckTest, ARedirectMayLeadToHttpsButNotBack) {
  Start();
  const std::string secure = "https://localhost:" + std::to_string(patch_server.port()) + "/list";
  list.Set(Response(301, "", "Location: " + secure + "\r\n"));
  patch.Set(Response(200, kList));
  EXPECT_EQ(CheckSystem(), 0u);
  EXPECT_EQ(result_, 1);

  Change({{"UpdateListAddress", secure}});
  EXPECT_EQ(CheckSystem(), 0u);
  patch.Set(Response(301, "", "Location: " + ListUrl() + "\r\n"));
  list.Set(Response(200, kList));
  EXPECT_EQ(CheckSystem(), 0x80431061u);
}

TEST_F(SystemCheckTest, DoesNotProbeWithoutEnd) {
  Start();
  std::string packages;
  for (int i = 0; i < 100; ++i) {
    packages += R"(<system_vog version="1.7.0"><update_data><image>)" + PackageUrl() +
                "</image></update_data></system_vog>";
  }
  list.Set(Response(200, With(kList, "</region>", packages + "</region>")));
  EXPECT_EQ(CheckSystem(), 0x80182201u);
  EXPECT_THAT(head.requests.Rest(), SizeIs(8));
}

TEST_F(SystemCheckTest, GivesUpAfterFiveMinutesOnAServerThatTrickles) {
  Start();
  std::atomic<int> sent = 0;
  ScriptedServer server([&](Peer& peer) {
    peer.ReadRequest();
    peer.Send("HTTP/1.1 200 OK\r\n\r\n");
    for (; peer.Send(" "); ++sent) std::this_thread::sleep_for(1ms);
  });
  kro::Updater::Checker::Download download;
  ASSERT_EQ(download.Initialize("Test", {.net_pool = 0x4000, .ssl = 0x20000, .http = 0x20000}, ""),
            0);
  http::Exchange& exchange = download.exchange();
  ASSERT_EQ(exchange.Open(download.template_id(), KRO_HTTP_METHOD_GET, server.Url().c_str()), 0);
  ASSERT_EQ(exchange.Send(), 0);
  std::thread time([&] {
    Eventually([&] { return sent > 20; });
    platform::WaitLimit::PassTime(5min);
  });
  char buffer[512];
  EXPECT_EQ(Code(exchange.ReadBody(buffer, {1 << 20, -1}, [](auto) { return 0; })), 0x80431068u);
  time.join();
}

TEST_F(SystemCheckTest, IsCancelledForGood) {
  Start();
  const std::jthread canceller = CancelAt(list);
  EXPECT_EQ(CheckSystem(), 0x8018224au);
  EXPECT_EQ(CheckSystem(), 0x80182614u);
  EXPECT_THAT(events_.Rest(), SizeIs(1));
}

TEST_F(SystemCheckTest, AnswersSilentlyFromTheCacheForLessThanADay) {
  Start();
  const auto fetches = [&](int mode) {
    EXPECT_EQ(CheckSystem(mode, 4), 0u);
    const size_t count = list.requests.Rest().size();
    EXPECT_EQ(events_.Rest().size(), count);
    return count;
  };
  EXPECT_EQ(fetches(2), 0u);
  EXPECT_EQ(result_, -2);
  EXPECT_EQ(CheckSystem(3), 0x80182247u);
  EXPECT_EQ(fetches(1), 1u);
  platform::PassTime(86300s);
  EXPECT_EQ(fetches(1) + fetches(2), 0u);
  EXPECT_EQ(result_, 1);
  EXPECT_EQ(device.BootRequests(), "8\n");
  platform::PassTime(100s);
  EXPECT_EQ(CheckSystem(3), 0x80182248u);
  EXPECT_EQ(fetches(1), 1u);

  KroRtcTick earlier;
  kroRtcGetCurrentTick(&earlier);
  kroRtcTickAddHours(&earlier, &earlier, -1);
  kroRtcSetCurrentTick(&earlier);
  EXPECT_EQ(fetches(1), 1u);
  EXPECT_EQ(fetches(3), 0u);
  EXPECT_EQ(result_, -1);
  EXPECT_EQ(fetches(1), 1u);

  EXPECT_EQ(CheckSystem(1, 2), 0x80182602u);
  EXPECT_EQ(CheckSystem(4), 0x80182602u);
  // If the cached list has no answer, the list is fetched again, but only once.
  Change({{"ProductCode", std::nullopt}});
  EXPECT_EQ(CheckSystem(1), 0x800d0105u);
  EXPECT_THAT(events_.Rest(), SizeIs(1));
}

TEST_F(SystemCheckTest, ADevelopmentConsoleAsksOnlyWhereAndWhenItIsTold) {
  Start({{"ProductCode", "0x181"}, {"UpdateCheck", "0"}});
  EXPECT_EQ(CheckSystem(), 0u);
  EXPECT_EQ(result_, 0);
  EXPECT_EQ(CheckSystem(0, 2), 0x80182243u);
  EXPECT_THAT(list.requests.Rest(), IsEmpty());

  Change({{"ProductCode", "0x181"}, {"UpdateListAddress", list_server.Url("/mine.xml")}});
  list.Set(Response(200, With(kList, R"("us")", R"("257")")));
  EXPECT_EQ(CheckSystem(), 0u);
  EXPECT_EQ(result_, 1);
  EXPECT_THAT(list.requests.Rest(), ElementsAre(StartsWith("GET /mine.xml ")));
}

}  // namespace
