#include "dreb_activities/upload/media_services.h"

#include <algorithm>

#include "dreb/package/yn_util.h"
#include "dreb/task_types/keys.h"
#include "dreb_activities/upload/upload_error.h"

namespace oru {
namespace {

using AbstractStorage::Item;
using AbstractStorage::Metadata;

int32_t GetFacebookCredentials(const OruAct& activity, const OruCancel& cancel, Metadata& record) {
  int32_t service = 0;  // not used, but has to exist
  int32_t user_id = 0;
  orustring token;
  int32_t result = activity.getValue(key::kUploadService, service);
  if (result >= 0) result = activity.getValue(key::kUserId, user_id);
  if (result >= 0) result = OruYnUtil::getFbToken(user_id, token, &cancel);
  if (result < 0) return result;
  Item::set_meta(record, "access_token", token);
  return 0;
}

int32_t GetTwitterCredentials(const OruAct& activity, const OruCancel& cancel, Metadata& record) {
  int32_t user_id = 0;
  OruYnTwAuthInfo info;
  int32_t result = activity.getValue(key::kUserId, user_id);
  if (result >= 0) result = OruYnUtil::getTwToken(user_id, info, &cancel);
  if (result < 0) return result;
  Item::set_meta(record, "oauth10_consumer_key", info.consumer_key);
  Item::set_meta(record, "oauth10_consumer_secret", info.consumer_secret);
  Item::set_meta(record, "oauth10_token", info.access_token);
  Item::set_meta(record, "oauth10_token_secret", info.access_token_secret);
  return 0;
}

constexpr const char* kFacebookTexts[] = {"title", "description", "privacy"};
constexpr const char* kTwitterTexts[] = {"description"};

constexpr MediaService kServices[] = {
    {
        .id = KRO_DREB_UPLOAD_SERVICE_FACEBOOK,
        .storage_type = AbstractStorage::ServiceType::kFacebook,
        .folder = "facebook:/me/",
        .has_albums = true,
        .texts = kFacebookTexts,
        .get_credentials = GetFacebookCredentials,
        .looks_folder_up = true,
        .closes_after_failure = true,
        .log_module = 0x1024,
        .log_site = 242,
        .no_parameters = kParamNotOpen,
        .not_json = 0,
        .no_mime_type = kBadData,
    },
    {
        .id = KRO_DREB_UPLOAD_SERVICE_TWITTER,
        .storage_type = AbstractStorage::ServiceType::kTwitter,
        .folder = "twitter:/me",
        .has_albums = false,
        .texts = kTwitterTexts,
        .get_credentials = GetTwitterCredentials,
        .looks_folder_up = false,
        .closes_after_failure = false,
        .log_module = 0x1025,
        .log_site = 78,
        .no_parameters = 0,
        .not_json = kBadParamFile,
        .no_mime_type = kFailed,
    },
};

}  // namespace

const MediaService* FindMediaService(int32_t id) {
  const auto service = std::ranges::find(kServices, id, &MediaService::id);
  return service != std::end(kServices) ? service : nullptr;
}

}  // namespace oru
