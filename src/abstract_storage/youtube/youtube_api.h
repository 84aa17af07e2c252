// Uploads a video. The upload can be suspended and resumed:
//
//   begin:    SetAccessToken, GetUploadLocation, Start,  SendContent ..., Finish or Suspend
//   resume:   SetAccessToken, Resume,                    SendContent ..., Finish or Suspend
//
// The caller must keep the location, which is needed to resume.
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

  // Announces the video, and stores in `location` the address that it has to be uploaded to.
  // Returns kPlainFailure if the service accepts the video but names no address, and kRequestFailed
  // for any other failure.
  int32_t GetUploadLocation(std::string_view content_type, uint32_t size, const Snippet& snippet,
                            String& location);
  int32_t Start(const String& location);
  // Resumes a suspended upload. `next_offset` becomes the position of the first byte that the
  // service lacks. Returns kConflict, and a position of -1, if the service names no position within
  // the video.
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
