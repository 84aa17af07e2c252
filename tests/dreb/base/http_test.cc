// Transactions, the HTTP reader and multipart bodies, while network control is online.
#include <poll.h>

#include <future>

#include "dreb/base/base_fixture.h"
#include "dreb/base/http/http_multipart.h"
#include "dreb/base/http/http_reader.h"
#include "dreb/base/http/net_check.h"
#include "lab/ca_list.h"
#include "lab/web_server.h"
#include "net/libnet/resolver/dns_servers.h"
#include "net/netctl/netctl_fixture.h"
#include "platform/net/wait_limit.h"
#include "ssl/ssl.h"
#include "support/bytes.h"
#include "support/eventually.h"
#include "support/files.h"
#include "support/first_addresses.h"
#include "support/other_router.h"
#include "support/output.h"
#include "support/serve_tls.h"

namespace oru {
namespace {

using namespace std::chrono_literals;
using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

class OfflineTest : public NetCtlTest {
 protected:
  void SetUp() override {
    NetCtlTest::SetUp();
    lab::InstallCaList(device_.folder());
    Init(StaticEthernet("10.7.0.7"));
    ASSERT_EQ(OruHttp::init(-1, -1), 0);
  }
  ~OfflineTest() override { OruHttp::term(); }

  EngineBase base_{device_};
  TestCancel cancel_;
};

class OnlineTest : public OfflineTest {
 protected:
  void SetUp() override {
    OfflineTest::SetUp();
    ASSERT_TRUE(Connects(kroNetCtlConnectHul()));
  }

