#include "yn/savedata/savedata_upload.h"

#include <future>

#include "lab/ca_list.h"
#include "lab/tls_peer.h"
#include "net/libnet/library.h"
#include "net/libnet/resolver/dns_servers.h"
#include "platform/net/wait_limit.h"
#include "support/code.h"
#include "support/device.h"
#include "support/eventually.h"
#include "support/first_addresses.h"
#include "support/inbox.h"
#include "support/other_router.h"
#include "support/scripted_server.h"

namespace {

using std::string;
using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

class SaveDataUploadTest : public testing::Test {
 protected:
  // Starts the storage service, with a certificate for `name` from a listed authority.
  void Start(const string& name, const string& host = "localhost") {
    const lab::Credential authority = lab::ListedAuthority(0);
    const lab::CertificateOrder order = {.name = name, .issuer = &authority, .key = authority.key};
    server_.emplace([this, credential = lab::MakeCertificate(order)](Peer& peer) {
      lab::TlsEnd tls(credential);
      tls.Attach(base::Descriptor(dup(peer.socket())));
      if (tls.Handshake()) Serve(tls);
    });
    device_.emplace("save_data_host = " + host + ":" + std::to_string(server_->port()) + "\n");
    lab::InstallCaList(device_->folder());
    ASSERT_EQ(kroNetInit(), 0);
    ASSERT_EQ(kroNetHttpXmlAppInit(), 0);
  }
  ~SaveDataUploadTest() override { kroNetHttpXmlAppTerm(); }

  void Serve(lab::TlsEnd& tls) {
    string header;
    while (!header.ends_with("\r\n\r\n")) {
      const string byte = tls.Receive(1);
      if (byte.empty()) return;
      header += byte;
    }
    const size_t length = std::stoul(header.substr(header.find("Content-Length:") + 15));
    requests_.Put(header + tls.Receive(length));
    tls.Send("HTTP/1.1 103 X\r\nSet-Cookie: of=a-gateway\r\n\r\n");
    if (header.find("never answered") != string::npos) {
      for (tls.Send("HTTP/1.1 200 X\r\nA: "); tls.Send("a"); ++trickled_) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
      }
      return;
    }
    const bool is_sick = header.find("sick") != string::npos;
    tls.Send(Response(is_sick ? 503 : header.find("forged") == string::npos ? 200 : 403));
  }

  // Uploads save data, and returns the HTTP status or the failure.
  int32_t Upload(const string& info, const char* signature, const string& icon) {
    const int32_t request = kroNetHttpXmlCreateTransaction();
    int32_t result = kroNetHttpXmlPyxSetSaveDataBySignedRequest(request, info.c_str(), signature,
                                                                icon.size(), data_.size());
    const auto send_in_pieces = [&](auto send, const string& bytes) {
      for (size_t sent = 0; result == 0 && sent < bytes.size(); sent += 100) {
        platform::WaitLimit::PassTime(std::chrono::hours(1));
        result = send(request, bytes.data() + sent, 100);
      }
    };
    send_in_pieces(kroNetHttpXmlPyxSendIconData, icon);
    send_in_pieces(kroNetHttpXmlPyxSendSaveData, data_);
    if (result == 0) kroNetHttpXmlGetStatusCode(request, &result);
    EXPECT_EQ(kroNetHttpXmlDeleteTransaction(request), 0);
    return result;
  }

  const string data_ = string(1000, 'd');
  std::atomic<int> trickled_ = 0;
  Inbox<string> requests_;
  std::optional<ScriptedServer> server_;
  std::optional<TestDevice> device_;
};

TEST_F(SaveDataUploadTest, TheBodyIsAsLongAsAnnouncedAndTheAnswerIsTold) {
  Start("localhost");
  const string info(100, 'i'), icon(200, 'p');
  EXPECT_EQ(Upload(info, "signed", icon), 200);
  EXPECT_EQ(Upload("", "forged", ""), 403);
  EXPECT_THAT(
      requests_.Rest(),
      ElementsAre(
          AllOf(StartsWith("POST /pyx/sec/set_save_data_by_signed HTTP/1.1\r\n"),
                HasSubstr("Kro-Yn-Info-Length: 100\r\n"), HasSubstr("Content-Length: 1308\r\n"),
                HasSubstr("Kro-Yn-Server-Signature: signed\r\n"),
                EndsWith("\r\n\r\n" + info + "\r\n\r\n" + icon + "\r\n\r\n" + data_)),
          AllOf(HasSubstr("Content-Length: 1004\r\n"), Not(HasSubstr("Cookie")),
                EndsWith("\r\n\r\n\r\n\r\n" + data_))));
}

TEST_F(SaveDataUploadTest, AnAnswerThatOnlyTricklesIsGivenUp) {
  Start("localhost");
  auto result =
      std::async(std::launch::async, [&] { return Upload("info", "never answered", ""); });
  ASSERT_TRUE(Eventually([&] { return trickled_ > 20; }));
  platform::WaitLimit::PassTime(std::chrono::minutes(6));
  EXPECT_EQ(Code(result.get()), 0x8041013c);
}

TEST_F(SaveDataUploadTest, TheNextUploadAvoidsAServerThatHasFailed) {
  lab::Run("ip address add 10.7.0.50/24 dev eth0 && ip link set eth0 up");
  const OtherRouter router("10.7.0.50",
                           "--address=/save.lab/127.0.0.1 --address=/save.lab/127.0.0.2");
  Start("save.lab", "save.lab");
  const KroNetDnsInfo servers = {{net::Ipv4(10, 7, 0, 1), 0}};
  ASSERT_GE(kroNetSetDnsInfo(&servers, 0), 0);
  EXPECT_EQ(Upload("info", "sick", ""), 503);
  EXPECT_THAT(FirstAddresses("save.lab"), ElementsAre(net::Ipv4(127, 0, 0, 2)));
}

TEST_F(SaveDataUploadTest, AServerOfAnotherNameGetsNothing) {
  Start("elsewhere");
  EXPECT_LT(Upload("info", "signed", ""), 0);
  EXPECT_EQ(server_->connections(), 1);
  EXPECT_THAT(requests_.Rest(), ElementsAre());
}

}  // namespace
