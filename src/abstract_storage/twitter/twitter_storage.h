// The storage "twitter:". Its folder "twitter:/me" takes new posts (web/web_content.h).
//
// The metadata for a post: "oauth10_consumer_key", "oauth10_consumer_secret", "oauth10_token",
// "oauth10_token_secret", "description" (the status message), "filename", and "filesize" (0 posts
// the message without a file). After the upload, a post has the metadata "description",
// "create_time" and "content_url".
//
// Close also returns 0 if an answer with the status 200 is cut off. The message is published by
// then, and if Close failed, the caller would post it a second time.
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/twitter/twitter_api.h"
#include "abstract_storage/web/upload_storage.h"
#include "abstract_storage/web/web_content.h"
#include "abstract_storage/web/web_service.h"

namespace AbstractStorage {

class TwitterContent final : public WebContent {
 public:
  static constexpr ServiceType kService = ServiceType::kTwitter;
  static constexpr std::string_view kStorageName = "twitter:";

  explicit TwitterContent(std::string_view path) : WebContent(kService, path, false) {}

 private:
  WebClient& client() override { return api_; }
  int32_t StartUpload() override;
  int32_t FinishUpload() override;
  int32_t DescribeUploaded(const Metadata* request, Metadata& output) override;

  TwitterAPI api_;
};

using TwitterStorage = UploadStorage<TwitterContent>;
using TwitterService = WebService<TwitterStorage>;

}  // namespace AbstractStorage
