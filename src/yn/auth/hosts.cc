#include "yn/auth/hosts.h"

#include <string_view>

#include "base/text.h"
#include "platform/deployment.h"
#include "yn/ynext/util/settings.h"

namespace {

constexpr std::string_view kRc = "rc";

int32_t GetHost(std::string_view key, char* name, uint32_t size) {
  if (name == nullptr || size == 0) return KRO_YN_ERROR_INVALID_ARGUMENT;
  char environment[KRO_YN_ENV_NAME_SIZE];
  if (const int32_t result = kroYnUtilGetEnv(environment); result < 0) return result;
  const auto host = platform::DeployedHost(key, {.env = environment});
  // A name that is cut off could be the name of somebody else's server.
  if (!host || host->size() >= size) return KRO_YN_AUTH_ERROR_NO_HOST;
  base::CopyTerminated({name, size}, *host);
  return static_cast<int32_t>(host->size());
}

}  // namespace

int32_t kroYnAuthTokenGetFqdn(char* name, uint32_t size) {
  return GetHost("auth_host", name, size);
}

int32_t kroYnAuthTokenGetTicketFqdn(char* name, uint32_t size) {
  return GetHost("ticket_host", name, size);
}

int32_t kroYnAuthTokenGetUserInfoFqdn(char* name, uint32_t size) {
  return GetHost("user_info_host", name, size);
}

int32_t kroYnAuthTokenIsRcHulUserInfo() {
  char environment[KRO_YN_ENV_NAME_SIZE];
  return kroYnUtilGetEnv(environment) >= 0 && environment == kRc;
}

int32_t kroYnAuthTokenGetRcHulUserInfoFqdn(char* name, uint32_t size) {
  char environment[KRO_YN_ENV_NAME_SIZE];
  if (const int32_t result = kroYnUtilGetEnv(environment); result < 0) return result;
  if (environment != kRc) return KRO_YN_AUTH_ERROR_OTHER_ENVIRONMENT;
  const int32_t result = kroYnAuthTokenGetFqdn(name, size);
  return result < 0 ? result : 0;
}
