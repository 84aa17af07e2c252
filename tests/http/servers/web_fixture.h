// The fixture of tests against nginx (lab/web_servers/nginx.conf). The HTTP library trusts the
// authority of its certificate.
#pragma once

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <string>

#include "lab/ca_list.h"
#include "lab/network_lab.h"
#include "lab/web_client.h"
#include "lab/web_server.h"
#include "support/bytes.h"
#include "support/child_process.h"
#include "support/device.h"

constexpr char kPlain[] = "http://localhost:8080";
constexpr char kTls[] = "https://localhost:8443";

struct Answer {
  int32_t result = 0;  // the first failure of a call, or 0
  int32_t status = 0;
  std::string body = {};

  bool operator==(const Answer&) const = default;
  friend std::ostream& operator<<(std::ostream& out, const Answer& answer) {
    return out << "result " << std::hex << answer.result << std::dec << ", status " << answer.status
               << ", " << answer.body.size() << " bytes: " << answer.body.substr(0, 60);
  }
};

inline Answer Ok(std::string body) { return {0, 200, std::move(body)}; }
inline Answer Failure(uint32_t code) { return {base::ErrorCode(code)}; }
inline auto HasStatus(int32_t status) {
  return testing::AllOf(testing::Field(&Answer::result, 0),
                        testing::Field(&Answer::status, status));
}

class Request {
 public:
  Request(int32_t connection, const std::string& target, int32_t method = KRO_HTTP_METHOD_GET,
          uint64_t length = 0)
      : id(kroHttpCreateRequestWithURL(connection, method, target.c_str(), length)) {
    EXPECT_GT(id, 0);
  }
  ~Request() { kroHttpDeleteRequest(id); }
  Request(const Request&) = delete;
  Request& operator=(const Request&) = delete;

  // Sends the request with `body`, or with the last piece of it, and reads the whole answer.
  Answer Finish(std::string_view body = {}, uint32_t room_size = 1 << 16) const {
    Answer answer = {kroHttpSendRequest(id, body.data(), body.size())};
    if (answer.result >= 0) answer.result = kroHttpGetStatusCode(id, &answer.status);
    if (answer.result < 0) return answer;
    std::string room(room_size, 0);
    while ((answer.result = kroHttpReadData(id, room.data(), room_size)) > 0) {
      answer.body.append(room, 0, answer.result);
    }
    return answer;
  }

  const int32_t id;
};

inline Answer Get(int32_t connection, const std::string& target) {
  return Request(connection, target).Finish();
}

// Returns a text that gzip makes much shorter.
inline std::string Prose(size_t size) {
  std::string text;
  for (size_t line = 0; text.size() < size; ++line) {
    text += "line " + std::to_string(line * line) + " of a long text\n";
  }
  return text.substr(0, size);
}

inline auto OpenDescriptors() {
  return std::ranges::distance(std::filesystem::directory_iterator("/proc/self/fd"));
}

// Records what a client sends. It runs socat, which passes one connection from port 8090 on to
// `port`.
class Recorder {
 public:
  Recorder(const std::filesystem::path& folder, uint16_t port) : file_(folder / "recorded") {
    std::filesystem::remove(file_);
    socat_.Type("exec socat -r " + file_.string() +
                " TCP4-LISTEN:8090,reuseaddr TCP4:127.0.0.1:" + std::to_string(port) + "\n");
    EXPECT_TRUE(lab::AwaitListener(8090, socat_.pid()));
  }

  // Waits until the client has closed its connection, and returns everything that it has sent.
  std::string Finish() {
    socat_.Wait();
    return lab::Content(file_);
  }

 private:
  const std::filesystem::path file_;
  ChildProcess socat_{"/bin/sh"};
};

class WebFixture : public testing::Test {
 protected:
  void SetUp() override {
    lab::InstallCaList(device_.folder());
    ASSERT_EQ(client_.Trust(authority_), 0);
  }

  std::filesystem::path File(const std::string& name) const { return folder_ / "files" / name; }
  void Serve(const std::string& name, const std::string& content) const {
    std::filesystem::create_directories(File(name).parent_path());
    std::ofstream(File(name)) << content;
  }

  TestDevice device_{lab::OwnNetwork()};
  const std::filesystem::path folder_ = device_.folder();
  const lab::Credential authority_ =
      lab::MakeCertificate({.name = "Lab CA", .is_authority = true, .key = lab::MakeEllipticKey()});
  const lab::WebServer nginx_ = lab::WebServer::Nginx(folder_, authority_);
  lab::WebClient client_;
};
