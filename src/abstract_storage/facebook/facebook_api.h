// Requests to the social network's Graph API. Each gives 0 when an answer has come, whatever its
// status, and else kRequestFailed.
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/web/web_client.h"

namespace AbstractStorage {

class FacebookAPI final : public WebClient {
 public:
  // The target of every video; that of a photo is its album and "/photos".
  static constexpr std::string_view kVideos = "me/videos";

  struct Upload {
    std::string_view content_type;
    std::string_view file_name;
    uint64_t file_size;
    std::string_view title;  // only a video has one
    std::string_view description;
    std::string_view privacy;
  };

  FacebookAPI() : WebClient("FacebookAPI") {}

  // `object` is "me" or an id, and may go on with the name of a list: "me/albums".
  int32_t GetObjectProperties(std::string_view token, std::string_view object,
                              HttpResponse& response);
  int32_t CreateAlbum(std::string_view token, std::string_view object, std::string_view name,
                      std::string_view message, std::string_view privacy, HttpResponse& response);

  // StartUpload, SendContent ..., FinishUpload. kBadArgument for a body of 2 GiB or more.
  int32_t StartUpload(std::string_view token, std::string_view target, const Upload& upload,
                      uint64_t& content_length);
  int32_t FinishUpload(HttpResponse& response);

 private:
  static String Url(std::string_view host_setting, std::string_view object, std::string_view token);
  int32_t Exchange(const String& url, KroHttpMethods method, const HttpHeaders& headers,
                   std::string_view body, HttpResponse& response);
  int32_t TakeAnswer(HttpResponse& response);
};

}  // namespace AbstractStorage
