// A server on loopback that serves the update list and stands in for the account servers. Unlike
// the lab's online service, it has any number of accounts, and can hold an answer back until the
// test releases it.
#pragma once

#include <condition_variable>
#include <map>
#include <mutex>

#include "lab/account_files.h"
#include "lab/tls_peer.h"
#include "support/eventually.h"
#include "support/scripted_server.h"
#include "support/web_services.h"

inline constexpr char kTokenPath[] = "/2.0/oauth/token";
inline constexpr char kAuthorizePath[] = "/2.0/oauth/authorize";
inline constexpr char kInfoPath[] = "/vl/api/v1/users/me/info";
inline constexpr char kTicketPath[] = "/nav/auth_token";
inline constexpr char kListPath[] = "/update/kx9/list/eu/kx9-updatelist.xml";

// Returns a text that ends with an account's number in two digits. The server uses the number to
// find the account.
inline std::string TokenText(std::string_view start, int number) {
  return std::string(start) + static_cast<char>('0' + number / 10) +
         static_cast<char>('0' + number % 10);
}
inline std::string AccessToken(int number) {
  return TokenText("11111111-2222-3333-4444-5555555555", number);
}
inline lab::Account Account(int number) {
  return {81985529216486895u + number, TokenText("Alice_", number), TokenText("m-00", number),
          TokenText("00000000-1111-2222-3333-4444444444", number)};
}

inline std::string TokenAnswer(int number, int expires_in = 3600) {
  return R"({"access_token":")" + AccessToken(number) + R"(","token_type":"bearer","expires_in":)" +
         std::to_string(expires_in) + R"(,"id_token":"a.b.c"})";
}

inline std::string InfoAnswer(const lab::Account& account) {
  return R"({"accountId":")" + std::to_string(account.id) + R"(","mAccountId":")" +
         account.m_account_id + R"(","onlineId":")" + account.online_id +
         R"(","communityDomain":"ab","region":"GB","language":"fr","age":30,)"
         R"("dateOfBirth":"1990-07-05","subaccount":)" +
         (account.sub_account ? "true" : "false") +
         R"(,"parentalControl":{"RestrictChat":false,"RestrictUGM":true,)"
         R"("RestrictStoreContent":false}})";
}

inline std::string UpdateList(const std::string& more = {}) {
  return R"(<update_data_list><region id="eu">)" + more +
         R"(<system_vog version="01.610.001"><update_data><image size="1">http://a/p.vog</image>)"
         "</update_data></system_vog></region></update_data_list>";
}

class AccountServer {
 public:
  ~AccountServer() { Release(); }

  std::string DeviceConf() const {
    const std::string host = " = localhost:" + std::to_string(secure_.port()) + "\n";
    return "auth_host" + host + "ticket_host" + host + "user_info_host" + host +
           "update_list_host = " + plain_.host() +
           "\nservice_domain = online.lab\n"
           "coprocessor_client_secret = ProductionSecret\n"
           "system_client_secret = SystemSecret0123\n"
           "account_file_key = 000102030405060708090a0b0c0d0e0f\n";
  }

  // Sets the answer to all requests that contain `text`. An empty `response` restores the usual
  // answer.
  void Answer(const std::string& text, const std::string& response) {
    std::lock_guard hold(lock_);
    answers_[text] = response;
  }

  // Holds back the answers to all requests that contain `text`, until Release is called.
  void Hold(std::string_view text = kTokenPath) { SetHeld(text); }
  void Release() { SetHeld({}); }

  // Returns the requests that have come and contain `text`.
  std::vector<std::string> Requests(std::string_view text) {
    std::lock_guard hold(lock_);
    std::vector<std::string> found = requests_;
    std::erase_if(found, [&](const std::string& request) { return !Has(request, text); });
    return found;
  }
  size_t Count(std::string_view text) { return Requests(text).size(); }
  bool Await(std::string_view text, size_t count = 1) {
    return Eventually([&] { return Count(text) >= count; });
  }

 private:
  static bool Has(std::string_view request, std::string_view text) {
    return request.find(text) != std::string_view::npos;
  }
  static int NumberAfter(const std::string& request, std::string_view token_end) {
    const size_t at = request.find(token_end);
    return at == std::string::npos ? 0 : std::stoi(request.substr(at + token_end.size(), 2));
  }

  void SetHeld(std::string_view text) {
    std::lock_guard hold(lock_);
    held_ = text;
    released_.notify_all();
  }

  std::string Respond(const std::string& request) {
    std::unique_lock hold(lock_);
    requests_.push_back(request);
    released_.wait(hold, [&] { return held_.empty() || !Has(request, held_); });
    for (const auto& [text, response] : answers_) {
      if (Has(request, text) && !response.empty()) return response;
    }
    if (Has(request, kListPath)) return Response(200, UpdateList());
    if (Has(request, kTokenPath)) {
      return Response(200, TokenAnswer(NumberAfter(request, "-4444444444")));
    }
    if (Has(request, kInfoPath)) {
      return Response(200, InfoAnswer(Account(NumberAfter(request, "-5555555555"))));
    }
    return Response(404);
  }

  void ServeSecure(Peer& peer) {
    lab::TlsEnd tls(credential_);
    tls.Attach(base::Descriptor(dup(peer.socket())));
    if (!tls.Handshake()) return;
    for (std::string request; !(request = tls.ReceiveRecord()).empty();) {
      if (request.starts_with("POST") && request.ends_with("\r\n\r\n")) {
        request += tls.ReceiveRecord();
      }
      tls.Send(Respond(request));
    }
  }

  const lab::Credential credential_ = WebServices::Certificate("localhost");
  std::mutex lock_;
  std::condition_variable released_;
  std::string_view held_;
  std::map<std::string, std::string> answers_;
  std::vector<std::string> requests_;
  ScriptedServer secure_{[this](Peer& peer) { ServeSecure(peer); }};
  ScriptedServer plain_{[this](Peer& peer) { peer.Send(Respond(peer.ReadRequest())); }};
};
