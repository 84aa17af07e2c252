// One request to the commerce service, with JSON both ways. It blocks for two minutes at most; the
// token ends it. The host is device.conf's "commerce_host".
#pragma once

#include <cstdint>
#include <string_view>

#include "common_lib/json/value.h"
#include "dreb/base/cancel.h"
#include "dreb/base/heap.h"
#include "dreb/base/http/http_transaction.h"

namespace oru {

class OruYnWebApi {
 public:
  using Value = kro::Json::Value;

  struct CreateParam {
    const OruHttpClient* client = nullptr;  // null: the shared one
    int32_t user_id = -1;
    const OruCancel* cancel = nullptr;
  };

  explicit OruYnWebApi(const CreateParam& param);

  // A POST sends `parameters` as its body; any other method makes a query of an object's members.
  // kBadHttpStatus from status 400 on, with the server's document in `result`. An empty body leaves
  // `result` null; any other that is not a whole document gives the JSON library's failure.
  int32_t Request(Value& result, std::string_view path, Value& parameters, const char* method);
  int32_t Get(Value& result, std::string_view path, Value& query) {
    return Request(result, path, query, "GET");
  }
  int32_t Post(Value& result, std::string_view path, Value& body) {
    return Request(result, path, body, "POST");
  }

  // Empty if the device names no host.
  static orustring getBaseUrl();

 private:
  int32_t Send(const orustring& url, const char* method, std::string_view json_body);
  int32_t Receive(Value& result);

  const CreateParam param_;
  OruHttpTransaction transaction_;
};

}  // namespace oru
