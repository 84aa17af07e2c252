#include "yn_manager/requests/client.h"

#include <string_view>

#include "base/text.h"
#include "platform/deployment.h"
#include "platform/log.h"
#include "yn/ynext/util/settings.h"
#include "yn_manager/data/yn_manager_error.h"

namespace KroYnManager {
namespace {

constexpr char kTag[] = "YnMgrCore";
constexpr char kSelectInLog[] = "setHulClientIdForSystem";
constexpr char kFindInLog[] = "searchClientSecret";

constexpr std::string_view kSystemId = kSystemClientId.text;
constexpr std::string_view kCoprocessorId = "4f2d8c61-0e3b-47a9-9c15-d7e2a08b36f4";

// Returns 1 in an environment where the real service runs, and 0 in any other.
int32_t IsProduction(const char* caller) {
  char buffer[KRO_YN_ENV_NAME_SIZE];
  if (const int32_t result = kroYnUtilGetEnv(buffer); result < 0) {
    platform::Log("[%s\t] %s() kroYnUtilGetEnv() failed. ret = 0x%08x\n", kTag, caller, result);
    return result;
  }
  const std::string_view name = buffer;
  if (name == "yn" || name == "sp-int" || name == "prod-qa" || name == "mgmt") return 1;
  if (name != "e1-yn" && name != "rc")
    platform::Log("[%s\t] %s() Unknown YN Env(%s)\n", kTag, caller, buffer);
  return 0;
}

int32_t Fill(Client& client, std::string_view id, std::string_view secret_name, auto get_scopes) {
  const auto secret = platform::DeployedSecret(secret_name);
  if (!secret) return KRO_YN_MANAGER_ERROR_INTERNAL;
  client = {};
  base::CopyTerminated(client.id.text, id);
  base::CopyTerminated(client.secret.text, *secret);
  return get_scopes(client.scopes, sizeof client.scopes);
}

int32_t FillSystem(Client& client) {
  return Fill(client, kSystemId, "system_client_secret", kroYnManagerUtilGetHulScopeList);
}

}  // namespace

int32_t SelectSystemClient(Client& client) {
  const int32_t result = IsProduction(kSelectInLog);
  return result < 0 ? result : FillSystem(client);
}

int32_t SelectCoprocessorClient(Client& client) {
  const int32_t production = IsProduction(kSelectInLog);
  if (production < 0) return production;
  return Fill(client, kCoprocessorId,
              production ? "coprocessor_client_secret" : "development_client_secret",
              kroYnManagerUtilGetHulRyxScopeList);
}

int32_t FindClient(const KroYnClientId* id, Client& client) {
  if (id == nullptr) {
    platform::Log("[%s\t] %s() Invalid arguments\n", kTag, kFindInLog);
    return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  }
  if (const int32_t result = IsProduction(kFindInLog); result < 0) return result;
  return base::FieldText(id->text) == kSystemId ? FillSystem(client)
                                                : KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
}

}  // namespace KroYnManager
