// Anna's requests to the lab's online service, made by libcurl as the process makes them: each on
// a new connection, with a full handshake. It needs the device's device.conf.
#pragma once

#include <curl/curl.h>

#include <string>

#include "lab/ca_list.h"
#include "lab/network_lab.h"
#include "lab/online_service.h"
#include "platform/deployment.h"

// Makes the C library use the lab's name server, so that a peer looks names up as the process does.
// This mount exists only inside the lab.
inline void UseTheLabsNameServer() {
  lab::Run(
      "[ -f /run/resolv.conf ] || { echo nameserver 10.7.0.1 >/run/resolv.conf && "
      "mount --bind /run/resolv.conf /etc/resolv.conf; }");
}

class CurlTokenClient {
 public:
  CurlTokenClient() {
    UseTheLabsNameServer();
    std::string authority = lab::ListedAuthority(0).certificate;
    curl_blob root = {authority.data(), authority.size(), CURL_BLOB_COPY};
    curl_easy_setopt(curl_, CURLOPT_CAINFO_BLOB, &root);
    curl_easy_setopt(curl_, CURLOPT_CAINFO, nullptr);
    curl_easy_setopt(curl_, CURLOPT_PROXY, "");
    curl_easy_setopt(curl_, CURLOPT_FORBID_REUSE, 1L);
    curl_easy_setopt(curl_, CURLOPT_SSL_SESSIONID_CACHE, 0L);
    curl_easy_setopt(curl_, CURLOPT_DNS_CACHE_TIMEOUT, 0L);
    curl_easy_setopt(curl_, CURLOPT_IPRESOLVE, CURL_IPRESOLVE_V4);
    curl_easy_setopt(curl_, CURLOPT_FAILONERROR, 1L);
    curl_easy_setopt(curl_, CURLOPT_XOAUTH2_BEARER, lab::kAnnasAccessToken);
    curl_easy_setopt(curl_, CURLOPT_HTTPAUTH, CURLAUTH_BEARER);
    curl_easy_setopt(
        curl_, CURLOPT_WRITEFUNCTION, +[](char*, size_t, size_t size) { return size; });
  }
  ~CurlTokenClient() { curl_easy_cleanup(curl_); }
  CurlTokenClient(const CurlTokenClient&) = delete;
  CurlTokenClient& operator=(const CurlTokenClient&) = delete;

  bool Get(const char* url) {
    curl_easy_setopt(curl_, CURLOPT_HTTPGET, 1L);
    return Perform(url);
  }

  // Requests a new token, and the account that it belongs to.
  bool NewToken() {
    curl_easy_setopt(curl_, CURLOPT_POSTFIELDS, form_.c_str());
    return Perform("https://auth.yn.online.lab/2.0/oauth/token") &&
           Get("https://api.yn.online.lab/vl/api/v1/users/me/info");
  }

 private:
  bool Perform(const char* url) {
    curl_easy_setopt(curl_, CURLOPT_URL, url);
    return curl_easy_perform(curl_) == CURLE_OK;
  }

  const std::string form_ = std::string("scope=wek%3Aryx&grant_type=refresh_token&refresh_token=") +
                            lab::kAnnasRefreshToken +
                            "&client_id=4f2d8c61-0e3b-47a9-9c15-d7e2a08b36f4&client_secret=" +
                            std::string(*platform::DeployedText("coprocessor_client_secret"));
  CURL* const curl_ = curl_easy_init();
};
