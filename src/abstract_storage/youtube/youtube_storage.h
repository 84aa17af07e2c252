// The storage "youtube:". A content of its folder "youtube:/me" is a video (web/web_content.h).
//
// It takes "access_token", "content_type", "filesize" (below 4 GiB), "title", "description",
// "yt:categoryid" and "yt:keyword". A Close before the last byte suspends the upload and gives 0.
// SeekByte(0, SEEK_CUR) takes it up again, in place of Open, and tells where to go on writing.
//
// A suspended upload can be kept as a record: {"metadata": {attributes}, "service": 2, "type": 3}.
// The token is not written, so it has to be set again.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "abstract_storage/web/upload_storage.h"
#include "abstract_storage/web/web_content.h"
#include "abstract_storage/web/web_service.h"
#include "abstract_storage/youtube/youtube_api.h"

namespace AbstractStorage {

class YoutubeContent final : public WebContent {
 public:
  static constexpr ServiceType kService = ServiceType::kYoutube;
  static constexpr std::string_view kStorageName = "youtube:";

  explicit YoutubeContent(std::string_view path) : WebContent(kService, path, false) {}

  // `target` has to exist. What it held beyond the record's end stays, and is never read.
  int32_t writeExternal(Content& target) override;
  int32_t readExternal(Content& source) override;
  int32_t SeekByte(int64_t offset, int32_t whence, int64_t& position) override;

 private:
  WebClient& client() override { return api_; }
  int32_t StartUpload() override;
  int32_t FinishUpload() override;
  int32_t DescribeUploaded(const Metadata* request, Metadata& output) override;

  YoutubeAPI api_;
};

class YoutubeStorage final : public UploadStorage<YoutubeContent> {
 public:
  int32_t Serialize(Content& target, Item& item) override;
  // The content has an empty path.
  int32_t Deserialize(Content& source, std::shared_ptr<Item>& out) override;
};

using YoutubeService = WebService<YoutubeStorage>;

}  // namespace AbstractStorage
