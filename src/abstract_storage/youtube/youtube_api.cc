#include "abstract_storage/youtube/youtube_api.h"

#include <cstdio>
#include <optional>
#include <string>

#include "base/number.h"
#include "base/scope_exit.h"
#include "base/text.h"
#include "http/header/response_header.h"
#include "platform/log.h"

namespace AbstractStorage {
namespace {

constexpr int32_t kResumeIncomplete = 308;

// Returns a text as a JSON string. The JSON library is not used, because it would escape every "/".
String Quoted(std::string_view text) {
  String quoted = "\"";
  for (const char c : text) {
    if (static_cast<uint8_t>(c) < ' ') {
      char code[8];
      quoted.append(code, snprintf(code, sizeof code, "\\u%04x", c));
      continue;
    }
    if (c == '"' || c == '\\') quoted += '\\';
    quoted += c;
  }
  return quoted += '"';
}

String CategoryMember(std::string_view id) {
  if (id.empty()) return {};
  return Join(",\"categoryId\":", base::ParseNumber<int64_t>(id) ? String(id) : Quoted(id));
}

// Finds a header. Returns a positive number if it has a value, else 0 or a negative code.
int32_t FindHeader(const HttpResponse& response, const char* name, std::string_view& value) {
  const char* start = nullptr;
  uint32_t length = 0;
  const int32_t result = kroHttpParseResponseHeader(response.headers.data(),
                                                    static_cast<uint32_t>(response.headers.size()),
                                                    name, &start, &length);
  if (result > 0) value = {start, length};
  return result;
}

// Returns the position of the first byte that the service lacks, or nothing if that is not within
// the video. "Range: bytes=0-1023" names the bytes that it has; without that header it has none.
std::optional<uint32_t> FirstMissingByte(const HttpResponse& response, uint32_t size) {
  std::string_view range;
  if (FindHeader(response, "Range", range) <= 0) return size > 0 ? std::optional(0u) : std::nullopt;
  const auto last =
      base::ParseNumber<uint32_t>(base::TrimWhiteSpace(range.substr(range.rfind('-') + 1)));
  if (!last || uint64_t{*last} + 1 >= size) return std::nullopt;
  return *last + 1;
}

// Logs which step has failed. The system's log tells the steps apart by `line`.
int32_t LocationFailure(int line, int32_t cause, int32_t result = kRequestFailed) {
  platform::Log("GetUploadLocation:%d[%d]\n", line, cause);
  return result;
}

}  // namespace

String YoutubeAPI::createUploadParamJson(const Snippet& snippet) {
  return Join("{\"snippet\": {\"title\": ", Quoted(snippet.title),
              ",\"description\": ", Quoted(snippet.description), ",\"tags\": [",
              Quoted(snippet.tag), "]", CategoryMember(snippet.category_id), "}}");
}

int32_t YoutubeAPI::GetUploadLocation(std::string_view content_type, uint32_t size,
                                      const Snippet& snippet, String& location) {
  const base::ScopeExit end([&] { termHttp(); });
  upload_size_ = size;
  content_type_ = content_type;
  const String url = Join(Origin("video_upload_host"),
                          "/upload/youtube/v3/videos?uploadType=resumable&part=snippet");
  const HttpHeaders headers = {{"Authorization", authorization_},
                               {"Content-Type", "application/json"},
                               {"X-Upload-Content-Length", String(std::to_string(size))},
                               {"X-Upload-Content-Type", content_type_}};
  const String body = createUploadParamJson(snippet);

  int32_t result = initHttp();
  if (result < 0) return LocationFailure(116, result);
  result = OpenRequest(url, KRO_HTTP_METHOD_POST, headers, static_cast<uint32_t>(body.size()));
  if (result < 0) return LocationFailure(123, result);
  if ((result = Send(body)) < 0) return LocationFailure(131, result);
  HttpResponse response;
  if ((result = Receive(response)) < 0 || response.status != kHttpOk) {
    platform::Log("%s:%d[%d][%d]\n[\n%s\n]\n", __func__, 142, result, response.status,
                  response.body.c_str());
    return kRequestFailed;
  }
  std::string_view value;
  result = FindHeader(response, "Location", value);
  if (result <= 0) return LocationFailure(152, result, kPlainFailure);
  location = value;
  return 0;
}

int32_t YoutubeAPI::Start(const String& location) {
  const HttpHeaders headers = {{"Authorization", authorization_}, {"Content-Type", content_type_}};
  if (initHttp() < 0 || OpenRequest(location, KRO_HTTP_METHOD_PUT, headers, upload_size_) < 0) {
    return kRequestFailed;
  }
  bytes_sent_ = 0;
  return 0;
}

int32_t YoutubeAPI::AskForOffset(const String& location, uint32_t& offset) {
  const HttpHeaders headers = {{"Authorization", authorization_},
                               {"Content-Range", Join("bytes */", std::to_string(upload_size_))}};
  HttpResponse response;
  if (initHttp() < 0 || OpenRequest(location, KRO_HTTP_METHOD_PUT, headers, 0) < 0 ||
      SendOrLog({}) < 0 || Receive(response) < 0) {
    return kRequestFailed;
  }
  if (response.status != kResumeIncomplete) {
    platform::Log("[YOUTUBE UPLOAD RESUME]Stattus Can't Update --- httpres(%d)\n", response.status);
    return kConflict;
  }
  const auto missing = FirstMissingByte(response, upload_size_);
  if (!missing) return kConflict;
  offset = *missing;
  return 0;
}

int32_t YoutubeAPI::Resume(const String& location, int64_t& next_offset, uint32_t size) {
  base::ScopeExit end([&] { termHttp(); });
  upload_size_ = size;
  next_offset = -1;
  uint32_t offset = 0;
  if (const int32_t result = AskForOffset(location, offset); result < 0) return result;
  char range[48];
  snprintf(range, sizeof range, "bytes %u-%u/%u", offset, size - 1, size);
  const HttpHeaders headers = {
      {"Authorization", authorization_}, {"Content-Range", range}, {"Content-Type", "video/mp4"}};
  if (OpenRequest(location, KRO_HTTP_METHOD_PUT, headers, size - offset) < 0) return kRequestFailed;
  end.Dismiss();
  next_offset = offset;
  bytes_sent_ = offset;
  return 0;
}

}  // namespace AbstractStorage
