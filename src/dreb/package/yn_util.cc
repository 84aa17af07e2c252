#include "dreb/package/yn_util.h"

#include <atomic>
#include <iterator>
#include <string_view>

#include "base/byte_writer.h"
#include "base/hex.h"
#include "common_lib/json/no_memory.h"
#include "dreb/base/http/http_url.h"
#include "dreb/base/json_ut.h"
#include "dreb/base/sha256.h"
#include "dreb/base/ut.h"
#include "dreb/package/yn_web_api.h"
#include "system/user_service/user_service.h"

namespace oru {
namespace {

using kro::Json::Array;
using kro::Json::Object;
using kro::Json::Value;

constexpr char kPlatform[] = "kx9";

std::atomic<IOruYnCredentials*> g_credentials = nullptr;

orustring TextOf(const Value& value) { return orustring(std::string_view(value.getString())); }

// Makes a request with the document that `parameters()` returns. It is a function so that an
// exception is caught here if there is no memory for the document.
int32_t Ask(int32_t user_id, const OruCancel* cancel, const char* method, const orustring& path,
            Value& answer, auto parameters) {
  return kro::Json::OrNoMemory(kNoMemory, [&] {
    Value document = parameters();
    OruYnWebApi api({.user_id = user_id, .cancel = cancel});
    return api.Request(answer, "/commerce/api/v100/users/me/" + path, document, method);
  });
}

}  // namespace

int32_t OruYnUtil::getYnEnv(orustring& env) {
  env = OruUT::getYnEnv();
  return 0;
}

int32_t OruYnUtil::getAccountIdHash(int32_t user_id, orustring& hash) {
  uint64_t account_id = 0;
  int32_t result = kroUserServiceGetYnAccountId(user_id, &account_id);
  if (result < 0) return result;
  uint8_t bytes[sizeof account_id];
  base::ByteWriter(bytes).Big<uint64_t>(account_id);
  uint8_t digest[32];
  result = OruSha256::Digest(bytes, sizeof bytes, digest);
  if (result >= 0) hash += base::ToHex(digest);
  return result;
}

void OruYnUtil::setCredentials(IOruYnCredentials* credentials) { g_credentials = credentials; }

int32_t OruYnUtil::getFbToken(int32_t user_id, orustring& token, const OruCancel* cancel) {
  IOruYnCredentials* const credentials = g_credentials;
  return credentials != nullptr ? credentials->getFbToken(user_id, token, cancel) : kFailed;
}

int32_t OruYnUtil::getTwToken(int32_t user_id, OruYnTwAuthInfo& info, const OruCancel* cancel) {
  IOruYnCredentials* const credentials = g_credentials;
  return credentials != nullptr ? credentials->getTwToken(user_id, info, cancel) : kFailed;
}

int32_t OruYnUtil::getEntitlement(int32_t user_id, const orustring& entitlement_id,
                                  OruYnEntitlement& entitlement, const OruCancel* cancel) {
  const orustring path =
      "internal_entitlements/" + OruHttpUrl::encode(entitlement_id.c_str()) + "?fields=game_meta";
  Value answer;
  const int32_t result = Ask(user_id, cancel, "GET", path, answer, [] { return Value(); });
  if (result < 0) return result;
  entitlement.type = OruJsonUT::ToUInteger32(answer["entitlement_type"]);
  entitlement.id = TextOf(answer["id"]);
  entitlement.product_id = TextOf(answer["product_id"]);
  for (const Value& attribute : answer["entitlement_attributes"].getArray()) {
    if (attribute["platform_id"].getString() != kPlatform) continue;
    entitlement.package_url = TextOf(attribute["reference_package_url"]);
    entitlement.package_size = OruJsonUT::ToUInteger64(attribute["package_file_size"]);
    break;
  }
  if (const Value& meta = answer["game_meta"]; meta.getType() != kro::Json::ValueType::kNull) {
    entitlement.name = TextOf(meta["name"]);
    entitlement.icon_url = TextOf(meta["icon_url"]);
    entitlement.playable_date = TextOf(meta["playable_date"]);
  }
  return 0;
}

int32_t OruYnUtil::getNotificationDetail(int32_t user_id, OruYnRemoteNotification& detail,
                                         const orustring& status, uint32_t start, uint32_t size,
                                         const OruCancel* cancel) {
  Value answer;
  const int32_t result = Ask(user_id, cancel, "GET", "notification/download", answer, [&] {
    return Object{{"platformString", kPlatform},
                  {"status", status.c_str()},
                  {"start", start},
                  {"size", size}};
  });
  if (result < 0) return result;
  detail.start = OruJsonUT::ToUInteger32(answer["start"]);
  detail.total_results = OruJsonUT::ToUInteger32(answer["totalResults"]);
  for (const Value& each : answer["notifications"].getArray()) {
    if (size-- == 0) break;
    detail.notifications.push_back({OruJsonUT::ToUInteger32(each["entitlementType"]),
                                    TextOf(each["entitlementId"]), TextOf(each["fennoxScenarioId"]),
                                    TextOf(each["createdTime"])});
  }
  return 0;
}

int32_t OruYnUtil::updateNotificationStatus(int32_t user_id, const orustring& status,
                                            const orustring& entitlement_id,
                                            OruYnRemoteDownloadReasonCode reason,
                                            const OruCancel* cancel) {
  Value answer;
  return Ask(user_id, cancel, "POST", "notification/download/status", answer, [&] {
    Object notification = {{"entitlementId", entitlement_id.c_str()},
                           {"platformString", kPlatform},
                           {"status", status.c_str()}};
    if (reason != 0) notification["reasonCode"] = OruUT::formatString("%02d", reason).c_str();
    return Object{{"notifications", Array(1, notification)}};
  });
}

int32_t OruYnDebugUT::fakeFinalizedPackageManifest(orustring& url) {
  OruHttpUriElement parts;
  if (OruHttpUri::Parse(url, parts) < 0) return 0;
  if ((parts.scheme != "http" && parts.scheme != "https") || !parts.path.ends_with(".json"))
    return 0;
  orulist<orustring> segments;
  OruUT::tokenize(segments, parts.path, 0, '/');
  if (segments.size() < 2 || *std::next(segments.rbegin()) != "p") return 0;
  *std::next(segments.rbegin()) = "f";
  parts.path.clear();
  for (const orustring& segment : segments) parts.path += "/" + segment;
  return OruHttpUri::Build(url, parts) < 0 ? 0 : 1;
}

}  // namespace oru
