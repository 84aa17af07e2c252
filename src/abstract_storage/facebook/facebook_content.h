// A photo or a video of the social network (web/web_content.h).
//
// The metadata for an upload: "access_token", "content_type", "filename", "filesize", "title",
// "description" and "privacy". If "content_type" is neither "image/jpeg" nor "video/mp4", Open
// returns kNotImplemented. A photo goes to the album that its folder names, and a video goes to the
// user.
//
// Close returns 0 whenever the answer's status is 200, even if the answer can't be read: the
// service has the file, and if Close failed, the caller would post it a second time.
//
// After the upload ParseMetadata asks the service, and returns kNotSupported if the caller wants
// only certain fields.
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/facebook/facebook_api.h"
#include "abstract_storage/web/web_content.h"

namespace AbstractStorage {

class FacebookContent final : public WebContent {
 public:
  FacebookContent(std::string_view path, bool exists)
      : WebContent(ServiceType::kFacebook, path, exists) {}

  int32_t Write(const void* data, int32_t size, int32_t& done) override;

 private:
  WebClient& client() override { return api_; }
  int32_t StartUpload() override;
  int32_t FinishUpload() override;
  int32_t DescribeUploaded(const Metadata* request, Metadata& output) override;

  FacebookAPI api_;
};

}  // namespace AbstractStorage
