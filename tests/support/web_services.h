// Stands in for the three media services. It is an HTTPS server on the loopback interface that
// remembers each request and gives the answers that the test wants. A test that uses it links
// lab_ca_list and lab_tls_peer.
//
//   WebServices services;
//   TestDevice device{services.DeviceConf()};
//   lab::InstallCaList(device.folder());
#pragma once

#include <atomic>
#include <deque>
#include <mutex>
#include <string>
#include <vector>

#include "lab/ca_list.h"
#include "lab/tls_peer.h"
#include "support/scripted_server.h"

struct WebRequest {
  // Returns the method and the path with its query: "POST /path?query".
  std::string Target() const { return head.substr(0, head.find(" HTTP/1.1\r\n")); }
  // Returns the value of a header line, or an empty string if there is none. The case of the name
  // matters.
  std::string Header(const std::string& name) const {
    const size_t at = head.find("\r\n" + name + ": ");
    if (at == head.npos) return "";
    const size_t start = at + name.size() + 4;
    return head.substr(start, head.find('\r', start) - start);
  }

  std::string head;
  std::string body;
};

class WebServices {
 public:
  // Makes a certificate for a host. If it is `trusted`, an authority of the device's list has
  // issued it. It uses the authority's key, which saves the time of making another.
  static lab::Credential Certificate(const std::string& host, bool trusted = true) {
    const lab::Credential authority = lab::ListedAuthority(0);
    return lab::MakeCertificate(
        {.name = host, .issuer = trusted ? &authority : nullptr, .key = authority.key});
  }

  std::string Host() const { return "localhost:" + std::to_string(server_.port()); }
  std::string DeviceConf() const {
    std::string conf;
    for (const char* name : {"social_api", "social_video", "microblog", "video_upload"}) {
      conf += name + ("_host = " + Host()) + "\n";
    }
    return conf;
  }

  // Sets the certificate that the server shows from the next connection on.
  void Present(const lab::Credential& credential) {
    const std::lock_guard hold(lock_);
    credential_ = credential;
  }
  // Adds an answer to the queue, from which each complete request takes the next one. If the queue
  // is empty when a request comes, its connection is closed.
  void Answer(int status, std::string_view body = "", std::string_view lines = "") {
    Queue({Response(status, body, lines), false});
  }
  // Adds an answer that consists of these bytes and the end of the connection.
  void AnswerAndClose(const std::string& bytes) { Queue({bytes, true}); }
  // From now on, the server refuses each upload with this status before it has the body, and closes
  // the connection.
  void RefuseUploads(int status) { early_refusal_ = status; }
  // Adds an answer that never comes, while the connection stays open.
  void KeepSilent() { Queue({"", false}); }
  // Adds an answer that begins with these bytes and then continues for ever, one byte at a time.
  void Trickle(const std::string& begin) { Queue({begin, false, true}); }

  // Returns the requests so far. A complete request is among them before its answer is sent. An
  // incomplete one appears some time after its connection has ended.
  std::vector<WebRequest> requests() const {
    const std::lock_guard hold(lock_);
    return requests_;
  }
  std::vector<std::string> Targets() const {
    std::vector<std::string> targets;
    for (const WebRequest& request : requests()) targets.push_back(request.Target());
    return targets;
  }
  int connections() const { return server_.connections(); }
  bool AllClosed() const { return server_.closed() == server_.connections(); }

 private:
  struct Reply {
    std::string bytes;
    bool close;
    bool trickles = false;
  };

  void Queue(const Reply& reply) {
    const std::lock_guard hold(lock_);
    answers_.push_back(reply);
  }

  void Serve(Peer& peer) {
    std::unique_lock hold(lock_);
    lab::TlsEnd tls(credential_);
    hold.unlock();
    tls.Attach(base::Descriptor(dup(peer.socket())));
    if (!tls.Handshake()) return;
    WebRequest request;
    while (!request.head.ends_with("\r\n\r\n")) {
      const std::string byte = tls.Receive(1);
      if (byte.empty()) return;
      request.head += byte;
    }
    if (early_refusal_ != 0 && request.head.starts_with("POST")) {
      tls.Send(Response(early_refusal_));
      return;
    }
    const size_t length = std::stoull("0" + request.Header("Content-Length"));
    request.body = tls.Receive(length);

    hold.lock();
    requests_.push_back(request);
    if (request.body.size() < length || answers_.empty()) return;
    const Reply answer = answers_.front();
    answers_.pop_front();
    hold.unlock();
    if (!answer.bytes.empty()) tls.Send(answer.bytes);
    while (answer.trickles && tls.Send("x"))
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    if (!answer.close) tls.ReceiveRecord();  // until the client closes
  }

  mutable std::mutex lock_;
  lab::Credential credential_ = Certificate("localhost");
  std::deque<Reply> answers_;
  std::vector<WebRequest> requests_;
  std::atomic<int> early_refusal_ = 0;
  ScriptedServer server_{[this](Peer& peer) { Serve(peer); }};
};
