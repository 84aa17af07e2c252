// What the servers give a user.
#pragma once

#include <cstdint>

#include "yn/auth/account_info.h"
#include "yn/auth/tokens.h"
#include "yn_manager/data/records.h"

namespace KroYnManager {

// An access token and all that is known of its account. The manager always asks for both together.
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
