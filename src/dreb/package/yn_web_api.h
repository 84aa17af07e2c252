// One request to the commerce service, which sends and receives JSON. It blocks for two minutes at
// most, and ends earlier if the token is cancelled. The host is device.conf's "commerce_host".
// Nothing in this process makes such a request.
#pragma once

#include <cstdint>
#include <string_view>

#include "common_lib/json/value.h"
#include "dreb/base/cancel.h"
#include "dreb/base/heap.h"
#include "dreb/base/http/http_transaction.h"
#include "system/user_service/user_service.h"

namespace oru {

class OruYnWebApi {
 public:
  using Value = kro::Json::Value;

  struct CreateParam {
    const OruHttpClient* client = nullptr;  // null means the shared one
    int32_t user_id = kNoUser;
    const OruCancel* cancel = nullptr;
  };

  explicit OruYnWebApi(const CreateParam& param);

  // Makes the request and reads the answer into `result`. A POST sends `parameters` as its body.
  // Any other method appends the members of `parameters` to the URL as a query.
  //
  // Returns kBadHttpStatus for a status of 400 or more; `result` has the server's document in that
  // case too. An empty answer leaves `result` null. If any other answer isn't a complete document,
  // the call returns the JSON library's error.
  int32_t Request(Value& result, std::string_view path, Value& parameters, const char* method);
  int32_t Get(Value& result, std::string_view path, Value& query) {
    return Request(result, path, query, "GET");
  }
  int32_t Post(Value& result, std::string_view path, Value& body) {
    return Request(result, path, body, "POST");
  }

  // Returns an empty text if device.conf has no host.
  static orustring getBaseUrl();

 private:
  int32_t Send(const orustring& url, const char* method, std::string_view json_body);
  int32_t Receive(Value& result, int32_t& status);

  const CreateParam param_;
  OruHttpTransaction transaction_;
};

}  // namespace oru