  // Returns the bytes that were read, or the error code as a hexadecimal number.
  static std::string Outcome(int32_t result, const std::string& bytes, uint64_t count) {
    return result < 0 ? (std::ostringstream() << std::hex << result).str() : bytes.substr(0, count);
  }
  static std::string Read(OruReader& reader, size_t size) {
    std::string bytes(size, '\0');
    uint64_t count = 0;
    const int32_t result = reader.read(bytes.data(), size, &count);
    return Outcome(result, bytes, count);
  }
  static std::string ReadAt(OruReader& reader, int64_t offset, size_t size) {
    std::string bytes(size, '\0');
    uint64_t count = 0;
    const int32_t result = reader.readOffset(bytes.data(), size, offset, &count);
    return Outcome(result, bytes, count);
  }
};

TEST_F(OfflineTest, TheWaitForAnAddressEndsByTimeCancelOrAddress) {
  const auto wait = [&](int32_t seconds, auto meanwhile) {
    auto result = std::async(util::OruNetCheck::waitIpObtained, &cancel_, seconds);
    EXPECT_TRUE(AwaitTimedWait(0s, 1s));
    meanwhile();
    EXPECT_TRUE(
        PassTimeUntil(1s, [&] { return result.wait_for(0s) == std::future_status::ready; }));
    return Code(result.get());
  };
  EXPECT_EQ(Code(util::OruNetCheck::waitIpObtained(nullptr, 0)), 0x80990045);
  EXPECT_EQ(wait(30, [] {}), 0x80990045);
  EXPECT_EQ(wait(-1, [&] { EXPECT_TRUE(Connects(kroNetCtlConnectHul())); }), 0u);
  EXPECT_TRUE(Disconnects());
  EXPECT_EQ(wait(-1, [&] { cancel_.Cancel(); }), 0x8099000b);
}

TEST_F(OfflineTest, AStartThatFailsSaysWhereAndLeavesReadersHarmless) {
  OruHttp::term();
  std::vector<int32_t> contexts;
  for (int32_t id; (id = kroSslInit(0x20000)) > 0;) contexts.push_back(id);
  int32_t result;
  EXPECT_THAT(CapturedOutput([&] { result = OruHttp::init(-1, -1); }),
              HasSubstr("] kroSslInit() error :[-"));
  EXPECT_LT(result, 0);
  EXPECT_EQ(Code(OruHttpTransaction().create("http://h/", "GET", nullptr)), 0x80990002);
  for (const int32_t id : contexts) kroSslTerm(id);
}

TEST_F(OnlineTest, ReadsOnWithOneRequestAndJumpsWithAnother) {
  const std::string content = RandomBytes(5'000'000);
  WriteFile(device_.folder() / "web/files/file", content);
  const auto server = lab::WebServer::Nginx(device_.folder() / "web", lab::ListedAuthority(0));
  OruHttpReader reader(&cancel_);
  ASSERT_EQ(reader.open("https://localhost:8443/file"), 0);
  EXPECT_TRUE(Read(reader, 1000) == content.substr(0, 1000));
  EXPECT_EQ(ReadAt(reader, 1000, 10), content.substr(1000, 10));
  EXPECT_TRUE(ReadAt(reader, 3'000'000, 1'999'999) == content.substr(3'000'000, 1'999'999));
  EXPECT_EQ(reader.getContentLength(), 5'000'000);
  EXPECT_FALSE(reader.isEof());
  EXPECT_EQ(Read(reader, 10), content.substr(4'999'999));
  EXPECT_TRUE(reader.isEof());

  EXPECT_EQ(Code(reader.open("ftp://localhost:8080/file")), 0x80990004);
  EXPECT_EQ(Code(reader.open("HTTP://localhost:8080/file")), 0x80990004);
  EXPECT_EQ(Code(reader.open("http://localhost:8080/none")), 0x80990027);
  EXPECT_THAT(server.Log(3), ElementsAre("GET /file 200", "GET /file 206", "GET /none 404"));
}

TEST_F(OnlineTest, ALoginPageLeavesNothingBehindForTheNextRequest) {
  ScriptedServer server{Response(301, "", "Location: /login\r\nSet-Cookie: visitor=1\r\n"),
                        Response(200, "Please log in."), Response(200, "package")};
  OruHttpReader reader(&cancel_);
  ASSERT_EQ(reader.open(server.Url("/package").c_str()), 0);
  EXPECT_EQ(Read(reader, 100), "Please log in.");
  ASSERT_EQ(reader.open(server.Url("/package").c_str()), 0);
  EXPECT_EQ(Read(reader, 100), "package");
  EXPECT_THAT(server.requests(), ElementsAre(StartsWith("GET /package "), StartsWith("GET /login "),
                                             StartsWith("GET /package ")));
  EXPECT_THAT(server.requests(), Each(Not(HasSubstr("Cookie:"))));
}

TEST_F(OnlineTest, ResumesAtTheRightByteWhateverTheServerDoes) {
  const std::string content = RandomBytes(100'000);
  const auto from = [&](size_t start) {
    return Response(206, content.substr(start),
                    "Content-Range: bytes " + std::to_string(start) + "-99999/100000\r\n");
  };
  const std::string unmeasured = "HTTP/1.1 200 X\r\nConnection: close\r\n\r\n";
  const std::pair<std::string, bool> cases[] = {
      {from(70000), true},
      {Response(200, content), true},
      {unmeasured + content, true},
      {from(65536), true},
      {from(70001), false},
      {Response(206, content.substr(70000)), false},
      {Response(206, content, "Content-Range: bytes */100000\r\n"), false},
      {Response(206, content.substr(70000), "Content-Range: bytes 70000-99998/100000\r\n"), false},
      {Response(200, content.substr(0, 69999)), false},
      {unmeasured + content.substr(0, 69999), false},
      {Response(416, content), false},
  };
  for (const auto& [answer, good] : cases) {
    SCOPED_TRACE(answer.substr(0, answer.find("\r\n\r\n")));
    Inbox<std::string> requests;
    ScriptedServer server([&, bytes = answer](Peer& peer) {
      requests.Put(peer.ReadRequest());
      peer.Send(bytes);
    });
    OruHttpReader reader(nullptr);
    EXPECT_EQ(Code(reader.open(server.Url().c_str(), 70000)), good ? 0 : 0x80990027);
    EXPECT_TRUE(Read(reader, 40000) == (good ? content.substr(70000) : "80990027"));
    EXPECT_EQ(reader.isEof(), good && !answer.starts_with(unmeasured));
    EXPECT_THAT(requests.Rest(),
                ElementsAre(AllOf(HasSubstr("\nRange: bytes=70000-\r"),
                                  HasSubstr("\nAccept: */*\r"), HasSubstr("\nPragma: no-cache\r"),
                                  HasSubstr("\nCache-Control: no-cache\r"))));
  }
}

TEST_F(OnlineTest, AsksForTheRestWhenAServerGivesOnlyAPartOfTheRange) {
  const auto part = [](const std::string& range, const char* bytes) {
    return Response(206, bytes, "Content-Range: bytes " + range + "/10\r\n");
  };
  ScriptedServer server({part("2-4", "234"), part("5-7", "567"), part("8-9", "89"),
                         part("2-4", "234"), part("2-4", "234")});
  OruHttpReader reader(nullptr);
  ASSERT_EQ(reader.open(server.Url().c_str(), 2), 0);
  EXPECT_EQ(reader.getContentLength(), 10);
  EXPECT_EQ(Read(reader, 3), "234");
  EXPECT_FALSE(reader.isEof());
  EXPECT_EQ(Read(reader, 100), "56789");
  EXPECT_TRUE(reader.isEof());
  EXPECT_THAT(server.requests().at(2), HasSubstr("\nRange: bytes=8-\r"));

  ASSERT_EQ(reader.seek(2, SEEK_SET, nullptr), 0);
  EXPECT_EQ(Read(reader, 100), "80990027");  // the same part again and again
}

TEST_F(OnlineTest, AsksOnUntilASourceOfUnknownLengthEnds) {
  const std::string lines = "Content-Range: bytes 26-36/*\r\n";
  ScriptedServer server({Response(206, "the rest is", lines),
                         Response(206, " here", "Content-Range: bytes 37-41/*\r\n"),
                         Response(416)});
  OruHttpReader reader(nullptr);
  ASSERT_EQ(reader.open(server.Url().c_str(), 26), 0);
  EXPECT_EQ(Read(reader, 100), "the rest is here");
  EXPECT_TRUE(reader.isEof());
  EXPECT_EQ(Read(reader, 100), "");
  EXPECT_EQ(reader.getContentLength(), 42);
  EXPECT_THAT(server.requests().at(2), HasSubstr("\nRange: bytes=42-\r"));
}

TEST_F(OnlineTest, ResumesAfterALostConnectionAndAfterARefusal) {
  const std::string answers[] = {"HTTP/1.1 200 X\r\nContent-Length: 10\r\n\r\n0123456",
                                 Response(503, "an error page"),
                                 Response(206, "456789", "Content-Range: bytes 4-9/10\r\n")};
  ScriptedServer server([&](Peer& peer) {
    EXPECT_EQ(peer.ReadRequest().find("Range: bytes=4-") != std::string::npos, peer.number() > 0);
    peer.Send(answers[peer.number()]);
  });
  OruHttpReader reader(nullptr);
  ASSERT_EQ(reader.open(server.Url().c_str()), 0);
  EXPECT_EQ(Read(reader, 4), "0123");
  EXPECT_EQ(Read(reader, 6), "80431064") << "three bytes are no success";
  EXPECT_EQ(ReadAt(reader, 4, 6), "80990027");
  EXPECT_EQ(ReadAt(reader, 4, 6), "456789");
  EXPECT_TRUE(reader.isEof());
}

// While a service replaces its files, another server may have other versions of them.
TEST_F(OnlineTest, StaysWithAServerWhileItWorks) {
  const OtherRouter router("10.7.0.50",
                           "--address=/mirrors.lab/127.0.0.1 --address=/mirrors.lab/127.0.0.2");
  const KroNetDnsInfo servers = {{net::Ipv4(10, 7, 0, 1), 0}};
  ASSERT_GE(kroNetSetDnsInfo(&servers, 0), 0);
  const auto first_addresses = [] { return FirstAddresses("mirrors.lab"); };
  const KroNetInAddr own = net::Ipv4(127, 0, 0, 1), other = net::Ipv4(127, 0, 0, 2);
  EXPECT_THAT(first_addresses(), ElementsAre(own, other));

  const std::string block =
      "HTTP/1.1 200 X\r\nContent-Length: 99999\r\n\r\n" + std::string(65536, '0');
  const std::string answers[] = {Response(200), Response(503), block,
                                 "HTTP/1.1 200 X\r\nContent-Length: 9\r\n\r\n0", block};
  ScriptedServer server([&](Peer& peer) {
    peer.ReadRequest();
    peer.Send(answers[peer.number()]);
    if (peer.number() == 4) peer.ReadToEnd();
  });
  OruHttpReader reader(nullptr);
  EXPECT_EQ(reader.open(server.Url().c_str()), 0);
  EXPECT_THAT(first_addresses(), ElementsAre(own));
  EXPECT_LT(reader.open(server.Url().c_str()), 0);
  EXPECT_THAT(first_addresses(), ElementsAre(other));
  EXPECT_EQ(reader.open(server.Url().c_str()), 0);
  EXPECT_THAT(first_addresses(), ElementsAre(own));
  EXPECT_EQ(Read(reader, 99'999), "80431064") << "the body breaks off";
  EXPECT_THAT(first_addresses(), ElementsAre(own, other)) << "a block has arrived";
  EXPECT_EQ(reader.open(server.Url().c_str()), 0);
  EXPECT_EQ(Read(reader, 9), "80431064");
  EXPECT_THAT(first_addresses(), ElementsAre(other));

  OruHttpClient::CreateParam param("");
  param.receive_timeout_s = 1;
  const OruHttpClient impatient(param);
  OruHttpReader waiting(impatient, nullptr);
  EXPECT_EQ(waiting.open(server.Url().c_str()), 0);
  EXPECT_EQ(Read(waiting, 65536).size(), 65536u);
  EXPECT_EQ(Read(waiting, 1), "80431068") << "the server falls silent";
  EXPECT_THAT(first_addresses(), ElementsAre(other)) << "though a block has arrived";
}

// The beginning of a source is read. Each of these answers comes to the request for the rest.
TEST_F(OnlineTest, GivesNoByteOfAnotherSource) {
  const auto rest = [](const std::string& lines, const char* total = "10") {
    return Response(206, "456789",
                    "Content-Range: bytes 4-9/" + std::string(total) + "\r\n" + lines);
  };
  const std::string tag = "ETag: \"a\"\r\n",
                    date = "Last-Modified: Mon, 01 Jan 2024 00:00:00 GMT\r\n";
  const std::string other_date = "Last-Modified: Tue, 02 Jan 2024 00:00:00 GMT\r\n";
  const struct {
    std::string lines;
    std::string answer;
    const char* result;
  } cases[] = {
      {tag, rest(tag), "456789"},
      {tag, rest(""), "8099006d"},
      {tag + date, rest(tag + other_date), "456789"},
      {tag + date, rest("ETag: \"b\"\r\n" + date), "456789"},
      {tag + date, rest("ETag: \"b\"\r\n" + other_date), "8099006d"},
      {tag, Response(200, "0123456789", tag), "456789"},
      {tag, rest("ETag: \"b\"\r\n"), "8099006d"},
      {tag, Response(200, "XXXXXXXXXX", "ETag: \"b\"\r\n"), "8099006d"},
      {tag, Response(200, "XXXXXXXXXX"), "8099006d"},
      {tag, rest(tag, "11"), "80990050"},
      {tag, Response(200, "XXXXXXXX", tag), "8099003a"},
      {"ETag: W/\"a\"\r\n" + date, rest(other_date), "8099006d"},
      {date, rest(tag + date), "456789"},
      {"", rest(tag), "456789"},
      {"", rest("", "11"), "80990050"},
      {"ETag: \"a\"\r\n b\r\n", rest(tag), "456789"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(&each - cases);
    ScriptedServer server([&](Peer& peer) {
      peer.ReadRequest();
      peer.Send(peer.number() == 0 ? Response(200, "0123456789", each.lines) : each.answer);
    });
    OruHttpReader reader(nullptr);
    ASSERT_EQ(reader.open(server.Url().c_str()), 0);
    EXPECT_EQ(ReadAt(reader, 4, 6), each.result);
  }
}

TEST_F(OnlineTest, RefusesAnAnswerThatIsNotTheAnnouncedSource) {
  const std::string chunked =
      "HTTP/1.1 200 X\r\nTransfer-Encoding: chunked\r\n\r\n4\r\n0123\r\n0\r\n\r\n";
  ScriptedServer server({Response(200, "a login page"), Response(200, "012"), chunked,
                         Response(200, "0123", "ETag: \"a\"\r\n")});
  OruHttpReader reader(nullptr);
  OruSourceIdentity identity = {.length = 4};
  for (const uint32_t result : {0x80990050, 0x8099003a, 0x80990027, 0u}) {
    EXPECT_EQ(Code(reader.open(server.Url().c_str(), 0, identity)), result);
    EXPECT_EQ(identity.validator, result == 0 ? "\"a\"" : "");
  }
}

TEST_F(OnlineTest, AChunkedBodyHasNoLengthButAllItsBytes) {
  const std::string content = RandomBytes(70000);
  ScriptedServer server(
      {Response(200, "x"), "HTTP/1.1 200 X\r\nTransfer-Encoding: chunked\r\n\r\n11170\r\n" +
                               content + "\r\n0\r\n\r\n"});
  OruHttpReader reader(nullptr);
  ASSERT_EQ(reader.open(server.Url().c_str()), 0);
  ASSERT_EQ(reader.open(server.Url().c_str()), 0);
  uint64_t length;
  EXPECT_EQ(Code(reader.getLength(length)), 0x80990028);
  EXPECT_FALSE(reader.isEof());
  EXPECT_TRUE(Read(reader, 80000) == content);
  EXPECT_EQ(Read(reader, 1), "");
}

TEST_F(OnlineTest, AServerThatCannotProveItsNameHearsNoRequest) {
  const lab::Credential listed = lab::ListedAuthority(0);
  const lab::Credential own = lab::MakeCertificate({.name = "localhost", .key = listed.key});
  const lab::Credential other =
      lab::MakeCertificate({.name = "h", .issuer = &listed, .key = own.key});
  for (const lab::Credential& credential : {own, other}) {
    lab::WriteCredential(credential, device_.folder() / "server");
    ScriptedServer server([&](Peer& peer) {
      ServeTls(peer, device_.folder() / "server", [](const std::string& request) {
        ADD_FAILURE() << request;
        return Response(200);
      });
    });
    const std::string url = "https://localhost:" + std::to_string(server.port());
    EXPECT_LT(OruHttpReader(nullptr).open(url.c_str()), 0);
    EXPECT_EQ(server.connections(), 1);
  }
}

TEST_F(OnlineTest, ACancelEndsARequestWheneverItComes) {
  ScriptedServer silent([&](Peer& peer) {
    peer.ReadRequest();
    cancel_.Cancel();
    peer.ReadToEnd();
  });
  EXPECT_EQ(Code(OruHttpReader(&cancel_).open(silent.Url().c_str())), 0x80431080) << "no time-out";
  EXPECT_EQ(Code(OruHttpTransaction().create(silent.Url().c_str(), "GET", &cancel_)), 0x8099000b);
  cancel_.Cancel();  // must not reach the transaction, which has ended
}

TEST_F(OnlineTest, AClientGivesItsAgentAndItsCredentials) {
  ScriptedServer server({Response(401, "", "WWW-Authenticate: Basic realm=\"r\"\r\n"),
                         Response(200), Response(200), Response(200), Response(200)});
  OruHttpClient::CreateParam param("Agent");
  param.user_name = "u";
  param.password = "p";
  const OruHttpClient client(param);
  OruHttpTransaction transaction(client);
  for (const char* method : {"P", "PU", "get", "GETX"}) {
    ASSERT_EQ(transaction.create(server.Url().c_str(), method, nullptr), 0);
    ASSERT_EQ(transaction.sendRequest(nullptr, 0), 0);
  }
  EXPECT_THAT(server.requests(),
              ElementsAre(AllOf(StartsWith("POST "), HasSubstr("User-Agent: Agent")),
                          HasSubstr("Authorization: Basic dTpw"), StartsWith("PUT "),
                          StartsWith("GET "), StartsWith("GET ")));
}

TEST_F(OnlineTest, AClientsTimeOutIsInSeconds) {
  ScriptedServer server([](Peer& peer) {
    peer.ReadRequest();
    pollfd closed = {peer.socket(), POLLIN, 0};
    EXPECT_EQ(poll(&closed, 1, 20'000), 1) << "the default has stayed";
  });
  OruHttpClient::CreateParam param("");
  param.receive_timeout_s = 1;
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(Code(OruHttpReader(OruHttpClient(param), nullptr).open(server.Url().c_str())),
            0x80431068);
  EXPECT_GT(std::chrono::steady_clock::now() - start, 900ms);
}

TEST_F(OnlineTest, AServerThatOnlyTricklesIsGivenUp) {
  for (const char* begin :
       {"HTTP/1.1 200 X\r\nA: ", "HTTP/1.1 200 X\r\nContent-Length: 99999\r\n\r\n"}) {
    std::atomic<int> sent = 0;
    ScriptedServer server([&](Peer& peer) {
      peer.ReadHeader();
      for (peer.Send(begin); peer.Send("a"); ++sent) std::this_thread::sleep_for(1ms);
    });
    auto end = std::async(std::launch::async, [&] {
      OruHttpReader reader(nullptr);
      reader.open(server.Url().c_str());
      return Read(reader, 99999);
    });
    EXPECT_TRUE(Eventually([&] { return sent > 20; }));
    // The call that has to time out may only begin now, so time has to pass more than once.
    EXPECT_TRUE(Eventually([&] {
      platform::WaitLimit::PassTime(6min);
      return end.wait_for(10ms) == std::future_status::ready;
    }));
    EXPECT_EQ(end.get(), "8041013c") << begin;
  }
}

TEST_F(OnlineTest, WhatAServerCallsItsFileIsMadeHarmless) {
  const struct {
    const char* line;
    int32_t (OruHttpReader::*get)(orustring&) const;
    const char* expected;
  } cases[] = {
      {"Content-Disposition: a; filename=\"../d/my:file?.pkg\"", &OruHttpReader::getFilename,
       "my_file_.pkg"},
      {"Content-Disposition: filename= . abc . ;size=1", &OruHttpReader::getFilename, "abc ."},
      {"Content-Disposition: filename=\"open", &OruHttpReader::getFilename, "y.bin"},
      {"Content-Disposition: filename=a/..", &OruHttpReader::getFilename, "y.bin"},
      {"Content-Disposition:", &OruHttpReader::getFilename, "y.bin"},
      {"WWW-Authenticate: Basic realm=\"a/b\"", &OruHttpReader::getRealm, "b"},
      {"WWW-Authenticate: Basic", &OruHttpReader::getRealm, ""},
      {"content-type: text/html; charset=utf-8", &OruHttpReader::getMimetype, "text/html"},
      {"Content-Type: invalid", &OruHttpReader::getMimetype, ""},
  };
  for (const auto& [line, get, expected] : cases) {
    ScriptedServer server({Response(200, "", line + std::string("\r\n"))});
    OruHttpReader reader(nullptr);
    ASSERT_EQ(reader.open(server.Url("/x/y.bin").c_str()), 0);
    orustring value = "old";
    EXPECT_EQ(Code((reader.*get)(value)), *expected != '\0' ? 0 : 0x8099002f) << line;
    EXPECT_EQ(value, expected);
  }
}

TEST_F(OnlineTest, FindsAnAddress) {
  orustring address;
  EXPECT_EQ(OruHttp::getIpAddress("127.0.0.1", {}, address), 0);
  EXPECT_EQ(address, "127.0.0.1");
}

class MultiPartTest : public OnlineTest, public OruHttpProgress {
 protected:
  void onProgress(uint32_t size, uint32_t) override {
    sizes_.push_back(size);
    if (cut_file_) std::filesystem::resize_file(file_, 10000);
  }

  int32_t Post(OruHttpMultiPart& body) {
    body.setProgress(this);
    uint64_t length;
    OruHttpTransaction transaction;
    int32_t result = body.getContentLength(length);
    if (result == 0) result = transaction.create(server_.Url().c_str(), "POST", length, nullptr);
    if (result == 0) result = body.setRequestHeader(transaction);
    return result < 0 ? result : body.sendRequest(transaction);
  }

  ScriptedServer server_{Response(200), Response(200)};
  const std::filesystem::path file_ = device_.user_partition() / "pic.jpg";
  std::vector<uint32_t> sizes_;
  bool cut_file_ = false;
};

TEST_F(MultiPartTest, HasExactlyTheBytesThatItAnnounces) {
  OruHttpMultiPart body;
  body.setBoundary("X");
  body.pushBackFormDataString("a", "1");
  ASSERT_EQ(Post(body), 0);
  EXPECT_THAT(
      server_.requests()[0],
      AllOf(HasSubstr("Content-Length: 59\r"),
            testing::EndsWith("\r\n\r\n--X\r\nContent-Disposition: form-data; name=\"a\"\r\n"
                              "\r\n1\r\n--X--\r\n")));

  WriteFile(file_, RandomBytes(20000));
  body.setBoundary("");
  body.pushBackFormDataString("b\"\r\nEvil: 1", "");
  body.pushBackFormDataFile("c", "/user/pic.jpg", "image/jpeg");
  ASSERT_EQ(Post(body), 0);
  EXPECT_THAT(sizes_, ElementsAre(8192, 16384, 20000));
  const std::string request = server_.requests()[1];
  WriteFile(device_.folder() / "request", request.substr(request.find('\n') + 1));
  EXPECT_EQ(lab::Run("cd " + device_.folder().string() + R"( && python3 -c '
import email
for part in email.message_from_bytes(open("request", "rb").read()).get_payload():
    data = part.get_payload(decode=True)
    print(part.get_param("name", header="content-disposition"), part.get_filename(),
          part.get_content_type(), len(data), data == open(")" +
                     file_.string() + R"(", "rb").read())
')"),
            "a None text/plain 1 False\nb%22%0D%0AEvil: 1 None text/plain 0 False\n"
            "c pic.jpg image/jpeg 20000 True\n");
}

TEST_F(MultiPartTest, AFileThatIsMissingOrShrinksIsAFailure) {
  OruHttpMultiPart body;
  body.pushBackFormDataFile("c", "/user/pic.jpg", "");
  EXPECT_EQ(Post(body), -1);
  WriteFile(file_, RandomBytes(20000));
  cut_file_ = true;
  EXPECT_EQ(Code(Post(body)), 0x8099003a);
}

}  // namespace
}  // namespace oru
