// Requests to the social network's Graph API. Unless a comment says otherwise, they return 0 if the
// server has answered, whatever the HTTP status, and kRequestFailed if it hasn't.
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/web/web_client.h"

namespace AbstractStorage {

class FacebookAPI final : public WebClient {
 public:
  // Every video is uploaded to this target. The target of a photo is its album's id followed by
  // "/photos".
  static constexpr std::string_view kVideos = "me/videos";

  struct Upload {
    std::string_view content_type;
    std::string_view file_name;
    uint64_t file_size;
    std::string_view title;  // only for a video
    std::string_view description;
    std::string_view privacy;
  };

  FacebookAPI() : WebClient("FacebookAPI") {}

  // Asks for the properties of an object. `object` is "me" or an id. If the name of a list follows
  // ("me/albums"), the answer is that list.
  int32_t GetObjectProperties(std::string_view token, std::string_view object,
                              HttpResponse& response);
  int32_t CreateAlbum(std::string_view token, std::string_view object, std::string_view name,
                      std::string_view message, std::string_view privacy, HttpResponse& response);

  // Begins an upload, and stores the length of the request's body in `content_length`. Then
  // SendContent sends the file piece by piece. Returns kBadArgument if the body would be 2 GiB or
  // more.
  int32_t StartUpload(std::string_view token, std::string_view target, const Upload& upload,
                      uint64_t& content_length);
  // Ends the upload and receives the answer.
  int32_t FinishUpload(HttpResponse& response);

 private:
  static String Url(std::string_view host_setting, std::string_view object, std::string_view token);
  int32_t Exchange(const String& url, KroHttpMethods method, const HttpHeaders& headers,
                   std::string_view body, HttpResponse& response);
  int32_t TakeAnswer(HttpResponse& response);
};

}  // namespace AbstractStorage
