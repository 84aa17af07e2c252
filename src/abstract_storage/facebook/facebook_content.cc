#include "abstract_storage/facebook/facebook_content.h"

#include "abstract_storage/facebook/graph_object.h"
#include "metadata_reader_writer/media_type.h"
#include "platform/log.h"

namespace AbstractStorage {
namespace {

constexpr GraphProperty kContentProperties[] = {
    {"title", "name"},
    {"from/id", "from/id"},
    {"from/name", "from/name"},
    {"create_time", "created_time"},
    {"update_time", "updated_time"},
    {"content_url", "source"},
    {"fb:picture", "picture"},
    {"fb:source", "source"},
    {"height", "height", GraphProperty::kNumber},
    {"width", "width", GraphProperty::kNumber},
    {"fb:icon", "icon"},
};

// Adds a field "images_url/HEIGHT/WIDTH" for each size in which the service has the picture.
void ReportSizes(const kro::Json::Value& sizes, std::string_view url_member, Metadata& output) {
  for (const kro::Json::Value& size : sizes.getArray()) {
    kro::Json::String key = "images_url/";
    size["height"].toString(key);
    size["width"].toString(key += '/');
    Item::set_meta(output, key, size[url_member].getString());
  }
}

}  // namespace

int32_t FacebookContent::StartUpload() {
  const uint32_t type = mime_types_.empty() ? 0 : mime_types_.front();
  if (!kroMediaType::isVideo(type) && !kroMediaType::isImage(type)) return kNotImplemented;
  const String target =
      kroMediaType::isVideo(type) ? String(FacebookAPI::kVideos) : Join(GetName(path_), "/photos");
  const FacebookAPI::Upload upload = {.content_type = attributes_.Text("content_type"),
                                      .file_name = attributes_.Text("filename"),
                                      .file_size = attributes_.Number("filesize"),
                                      .title = attributes_.Text("title"),
                                      .description = attributes_.Text("description"),
                                      .privacy = attributes_.Text("privacy")};
  uint64_t length = 0;
  const int32_t result = api_.StartUpload(attributes_.Text("access_token"), target, upload, length);
  if (result < 0) {
    platform::Log("[AbstractStorage:FacebookContent]Open StartUpload Error [%#x]\n", result);
    return result;
  }
  attributes_.Set("content_length", length);
  return 0;
}

int32_t FacebookContent::Write(const void* data, int32_t size, int32_t& done) {
  const int32_t result = WebContent::Write(data, size, done);
  if (result < 0) {
    platform::Log("[AbstractStorage:FacebookContent]Write SendContent Error [%#x]\n", result);
  }
  return result;
}

int32_t FacebookContent::FinishUpload() {
  HttpResponse response;
  const int32_t result = api_.FinishUpload(response);
  if (response.status != kHttpOk) {
    platform::Log("[AbstractStorage:FacebookContent]Close FinishUpload Error [%#x:%d]\n", result,
                  response.status);
    return kRequestFailed;
  }
  kro::Json::Value answer;
  if (ParseJson(response.body, answer) == 0) SetUploaded(answer["id"].getString());
  return 0;
}

int32_t FacebookContent::DescribeUploaded(const Metadata* request, Metadata& output) {
  kro::Json::Value object;
  if (const int32_t result = LookUpObject(attributes_, path_, object); result < 0) return result;
  if (request != nullptr) return kNotSupported;
  for (const GraphProperty& property : kContentProperties) property.Report(object, output);
  ReportSizes(object["images"], "source", output);
  ReportSizes(object["format"], "picture", output);
  return 0;
}

}  // namespace AbstractStorage
