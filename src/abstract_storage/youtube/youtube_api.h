// Uploads one video in a way that can be broken off and taken up again:
//
//   SetAccessToken, GetUploadLocation, Start,  SendContent ..., Finish or Suspend
//   SetAccessToken, Resume,                    SendContent ..., Finish or Suspend
//
// The caller keeps the location in between.
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/web/web_client.h"

namespace AbstractStorage {

class YoutubeAPI final : public WebClient {
 public:
  struct Snippet {
    std::string_view title;
    std::string_view description;
    std::string_view category_id;
    std::string_view tag;
  };

  YoutubeAPI() : WebClient("YoutubeAPI") {}

  void SetAccessToken(std::string_view token) { authorization_ = Join("Bearer ", token); }
  static String createUploadParamJson(const Snippet& snippet);

  // kPlainFailure when the service accepts the video and names no location.
  int32_t GetUploadLocation(std::string_view content_type, uint32_t size, const Snippet& snippet,
                            String& location);
  int32_t Start(const String& location);
  // `next_offset` is the first byte that the service lacks. kConflict, and -1, when it names none
  // within the video.
  int32_t Resume(const String& location, int64_t& next_offset, uint32_t size);
  void Suspend() { termHttp(); }
  int32_t Finish(HttpResponse& response) { return FinishRequest(response); }

  uint32_t upload_size() const { return upload_size_; }

 private:
  int32_t AskForOffset(const String& location, uint32_t& offset);

  String authorization_;
  String content_type_;
  uint32_t upload_size_ = 0;
};

}  // namespace AbstractStorage
