// What the clients of the three web services have in common: each owns one transaction at a time,
// and whatever fails ends it. They judge no status, and throw when a text has no room.
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/web/http_transaction.h"
#include "base/percent.h"
#include "common_lib/json/value.h"

namespace AbstractStorage {

constexpr int32_t kHttpOk = 200;

class WebClient {
 public:
  // A new transaction in place of any other, or kRequestFailed.
  int32_t initHttp();
  void termHttp() { transaction_.Term(); }

  // The next piece of the file. kRequestFailed when no upload is open, else the transaction's code.
  int32_t SendContent(const void* data, uint32_t size);
  // How far into the file the upload has come.
  uint64_t bytes_sent() const { return bytes_sent_; }

 protected:
  // `name` is for the log.
  explicit WebClient(const char* name) : name_(name) {}
  ~WebClient() = default;

  // "https://" and the host of that setting; empty, which no request takes, if there is none.
  static String Origin(std::string_view host_setting);

  // Steps of the transaction, with its codes. Every request carries a credential, so only HTTPS
  // will do.
  bool HasTransaction() const { return transaction_.initialized(); }
  int32_t OpenRequest(const String& url, KroHttpMethods method, const HttpHeaders& headers,
                      uint32_t content_length);
  int32_t Send(std::string_view bytes);
  int32_t SendOrLog(std::string_view bytes);
  int32_t Receive(HttpResponse& response);

  // A new transaction with a request in it, of whose body `start` is sent.
  int32_t BeginRequest(const String& url, KroHttpMethods method, const HttpHeaders& headers,
                       uint32_t content_length, std::string_view start);
  // Receives the answer to an upload and ends the transaction.
  int32_t FinishRequest(HttpResponse& response);

  uint64_t bytes_sent_ = 0;

 private:
  int32_t EndIfFailed(int32_t result);

  const char* const name_;
  HttpTransaction transaction_;
};

String PercentEncoded(std::string_view text, bool (*keep)(char) = base::IsUnreserved);

// The parser's result.
int32_t ParseJson(std::string_view text, kro::Json::Value& out);

}  // namespace AbstractStorage
