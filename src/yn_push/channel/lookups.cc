#include "yn_push/channel/lookups.h"

#include <string>
#include <utility>

#include "common_lib/frame/no_memory.h"
#include "platform/deployment.h"
#include "yn/ynext/http/http_uri.h"
#include "yn/ynext/json/json_parser.h"
#include "yn/ynext/json/server_error.h"
#include "yn/ynext/util/number_text.h"
#include "yn_manager/bearer/yn_http.h"
#include "yn_push/channel/memory.h"
#include "yn_push/channel/network.h"
#include "yn_push/channel/protocol.h"
#include "yn_push/channel/push_error.h"

namespace kro::yn::push {
namespace {

constexpr uint32_t kLookupRetrySeconds = 60;
constexpr int32_t kStatusOk = 200;

constexpr JsonDefEntry kRoot[] = {{kJsonMember, nullptr, 1}, kJsonDefEnd};

int32_t Keep(const char* text, Buffer* place) {
  Buffer copy(_kroYnPushStrdupImpl(text), {kroYnPushMemoryGetAllocator()});
  if (copy == nullptr) return KRO_YN_PUSH_ERROR_OUT_OF_MEMORY;
  *place = std::move(copy);
  return 0;
}

int32_t SendGet(Handle* handle, YnHttpTrans& request, const char* url) {
  int32_t result = request.Init(GetYnHttpClient()->GetTemplate(), KRO_HTTP_METHOD_GET, url, 0);
  if (result == 0) result = request.SetRequestAccessToken(handle);
  return result == 0 ? request.SendRequest(handle, nullptr, 0) : result;
}

template <typename Answer>
int32_t ReadBody(Handle* handle, YnHttpTrans& request, Answer* answer) {
  JsonParser parser;
  const int32_t result = parser.Init(&Answer::kFilter, answer);
  return result < 0 ? result : parser.Parse(handle, &request);
}

// {"url":"https://host/path"}
struct BaseUrlAnswer final : JsonParser::EventHandler {
  static constexpr JsonDefEntry kMembers[] = {{kJsonMember, "url", 0}, kJsonDefEnd};
  static constexpr const JsonDefEntry* kLevels[] = {kRoot, kMembers};
  static constexpr JsonDef kFilter = {kLevels, std::size(kLevels)};

  int32_t onObjectValue(uint32_t, uint32_t, const char*, JsonValueType type,
                        const char* text) override {
    if (type == kJsonNull) return KRO_YN_PUSH_ERROR_UNKNOWN;
    return type == kJsonString ? Keep(text, &url) : KRO_YN_PUSH_ERROR_BAD_RESPONSE;
  }

  Buffer url;
};

// {"fqdn":"host"} or {"error":{"code":1234,"retryInterval":120}}. A member that is null counts as
// missing.
struct ServerAnswer final : JsonParser::EventHandler {
  enum MemberEntry { kFqdn };
  enum ErrorEntry { kCode, kRetryInterval };
  static constexpr JsonDefEntry kMembers[] = {
      {kJsonMember, "fqdn", 0}, {kJsonMember, "error", 1}, kJsonDefEnd};
  static constexpr JsonDefEntry kError[] = {
      {kJsonMember, "code", 0}, {kJsonMember, "retryInterval", 0}, kJsonDefEnd};
  static constexpr const JsonDefEntry* kLevels[] = {kRoot, kMembers, kError};
  static constexpr JsonDef kFilter = {kLevels, std::size(kLevels)};
  static constexpr int32_t kNoCode = -1;

  int32_t onObjectValue(uint32_t depth, uint32_t entry, const char*, JsonValueType type,
                        const char* text) override {
    if (type == kJsonNull) return 0;
    if (depth == 1 && entry == kFqdn) {
      return type == kJsonString ? Keep(text, &fqdn) : KRO_YN_PUSH_ERROR_BAD_RESPONSE;
    }
    if (depth == 2 && entry == kCode) return kroYnStrToInt32(text, &code, 10, nullptr);
    if (depth == 2 && entry == kRetryInterval) kroYnStrToUInt32(text, &retry_seconds, 10, nullptr);
    return 0;
  }

