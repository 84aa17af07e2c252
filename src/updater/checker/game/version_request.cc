#include "updater/checker/game/version_request.h"

#include <string>

#include "base/hex.h"
#include "base/percent.h"
#include "base/text.h"
#include "net/porting/registry.h"
#include "platform/deployment.h"
#include "system/digest/hmac.h"
#include "updater/events/updater_error.h"
#include "updater/update/console.h"
#include "yn/ynext/util/settings.h"

namespace kro::Updater::Checker {
namespace {

constexpr uint64_t kLongestFile = 65535;
constexpr uint32_t kSecond = 1'000'000;

// Encodes a text so that it is one segment of a path, even if a title's id has a slash or dots.
std::string PathSegment(std::string_view text) {
  std::string segment;
  base::WriteAll(segment, [&](base::ByteWriter& out) {
    base::WritePercentEncoded(out, text, [](char c) { return c != '.' && base::IsUnreserved(c); });
  });
  return segment;
}

int32_t GetVersionFileUrl(std::string_view title_id, std::string* url) {
  char environment[KRO_YN_ENV_NAME_SIZE];
  if (const int32_t result = kroYnUtilGetEnv(environment)) return result;
  const auto host = platform::DeployedHost("patch_host", {.env = environment});
  uint8_t key[32];
  if (!host || !platform::DeployedKey("patch_address_key", key)) {
    return KRO_GAME_UPDATE_ERROR_ARGUMENT;
  }
  const std::string message = environment + ("_" + std::string(title_id));
  uint8_t digest[32];
  if (const int32_t result =
          kroHmacSha256Digest(key, sizeof key, message.data(), message.size(), digest)) {
    return result;
  }
  const bool fake_finalized = base::EqualIgnoringCase(environment, "prod-qa") &&
                              IntegerSetting(setting::kFakeFinalized) == 1;
  const std::string title = PathSegment(title_id);
  *url = "https://" + *host + "/plo/" + PathSegment(environment) + "/" + title + "/" +
         base::ToHex(digest) + "/" + title + (fake_finalized ? "-f-ver.xml" : "-ver.xml");
  return 0;
}

bool MeansNoFile(int32_t status) {
  return status == 403 || status == 404 || status == 500 || status == 501 || status == 503;
}

}  // namespace

int32_t VersionRequest::Prepare(std::string_view title_id) {
  std::string url;
  int32_t result = GetVersionFileUrl(title_id, &url);
  if (result == 0) {
    result =
        download_.Initialize("KroGameUpdate", {.net_pool = 0x4000, .ssl = 0x20000, .http = 0x8000},
                             "KX9GameUpdate/1.00");
  }
  if (result == 0) result = ConfigureTemplate();
  if (result != 0) return result;
  UseOnlineProxy();
  return download_.exchange().Open(download_.template_id(), KRO_HTTP_METHOD_GET, url.c_str());
}

int32_t VersionRequest::Run(VersionFile& file, bool* has_file) {
  http::Exchange& exchange = download_.exchange();
  int32_t status = 0;
  int32_t result = exchange.Send();
  if (result == 0) result = exchange.GetStatus(&status);
  if (result == 0) {
    *has_file = !MeansNoFile(status);
    if (*has_file) result = status == 200 ? ReadFile(file) : KRO_GAME_UPDATE_ERROR_RESPONSE;
  }
  // Even a status that means "no file" may come from a server that is out of order.
  exchange.RateServer(result == 0 && status < 500);
  return result;
}

int32_t VersionRequest::ReadFile(VersionFile& file) {
  http::Exchange& exchange = download_.exchange();
  int32_t type;
  uint64_t length = 0;
  int32_t result = kroHttpGetResponseContentLength(exchange.id(), &type, &length);
  if (result != 0) return result;
  if (length > kLongestFile) return KRO_GAME_UPDATE_ERROR_RESPONSE;
  if (type == KRO_HTTP_CONTENTLEN_EXIST && length == 0) return 0;  // no patches
  char buffer[2048];
  result = exchange.ReadBody(buffer, {kLongestFile, KRO_GAME_UPDATE_ERROR_RESPONSE},
                             [&](std::string_view piece) { return file.Parse(piece); });
  if (result == 0) result = file.Finish();
  return result == http::kBadResponse ? KRO_GAME_UPDATE_ERROR_RESPONSE : result;
}

// The dates of certificates are not checked, because users may set the console's clock as they
// like.
int32_t VersionRequest::ConfigureTemplate() {
  const int32_t id = download_.template_id();
  for (const char* header : {"Accept", "Accept-Encoding", "Accept-Charset"}) {
    kroHttpRemoveRequestHeader(id, header);  // fails only if there is none
  }
  for (const int32_t result : {
           kroHttpSetHttpsOnly(id, 1),
           kroHttpSetConnectTimeOut(id, 30 * kSecond),
           kroHttpSetRecvTimeOut(id, 60 * kSecond),
           kroHttpSetSendTimeOut(id, 60 * kSecond),
           kroHttpsEnableOptionPrivate(id,
                                       KRO_SSL_OPTIONS_DEFAULT | KRO_SSL_OPTION_OWN_ISSUERS_ONLY),
           kroHttpsDisableOptionPrivate(id, KRO_SSL_OPTION_NOT_AFTER | KRO_SSL_OPTION_NOT_BEFORE),
       }) {
    if (result < 0) return result;
  }
  return 0;
}

// Takes the proxy from the settings, if all five settings for it are there and make sense.
void VersionRequest::UseOnlineProxy() {
  net::SettingsReader read;
  char server[256] = {};
  const int32_t enabled = read.Integer(setting::kOnlineProxyEnabled);
  read.Text(setting::kOnlineProxyServer, server);
  const int32_t port = read.Integer(setting::kOnlineProxyPort);
  read.Text(setting::kOnlineProxyUser, proxy_user_);
  read.Text(setting::kOnlineProxyPassword, proxy_password_);
  if (read.result() != 0 || enabled == 0 || server[0] == '\0' || port < 1 || port > 65535) return;
  if (kroHttpSetProxy(download_.template_id(), 1, 1, server, static_cast<uint16_t>(port)) == 0) {
    kroHttpSetAuthInfoCallback(download_.template_id(), AnswerProxy, this);
  }
}

// Gives the proxy's name and password to the proxy alone. The patch server may ask for a password
// too, and must not get this one.
int32_t VersionRequest::AnswerProxy(int32_t, KroHttpAuthType type, const char*, char* username,
                                    char* password, int32_t, uint8_t**, uint32_t*, int32_t*,
                                    void* self) {
  if (type != KRO_HTTP_AUTH_PROXY_BASIC && type != KRO_HTTP_AUTH_PROXY_DIGEST) return -1;
  const auto& request = *static_cast<const VersionRequest*>(self);
  base::CopyTerminated({username, KRO_HTTP_CREDENTIAL_SIZE}, request.proxy_user_);
  base::CopyTerminated({password, KRO_HTTP_CREDENTIAL_SIZE}, request.proxy_password_);
  return 0;
}

}  // namespace kro::Updater::Checker
