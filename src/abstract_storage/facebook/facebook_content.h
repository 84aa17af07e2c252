// A photo or a video of the social network (web/web_content.h).
//
// It takes "access_token", "content_type" ("image/jpeg" or "video/mp4"; else Open gives
// kNotImplemented), "filename", "filesize", "title", "description" and "privacy". A photo goes to
// the album that its folder names, a video to the user. Close gives 0 for every answer of status
// 200, also one that can't be read: the file is there, and a failure would have it posted twice.
//
// Once it is uploaded, ParseMetadata asks the service, and takes no request.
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