  int32_t Result(int32_t status, Version version) const {
    if (status == kStatusOk) return fqdn != nullptr ? 0 : KRO_YN_PUSH_ERROR_BAD_RESPONSE;
    if (version == kVersion1_0) return KRO_YN_PUSH_ERROR_SERVER;
    return code != kNoCode ? ServerErrorOfCode(code)
                           : kroYnServerErrorJsonGetErrorCode(status, nullptr, 0);
  }

  Buffer fqdn;
  int32_t code = kNoCode;
  uint32_t retry_seconds = 0;
};

int32_t AskForBaseUrl(Handle* handle, YnHttpTrans& request, const char* service) {
  YnEnv env;
  if (const int32_t result = YnEnv::GetYnEnv(&env)) return result;
  return frame::OrNoMemory(KRO_YN_PUSH_ERROR_OUT_OF_MEMORY, [&] {
    const auto host = platform::DeployedHost("base_url_host", {.env = env.name});
    if (!host) return KRO_YN_PUSH_ERROR_NO_BASE_URL;
    std::pmr::string url("https://", kroYnPushMemoryGetResource());
    url.append(*host).append("/asm/v1/apps/me/baseUrls/").append(service);
    return SendGet(handle, request, url.c_str());
  });
}

int32_t AskForServer(Handle* handle, YnHttpTrans& request, const char* base_url, Version version) {
  const char* const path = version == kVersion1_0 ? "/yn/serveraddr" : "/yn/serveraddr?version=1.1";
  uint32_t size;
  if (const int32_t result = HttpUri::Concat(base_url, path, nullptr, 0, &size)) return result;
  const Buffer url = AllocateBuffer(kroYnPushMemoryGetAllocator(), size);
  if (url == nullptr) return KRO_YN_PUSH_ERROR_OUT_OF_MEMORY;
  const int32_t result = HttpUri::Concat(base_url, path, url.get(), size, nullptr);
  return result < 0 ? result : SendGet(handle, request, url.get());
}

}  // namespace

int32_t ServiceBaseUrl::GetServiceBaseUrl(Handle* handle, const char* service,
                                          const KroYnOnlineId& user, ServiceBaseUrl* result) {
  YnHttpTrans request(GetYnHttpClient(), user);
  BaseUrlAnswer answer;
  int32_t code = AskForBaseUrl(handle, request, service);
  if (code >= 0) code = request.GetResultCode(handle);
  if (code >= 0) code = ReadBody(handle, request, &answer);
  if (code >= 0 && answer.url == nullptr) code = KRO_YN_PUSH_ERROR_NO_BASE_URL;
  request.RateServer(code >= 0);
  if (code < 0) return code;
  result->url_ = std::move(answer.url);
  return 0;
}

int32_t ServiceBaseUrl::SetServiceBaseUrlStr(const char* url) { return Keep(url, &url_); }

int32_t ServerAddr::GetServerAddr(Handle* handle, const char* base_url, const KroYnOnlineId& user,
                                  ServerAddr* result, uint32_t* retry_seconds) {
  Version version;
  GetProtocolConfigGetServerAddr(&version, nullptr);
  YnHttpTrans request(GetYnHttpClient(), user);
  int32_t code = AskForServer(handle, request, base_url, version);
  int32_t status = 0;
  if (code >= 0) {
    *retry_seconds = kLookupRetrySeconds;  // stays only if `handle` is cancelled at this moment
    code = request.GetResponseStatusCode(handle, &status);
  }
  if (code >= 0) {
    ServerAnswer answer;
    code = ReadBody(handle, request, &answer);
    *retry_seconds = answer.retry_seconds;
    if (code >= 0) code = answer.Result(status, version);
    if (code >= 0) result->fqdn_ = std::move(answer.fqdn);
  }
  request.RateServer(code >= 0);
  return code;
}

}  // namespace kro::yn::push
