// Two servers, one for the update list and one for version files (over TLS), and a device that
// knows both. A server answers one request on each connection.
#pragma once

#include <mutex>
#include <string>

#include "lab/ca_list.h"
#include "lab/tls_peer.h"
#include "support/device.h"
#include "support/inbox.h"
#include "support/scripted_server.h"
#include "updater/documents.h"

inline std::string Chunked(const std::string& body) {
  char size[20];
  snprintf(size, sizeof size, "%zx", body.size());
  return "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n" + (size + ("\r\n" + body)) +
         "\r\n0\r\n\r\n";
}

class UpdateServers {
 public:
  // With this text as its answer, a server sends nothing and waits until the client gives up.
  static constexpr char kSilence[] = "";

  class Answers {
   public:
    explicit Answers(std::string answer) : answer_(std::move(answer)) {}
    void Set(const std::string& answer) {
      std::lock_guard hold(lock_);
      answer_ = answer;
    }
    std::string For(const std::string& request) {
      std::lock_guard hold(lock_);
      requests.Put(request);
      return answer_;
    }

    Inbox<std::string> requests;

   private:
    std::mutex lock_;
    std::string answer_;
  };

  UpdateServers() {
    lab::InstallCaList(device.folder());
    Certify({.name = "localhost"});
  }

  // Gives the patch server another certificate.
  void Certify(lab::CertificateOrder order,
               const lab::Credential& issuer = lab::ListedAuthority(0)) {
    order.issuer = &issuer;
    order.key = lab::ListedAuthority(1).key;  // making a new key would take long
    std::lock_guard hold(credential_lock);
    credential = lab::MakeCertificate(order);
  }

  void ServePatch(Peer& peer) {
    std::unique_lock hold(credential_lock);
    lab::TlsEnd tls(credential);
    hold.unlock();
    tls.Attach(base::Descriptor(dup(peer.socket())));
    if (!tls.Handshake()) return;
    const std::string answer = patch.For(tls.ReceiveRecord());
    if (answer == kSilence) {
      tls.ReceiveRecord();
    } else {
      tls.Send(answer);
    }
  }

  std::string ListUrl() const { return list_server.Url("/update/kx9/list/us/kx9-updatelist.xml"); }
  std::string PackageUrl() const { return list_server.Url("/p.vog"); }

  std::mutex credential_lock;
  lab::Credential credential;
  Answers list{Response(200, kList)};
  Answers head{"HTTP/1.1 200 OK\r\nContent-Length: 5000000000\r\n\r\n"};
  Answers patch{Response(200, PatchFile())};
  ScriptedServer list_server{[this](Peer& peer) {
    const std::string request = peer.ReadRequest();
    const std::string answer = (request.starts_with("HEAD") ? head : list).For(request);
    if (answer == kSilence) peer.ReadToEnd();
    peer.Send(answer);
  }};
  ScriptedServer patch_server{[this](Peer& peer) { ServePatch(peer); }};
  TestDevice device{"update_list_host = " + list_server.host() +
                    "\npatch_host = localhost:" + std::to_string(patch_server.port()) +
                    "\npatch_address_key = "
                    "000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f\n"};
};
