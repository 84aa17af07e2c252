#include "abstract_storage/twitter/twitter_api.h"

#include "abstract_storage/web/multipart.h"

namespace AbstractStorage {
namespace {

constexpr std::string_view kBoundary = "ABS_TWITTER_API_MUTIPARTBOUNDARY";
constexpr std::string_view kBodyEnd = "\r\n--ABS_TWITTER_API_MUTIPARTBOUNDARY--";

}  // namespace

int32_t TwitterAPI::Start(std::string_view status, std::string_view file_name, uint64_t file_size) {
  with_media_ = file_size > 0;
  return with_media_ ? StartWithMedia(status, file_name, file_size) : PostStatus(status);
}

int32_t TwitterAPI::PostStatus(std::string_view status) {
  const String body = Join("status=", OAuth10A::FormEncode(status));
  content_length_ = static_cast<uint32_t>(body.size());
  return Post("/1.1/statuses/update.json", {{"status", std::string(status)}},
              {{"Accept", "*/*"}, {"Content-Type", "application/x-www-form-urlencoded"}}, body);
}

int32_t TwitterAPI::StartWithMedia(std::string_view status, std::string_view file_name,
                                   uint64_t file_size) {
  // clang-format off
  const String start = Join(
      "--", kBoundary, "\r\n"
      "Content-Disposition: form-data; name=\"status\"\r\n"
      "\r\n",
      status, "\r\n"
      "--", kBoundary, "\r\n"
      "Content-Type: application/octet-stream\r\n"
      "Content-Disposition: form-data; name=\"media[]\"; filename=", QuotedFileName(file_name),
      "\r\n\r\n");
  // clang-format on
  const auto length = MultipartLength(start, file_size, kBodyEnd);
  if (!length) return kBadArgument;
  content_length_ = *length;
  // The parts of a multipart body are not signed.
  return Post("/1.1/statuses/update_with_media.json", {},
              {{"Content-Type", Join("multipart/form-data; boundary=", kBoundary)}}, start);
}

int32_t TwitterAPI::Post(std::string_view path, const OAuth10A::Parameters& form,
                         HttpHeaders headers, std::string_view start) {
  const String url = Join(Origin("microblog_host"), path);
  headers["Authorization"] = signer_.GetAuthorizeHeader("POST", url, form);
  return BeginRequest(url, KRO_HTTP_METHOD_POST, headers, content_length_, start);
}

int32_t TwitterAPI::Finish(HttpResponse& response) {
  if (HasTransaction() && with_media_ && Send(kBodyEnd) < 0) return kPlainFailure;
  return FinishRequest(response);
}

}  // namespace AbstractStorage
