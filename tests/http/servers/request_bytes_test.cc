// What lab/web_calls sends, as socat sees it on its way to nginx.
#include "http/servers/web_fixture.h"
#include "support/sample_settings.h"

namespace {

using testing::EndsWith;

class RequestBytesTest : public WebFixture {
 protected:
  // Creates a context ($1), makes the calls, and returns the bytes that were sent.
  std::string Sent(std::initializer_list<std::string> calls) {
    Recorder recorder(folder_, 8080);
    std::string command = "'" WEB_CALLS "' 'kroHttpInit 0 0 65536'";
    for (const std::string& call : calls) command += " '" + call + "'";
    printed_ = lab::Run(command);
    return recorder.Finish();
  }

  const std::string version_11_ = "kroHttpCreateTemplate $1 abc 2 0";
  const std::string connect_ = "kroHttpCreateConnectionWithURL $2 http://127.0.0.1:8090 1";
  const std::string send_ = R"(kroHttpSendRequest $4 "" 0)";
  std::string printed_;
};

TEST_F(RequestBytesTest, AreExact) {
  MakeSampleDevice(device_);
  Serve("a", "text");
  EXPECT_EQ(Sent({version_11_, connect_, "kroHttpCreateRequest $3 0 /a?b#c 0",
                  "kroHttpAddRequestHeader $4 X-T 1 0", send_, "kroHttpGetStatusCode $4",
                  "kroHttpReadData $4 100"}),
            "GET /a?b#c HTTP/1.1\r\nX-T: 1\r\nHost: 127.0.0.1:8090\r\n"
            "User-Agent: abc libhttp/1.61 (Varnholt)\r\nConnection: Keep-Alive\r\n\r\n");
  EXPECT_THAT(printed_,
              EndsWith("0x00000001\n0x10010001\n0x20010001\n0x30010001\n0x00000000\n0x00000000\n"
                       "0x00000000 0xc8\ntext\n0x00000004\n"));

  const std::string hello = "kroHttpSendRequest $4 hello 5";
  EXPECT_THAT(Sent({version_11_, connect_, "kroHttpCreateRequest $3 1 /logged 5", hello}),
              EndsWith("Connection: Keep-Alive\r\nContent-Length: 5\r\n\r\nhello"));
  EXPECT_THAT(Sent({version_11_, connect_, "kroHttpCreateRequest $3 1 /logged 0",
                    "kroHttpSetChunkedTransferEnabled $4 1", hello, send_}),
              EndsWith("\r\n\r\n5\r\nhello\r\n0\r\n\r\n"));

  EXPECT_EQ(Sent({"kroHttpCreateTemplate $1 abc 1 0",
                  "kroHttpCreateConnectionWithURL $2 http://127.0.0.1:8090 0",
                  "kroHttpCreateRequest $3 0 /a 0", send_}),
            "GET /a HTTP/1.0\r\nHost: 127.0.0.1:8090\r\n"
            "User-Agent: abc libhttp/1.61 (Varnholt)\r\nConnection: close\r\n\r\n");

  EXPECT_EQ(
      Sent({version_11_, "kroHttpCreateConnectionWithURL $2 http://h.test:81 1",
            "kroHttpCreateRequest $3 0 /a 0", "kroHttpSetProxy $3 1 0 127.0.0.1 8090", send_}),
      "GET http://h.test:81/a HTTP/1.1\r\nHost: h.test:81\r\n"
      "User-Agent: abc libhttp/1.61 (Varnholt)\r\nProxy-Connection: Keep-Alive\r\n\r\n");
}

}  // namespace
