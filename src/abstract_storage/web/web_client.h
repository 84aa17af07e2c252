// What the clients of the three web services have in common. A client has one transaction at a
// time, and every failure ends it. The caller has to check the HTTP status of each answer. The
// functions throw std::bad_alloc when there is no memory for a text.
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/web/http_transaction.h"
#include "base/percent.h"
#include "common_lib/json/value.h"

namespace AbstractStorage {

// The HTTP status of success.
constexpr int32_t kHttpOk = 200;

class WebClient {
 public:
  // Begins a new transaction and drops the previous one. Returns kRequestFailed if that is not
  // possible.
  int32_t initHttp();
  // Ends the transaction, and with it a request that is under way.
  void termHttp() { transaction_.Term(); }

  // Sends the next piece of the file. Returns kRequestFailed if no upload is open, a positive
  // number if the service has refused the file, and otherwise the transaction's code.
  int32_t SendContent(const void* data, uint32_t size);
  // Returns how many bytes of the file have been sent, or dropped because the service has refused
  // the file.
  uint64_t bytes_sent() const { return bytes_sent_; }

 protected:
  // `name` appears in the log.
  explicit WebClient(const char* name) : name_(name) {}
  ~WebClient() = default;

  // Returns "https://" followed by the host from the line `host_setting` of device.conf. If there
  // is no such line, the text is empty, and a request to it fails.
  static String Origin(std::string_view host_setting);

  bool HasTransaction() const { return transaction_.initialized(); }
  // Makes the request, and returns the transaction's codes. It refuses addresses that don't begin
  // with "https://", because every request carries a credential.
  int32_t OpenRequest(const String& url, KroHttpMethods method, const HttpHeaders& headers,
                      uint32_t content_length);
  // Sends a piece of the request's body, and returns the transaction's codes.
  int32_t Send(std::string_view bytes);
  // Does what Send does, and logs a failure.
  int32_t SendOrLog(std::string_view bytes);
  // Receives the answer, and returns the transaction's codes.
  int32_t Receive(HttpResponse& response);

  // Begins a new transaction, makes a request in it, and sends `start`, the first part of its body.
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

// Percent-encodes all characters for which `keep` returns false.
String PercentEncoded(std::string_view text, bool (*keep)(char) = base::IsUnreserved);

// Reads a JSON document, and returns the parser's result.
int32_t ParseJson(std::string_view text, kro::Json::Value& out);

}  // namespace AbstractStorage
