// The storage "youtube:". Its folder "youtube:/me" takes new videos (web/web_content.h).
//
// The metadata for a video: "access_token", "content_type", "filesize" (below 4 GiB), "title",
// "description", "yt:categoryid" and "yt:keyword".
//
// An upload can be suspended: if Close is called before the last byte was written, it returns 0,
// and the service keeps what it has. To resume the upload, call SeekByte(0, SEEK_CUR) instead of
// Open. It stores in `position` where writing must continue.
//
// A suspended upload can be stored as a record: {"metadata": {attributes}, "service": 2, "type":
// 3}. The access token is not stored, so it has to be set again.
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

  // Writes the record. `target` must exist. If `target` was longer than the record, the end of its
  // old content stays, but readExternal ignores that.
  int32_t writeExternal(Content& target) override;
  int32_t readExternal(Content& source) override;
  int32_t SeekByte(int64_t offset, int32_t whence, int64_t& position) override;
  int32_t Write(const void* data, int32_t size, int32_t& done) override;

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
  // Makes a suspended upload from its record. The new object has an empty path.
  int32_t Deserialize(Content& source, std::shared_ptr<Item>& out) override;
};

using YoutubeService = WebService<YoutubeStorage>;

}  // namespace AbstractStorage
