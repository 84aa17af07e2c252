// The fixture of tests with many hosts, which need no name server: all requests go to one proxy,
// which answers in place of the hosts, even over TLS.
#pragma once

#include <deque>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "http/client/client_fixture.h"
#include "http/header/response_header.h"
#include "lab/certificates.h"
#include "support/serve_tls.h"

using Texts = std::vector<std::string>;

inline std::string Redirect(int status, const std::string& location,
                            const std::string& lines = "") {
  return Response(status, "moved", "Location: " + location + "\r\n" + lines);
}

class ManyHostsTest : public ClientTest {
 protected:
  ManyHostsTest() { kroHttpSetProxy(template_, 1, 1, "127.0.0.1", proxy_.port()); }

  void AllowTls() {
    lab::WriteCredential(lab::MakeCertificate({.name = "any"}), device_.folder() / "server");
    kroHttpsDisableOption(template_, KRO_SSL_OPTION_VERIFY_SERVER);
  }

  // Creates a request on a connection of its own.
  int32_t New(const std::string& url, int32_t method = KRO_HTTP_METHOD_GET, uint64_t length = 0) {
    return kroHttpCreateRequestWithURL(Connect(url), method, url.c_str(), length);
  }

  // Sends `request` with `piece` as the last piece of its body. The proxy answers with `responses`,
  // one after the other, and then with a 200. Returns the status of the last response, or the
  // request's failure.
  uint32_t Run(int32_t request, const Texts& responses = {}, std::string_view piece = {}) {
    {
      std::lock_guard hold(lock_);
      responses_.assign(responses.begin(), responses.end());
      seen_.clear();
    }
    Send(request, piece);
    const uint32_t status = Status(request);
    kroHttpDeleteRequest(request);
    return status;
  }
  uint32_t Run(const std::string& url, const Texts& responses = {}) {
    return Run(New(url), responses);
  }

  // Returns what the last Run has asked the proxy for: "METHOD target body" for each attempt. The
  // target is a URL, or a path if the request came over TLS.
  Texts Asked() const {
    Texts asked;
    for (const std::string& request : Seen()) {
      const std::string body = request.substr(request.find("\r\n\r\n") + 4);
      asked.push_back(request.substr(0, request.find(" HTTP/")) + (body.empty() ? "" : " " + body));
    }
    return asked;
  }
  // Returns the value of a header line in each attempt of the last Run. It is empty if there was no
  // such line.
  Texts Sent(std::string_view name) const {
    Texts values;
    for (const std::string& request : Seen()) {
      std::string_view rest = request;
      values.emplace_back(http::TakeField(rest, name).value_or(""));
    }
    return values;
  }

  int connections() const { return proxy_.connections(); }
  std::string proxy_url() const { return proxy_.Url(); }

 private:
  Texts Seen() const {
    std::lock_guard hold(lock_);
    return seen_;
  }

  std::string Answer(const std::string& request) {
    std::lock_guard hold(lock_);
    seen_.push_back(request);
    if (responses_.empty()) return Response(200);
    const std::string response = std::move(responses_.front());
    responses_.pop_front();
    return response;
  }

  void Serve(Peer& peer) {
    for (std::string request; !(request = peer.ReadRequest()).empty();) {
      const std::string response = Answer(request);
      peer.Send(response);
      if (request.starts_with("CONNECT") && response == Response(200)) {
        return ServeTls(peer, device_.folder() / "server",
                        [this](const std::string& inner) { return Answer(inner); });
      }
    }
  }

  mutable std::mutex lock_;
  std::deque<std::string> responses_;
  Texts seen_;
  ScriptedServer proxy_{[this](Peer& peer) { Serve(peer); }};
};
