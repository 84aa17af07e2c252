/*
 * Logs the existing contexts and their connections by trying the numbers from 1 to
 * frame::kMostContexts in turn. The result of WithContext is dropped, so a number without a
 * context prints nothing.
 */
#include "ssl/debug.h"

#include "platform/log.h"
#include "ssl/context.h"

void _kroSslDbgPrintCtxStat() {
  platform::Log("--- libssl ctx/connection status ---\n");
  for (int32_t number = 1; number <= frame::kMostContexts; ++number) {
    ssl::WithContext(number, [](ssl::Context& context) {
      platform::Log("[SSL ctxId %#x] tlskitModuleId = %#x\n", context.number, context.kit.id());
      const auto connections = context.connections.All();
      for (auto newest = connections.rbegin(); newest != connections.rend(); ++newest) {
        // The number is read once, so the test and the printed value agree even if another thread
        // closes the connection meanwhile.
        if (const uint32_t session = (*newest)->SessionNumber(); session != 0) {
          platform::Log(" (connId=%#x)  isTlsKitConnValid = true tlsKitConn = %#x\n", (*newest)->id,
                        session);
        } else {
          platform::Log(" (connId=%#x)  isTlsKitConnValid = false \n", (*newest)->id);
        }
      }
      return 0;
    });
  }
}
