// Posts one status message, with or without a file. The calls come in this order: SetAuthParam,
// Start, SendContent for each piece of the file, Finish.
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/oauth/oauth10a.h"
#include "abstract_storage/web/web_client.h"

namespace AbstractStorage {

class TwitterAPI final : public WebClient {
 public:
  TwitterAPI() : WebClient("TwitterAPI") {}

  void SetAuthParam(std::string_view consumer_key, std::string_view consumer_secret,
                    std::string_view token, std::string_view token_secret) {
    signer_.Init(consumer_key, consumer_secret, token, token_secret);
  }
  // Sends the status, and announces the file. If `file_size` is 0, there is no file, and the status
  // is posted at once. Returns kBadArgument if the request would be 2 GiB or more, and otherwise
  // the transaction's code.
  int32_t Start(std::string_view status, std::string_view file_name, uint64_t file_size);
  // Ends the request and receives the answer. Returns the transaction's codes.
  int32_t Finish(HttpResponse& response);

  // Returns the length of the request's body, which Start has announced to the service.
  uint32_t content_length() const { return content_length_; }

 private:
  int32_t PostStatus(std::string_view status);
  int32_t StartWithMedia(std::string_view status, std::string_view file_name, uint64_t file_size);
  int32_t Post(std::string_view path, const OAuth10A::Parameters& form, HttpHeaders headers,
               std::string_view start);

  OAuth10A signer_;
  uint32_t content_length_ = 0;
  bool with_media_ = false;
};

}  // namespace AbstractStorage
