#include "ssl/debug.h"

#include <cstdio>

#include "ssl/context.h"

void _kroSslDbgPrintCtxStat() {
  printf("--- libssl ctx/connection status ---\n");
  for (int32_t number = 1; number <= frame::kMostContexts; ++number) {
    ssl::WithContext(number, [](ssl::Context& context) {
      printf("[SSL ctxId %#x] tlskitModuleId = %#x\n", context.number, context.kit.id());
      const auto connections = context.connections.All();
      for (auto newest = connections.rbegin(); newest != connections.rend(); ++newest) {
        if (const uint32_t session = (*newest)->SessionNumber(); session != 0) {
          printf(" (connId=%#x)  isTlsKitConnValid = true tlsKitConn = %#x\n", (*newest)->id,
                 session);
        } else {
          printf(" (connId=%#x)  isTlsKitConnValid = false \n", (*newest)->id);
        }
      }
      return 0;
    });
  }
}
