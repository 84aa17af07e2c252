#include "dreb/package/yn_web_api.h"

#include <chrono>

#include "common_lib/json/json_error.h"
#include "common_lib/json/no_memory.h"
#include "common_lib/json/parser.h"
#include "dreb/base/ut.h"
#include "dreb/package/cdn.h"
#include "dreb/package/yn_util.h"
#include "platform/deployment.h"
#include "platform/net/wait_limit.h"

namespace oru {
namespace {

constexpr std::chrono::minutes kLongestRequest(2);

// Passes a response's body to the parser.
class HttpDataProvider {
 public:
  explicit HttpDataProvider(OruHttpTransaction& transaction) : transaction_(transaction) {}

  static int32_t CBProvide(char& next, void* self) {
    return static_cast<HttpDataProvider*>(self)->Provide(next);
  }
  bool had_bytes() const { return had_bytes_; }

 private:
  int32_t Provide(char& next) {
    if (position_ == filled_) {
      position_ = filled_ = 0;
      const int32_t result = transaction_.receiveResponse(buffer_, sizeof buffer_, &filled_);
      if (result < 0 || filled_ == 0) return result;
    }
    had_bytes_ = true;
    next = buffer_[position_++];
    return 0;
  }

  OruHttpTransaction& transaction_;
  char buffer_[512];
  uint32_t filled_ = 0;
  uint32_t position_ = 0;
  bool had_bytes_ = false;
};

orustring QueryOf(const kro::Json::Value& parameters) {
  OruCdn::Pairs pairs;
  for (const auto& [key, value] : parameters.getObject()) {
    kro::Json::String text;
    value.toString(text);
    pairs.emplace(std::string_view(key), std::string_view(text));
  }
  orustring query = pairs.empty() ? "" : "?";
  OruCdn::Append(pairs, query);
  return query;
}

}  // namespace

OruYnWebApi::OruYnWebApi(const CreateParam& param)
    : param_(param),
      transaction_(param.client != nullptr ? OruHttpTransaction(*param.client)
                                           : OruHttpTransaction()) {}

orustring OruYnWebApi::getBaseUrl() {
  const orustring env = OruUT::getYnEnv();
  const auto host = platform::DeployedHost("commerce_host", {.env = env});
  return host ? orustring("https://").append(*host) : orustring();
}

int32_t OruYnWebApi::Request(Value& result, std::string_view path, Value& parameters,
                             const char* method) {
  const platform::WaitLimit limit(kLongestRequest);
  return kro::Json::OrNoMemory(kNoMemory, [&] {
    orustring url = getBaseUrl();
    if (url.empty()) return kFailed;
    url += path;
    kro::Json::String body;
    if (std::string_view(method).starts_with("POST")) {
      if (const int32_t error = parameters.serialize(body); error < 0) return error;
    } else {
      url += QueryOf(parameters);
    }
    int32_t status = 0;
    int32_t outcome = Send(url, method, body);
    if (outcome >= 0) outcome = Receive(result, status);
    // The next request then prefers another server if this one is out of order.
    const bool refused = outcome == kBadHttpStatus && status < 500;
    if (!IsCanceled(param_.cancel)) transaction_.rateServer(outcome >= 0 || refused);
    return outcome;
  });
}

int32_t OruYnWebApi::Send(const orustring& url, const char* method, std::string_view json_body) {
  orustring token;
  int32_t result = OruYnUtil::getToken(param_.user_id, token, param_.cancel);
  if (result >= 0)
    result = transaction_.create(url.c_str(), method, json_body.size(), param_.cancel);
  if (result >= 0) result = transaction_.setHttpsOnly(true);
  if (result >= 0)
    result = transaction_.setRequestHeader("Authorization", ("Bearer " + token).c_str());
  if (result >= 0 && !json_body.empty()) {
    result = transaction_.setRequestHeader("Content-Type", "application/json; charset=utf-8");
  }
  return result < 0 ? result : transaction_.sendRequest(json_body.data(), json_body.size());
}

int32_t OruYnWebApi::Receive(Value& result, int32_t& status) {
  if (const int32_t error = transaction_.getStatusCode(status); error < 0) return error;
  HttpDataProvider body(transaction_);
  const int32_t parsed = kro::Json::Parser::parse(result, HttpDataProvider::CBProvide, &body);
  const bool empty = parsed == kro::Json::kSyntaxError && !body.had_bytes();
  if (parsed < 0 && !empty) return parsed;
  return status >= 400 ? kBadHttpStatus : 0;
}

}  // namespace oru
