// The form of the account manager's messages.
#pragma once

namespace KroYnManager {

// Prints "[TAG\t] FUNCTION() " and the message, in one piece.
[[gnu::format(printf, 3, 4)]] void Log(const char* tag, const char* function, const char* format,
                                       ...);

}  // namespace KroYnManager
