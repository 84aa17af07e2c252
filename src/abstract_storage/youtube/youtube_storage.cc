#include "abstract_storage/youtube/youtube_storage.h"

#include <utility>

#include "abstract_storage/item_record.h"
#include "platform/log.h"

namespace AbstractStorage {
namespace {

namespace Json = kro::Json;

int32_t ReadJsonRecord(Content& source, Json::Value& record) {
  String text;
  const int32_t result = ReadRecord(source, text);
  return result < 0 ? result : ParseJson(text, record);
}

}  // namespace

int32_t YoutubeContent::StartUpload() {
  const uint64_t size = attributes_.Number("filesize");
  if (!std::in_range<uint32_t>(size)) return kBadArgument;
  api_.SetAccessToken(attributes_.Text("access_token"));
  const YoutubeAPI::Snippet snippet = {.title = attributes_.Text("title"),
                                       .description = attributes_.Text("description"),
                                       .category_id = attributes_.Text("yt:categoryid"),
                                       .tag = attributes_.Text("yt:keyword")};
  String location;
  int32_t result = api_.GetUploadLocation(attributes_.Text("content_type"),
                                          static_cast<uint32_t>(size), snippet, location);
  if (result < 0) {
    platform::Log("***** Open:84 GetUploadLocation Fail[%d]\n", result);
    return result;
  }
  if ((result = api_.Start(location)) < 0) {
    platform::Log("***** Open:91 Start Fail[%d]\n", result);
    return result;
  }
  attributes_.Set("upload_location", std::string_view(location));
  attributes_.Set("content_length", size);
  return 0;
}

int32_t YoutubeContent::SeekByte(int64_t offset, int32_t whence, int64_t& position) {
  const uint64_t size = attributes_.Number("content_length");
  if (offset != 0 || whence != SEEK_CUR || !std::in_range<uint32_t>(size)) return kBadArgument;
  return OrNoMemory([&] {
    api_.SetAccessToken(attributes_.Text("access_token"));
    return api_.Resume(String(attributes_.Text("upload_location")), position,
                       static_cast<uint32_t>(size));
  });
}

int32_t YoutubeContent::Write(const void* data, int32_t size, int32_t& done) {
  const int32_t result = WebContent::Write(data, size, done);
  // Close can't report a refusal, because it takes the missing end for a pause.
  return result > 0 ? kRequestFailed : result;
}

int32_t YoutubeContent::FinishUpload() {
  if (api_.bytes_sent() < api_.upload_size()) {
    platform::Log("[YOUTUBE UPLOAD] SUSPEND(%u/%u)\n", static_cast<uint32_t>(api_.bytes_sent()),
                  api_.upload_size());
    api_.Suspend();
    return 0;
  }
  HttpResponse response;
  if (api_.Finish(response) < 0 || response.status != kHttpOk) return kRequestFailed;
  Json::Value video;
  if (const int32_t result = ParseJson(response.body, video); result < 0) return result;
  SetUploaded(video["id"].getString());
  return 0;
}

int32_t YoutubeContent::DescribeUploaded(const Metadata*, Metadata& output) {
  for (const char* key :
       {"title", "description", "yt:categoryid", "yt:keyword", "content_url", "create_time"}) {
    set_meta(output, key, attributes_.Text(key));
  }
  return 0;
}

int32_t YoutubeContent::writeExternal(Content& target) {
  return OrNoMemory([&] {
    Json::Object kept = attributes_.members();
    kept.erase("access_token");
    Json::Value record(Json::Object{{"service", static_cast<int32_t>(GetService())},
                                    {"type", static_cast<int32_t>(GetType())},
                                    {"metadata", kept}});
    Json::String text;
    if (record.serialize(text) < 0) return kNoMemory;
    return WriteRecord(target, platform::kWriteOnly, 0, text);
  });
}

int32_t YoutubeContent::readExternal(Content& source) {
  return OrNoMemory([&] {
    Json::Value record;
    if (const int32_t result = ReadJsonRecord(source, record); result < 0) return result;
    attributes_ = Attributes(record["metadata"].getObject());
    return 0;
  });
}

int32_t YoutubeStorage::Serialize(Content& target, Item& item) {
  if (item.GetService() != kService) return kConflict;
  return item.GetType() == ItemType::kContent ? item.writeExternal(target) : kNotImplemented;
}

int32_t YoutubeStorage::Deserialize(Content& source, std::shared_ptr<Item>& out) {
  Json::Value record;
  if (const int32_t result = ReadJsonRecord(source, record); result < 0) return result;
  const int64_t service = record["service"].getInteger();
  const int64_t type = record["type"].getInteger();
  platform::Log("service[%d]:item[%d]\n", static_cast<int>(service), static_cast<int>(type));
  if (service != static_cast<int>(kService) || type != static_cast<int>(ItemType::kContent)) {
    return kNotImplemented;
  }
  return EmptyOnFailure(out, [&] {
    const int32_t result = MakeItem<YoutubeContent>(out, "");
    return result < 0 ? result : out->readExternal(source);
  });
}

}  // namespace AbstractStorage
