// The ids and secrets with which the console identifies itself to the authorisation server. The
// secrets come from device.conf. If a secret's line is missing or malformed there, the result is
// KRO_YN_MANAGER_ERROR_INTERNAL.
#pragma once

#include <cstdint>

#include "yn/auth/tokens.h"
#include "yn_manager/data/util.h"

namespace KroYnManager {

// The address to which the server redirects when the console needs a code for its own use.
inline constexpr char kConsoleRedirectUri[] = "merun://local/hul";

inline constexpr KroYnClientId kSystemClientId = {"00000000-0000-0000-0000-000000000000", {}};

struct Client {
  KroYnClientId id;
  KroYnClientSecret secret;
  char scopes[KRO_YN_MANAGER_SCOPE_LIST_SIZE];
};

// Sets `client` to the one that signs users in.
int32_t SelectSystemClient(Client& client);
// Sets `client` to the one that refresh tokens are issued to.
int32_t SelectCoprocessorClient(Client& client);
// Finds the client with that id. Only the one that signs users in can be found.
int32_t FindClient(const KroYnClientId* id, Client& client);

}  // namespace KroYnManager
