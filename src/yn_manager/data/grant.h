// What the servers issue to a user.
#pragma once

#include <cstdint>

#include "yn/auth/account_info.h"
#include "yn/auth/tokens.h"
#include "yn_manager/data/records.h"

namespace KroYnManager {

// Tokens, and everything that is known about the account that they are for.
// kroYnManagerCoreGetAppAccessToken gets only the tokens.
struct Grant {
  KroYnAccessToken access_token;
  KroYnIdToken id_token;
  KroYnFixedAccountInfo fixed;
  KroYnVariableAccountInfo variable;
  KroYnParentalControlInfo parental;
};

struct Ticket {
  uint32_t size;  // 0: none
  uint8_t bytes[KRO_YN_MANAGER_TICKET_CAPACITY];
};

}  // namespace KroYnManager
