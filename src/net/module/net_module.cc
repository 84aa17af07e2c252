#include "net/module/net_module.h"

#include "net/apctl/apctl.h"
#include "net/libnet/library.h"
#include "net/netctl/netctl.h"

namespace {

constexpr uint32_t kStackSize = 0x8000;  // of each state thread
constexpr int32_t kPriority = 20;        // of each state thread

constexpr KroNetCtlApctlHooks kHooks = {kroNetApctlCheckIpAddrConflictHul, kroNetApctlRestartHul};

}  // namespace

int32_t netInit() {
  int32_t result = kroNetInit();
  if (result < 0) return result;
  result = kroNetApctlInitHul(kStackSize, kPriority);
  if (result == 0) result = kroNetCtlInitHul(kStackSize, kPriority, kStackSize, kPriority, &kHooks);
  if (result != 0) {
    kroNetTerm();
    return result;
  }
  kroNetCtlConnectWithRetryHul();
  kroNetApctlStartWithRetryHul();
  return 0;
}

int32_t netTerm() {
  kroNetCtlTermHul();
  kroNetApctlTermHul();
  return kroNetTerm();
}
