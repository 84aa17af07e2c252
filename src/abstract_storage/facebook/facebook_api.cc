#include "abstract_storage/facebook/facebook_api.h"

#include "abstract_storage/web/multipart.h"

namespace AbstractStorage {
namespace {

constexpr std::string_view kApiHost = "social_api_host";
constexpr std::string_view kVideoHost = "social_video_host";
constexpr std::string_view kBodyEnd = "\r\n--AaB03x--";

// Returns whether a character of an object's name or a token is written into the address as it is.
// Others are percent-encoded, such as those that would end the path or the parameter.
bool StaysInPlace(char c) { return c > ' ' && c <= '~' && c != '#' && c != '&' && c != '?'; }

String PrivacyParameter(std::string_view privacy) {
  return privacy.empty() ? String() : Join("&privacy=", PercentEncoded(privacy));
}

String BodyStart(const FacebookAPI::Upload& upload, bool video) {
  // clang-format off
  return Join(
      "--AaB03x\r\n"
      "Content-Disposition: form-data; name=\"", video ? "description" : "message", "\"\r\n"
      "\r\n",
      upload.description, "\r\n"
      "--AaB03x\r\n"
      "Content-Disposition: post-data; name=\"source\"; filename=",
          QuotedFileName(upload.file_name), "\r\n"
      "Content-Type: ", upload.content_type, "\r\n"
      "Content-Transfer-Encoding: binary\r\n"
      "\r\n");
  // clang-format on
}

}  // namespace

String FacebookAPI::Url(std::string_view host_setting, std::string_view object,
                        std::string_view token) {
  return Join(Origin(host_setting), "/", PercentEncoded(object, StaysInPlace),
              "?access_token=", PercentEncoded(token, StaysInPlace));
}

int32_t FacebookAPI::GetObjectProperties(std::string_view token, std::string_view object,
                                         HttpResponse& response) {
  return Exchange(Url(kApiHost, object, token), KRO_HTTP_METHOD_GET, {}, {}, response);
}

int32_t FacebookAPI::CreateAlbum(std::string_view token, std::string_view object,
                                 std::string_view name, std::string_view message,
                                 std::string_view privacy, HttpResponse& response) {
  return Exchange(Url(kApiHost, Join(object, "/albums"), token) + PrivacyParameter(privacy),
                  KRO_HTTP_METHOD_POST, {{"Content-type", "application/x-www-form-urlencoded"}},
                  Join("name=", PercentEncoded(name), "&message=", PercentEncoded(message)),
                  response);
}

int32_t FacebookAPI::StartUpload(std::string_view token, std::string_view target,
                                 const Upload& upload, uint64_t& content_length) {
  const bool video = target == kVideos;
  String url = Url(video ? kVideoHost : kApiHost, target, token);
  if (video) url += Join("&title=", PercentEncoded(upload.title));
  url += PrivacyParameter(upload.privacy);
  const String start = BodyStart(upload, video);
  const auto length = MultipartLength(start, upload.file_size, kBodyEnd);
  if (!length) return kBadArgument;
  // The comma here and "post-data" above are unusual, but the service expects them.
  const HttpHeaders headers = {{"Content-type", "multipart/form-data, boundary=AaB03x"}};
  if (BeginRequest(url, KRO_HTTP_METHOD_POST, headers, *length, start) < 0) return kRequestFailed;
  content_length = *length;
  return 0;
}

int32_t FacebookAPI::FinishUpload(HttpResponse& response) {
  return HasTransaction() && Send(kBodyEnd) >= 0 ? TakeAnswer(response) : kRequestFailed;
}

int32_t FacebookAPI::Exchange(const String& url, KroHttpMethods method, const HttpHeaders& headers,
                              std::string_view body, HttpResponse& response) {
  const int32_t sent = BeginRequest(url, method, headers, static_cast<uint32_t>(body.size()), body);
  return sent < 0 ? kRequestFailed : TakeAnswer(response);
}

int32_t FacebookAPI::TakeAnswer(HttpResponse& response) {
  const int32_t result = Receive(response);
  termHttp();
  return result < 0 ? kRequestFailed : 0;
}

}  // namespace AbstractStorage
