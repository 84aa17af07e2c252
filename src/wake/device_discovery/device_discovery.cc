#include "wake/device_discovery/device_discovery.h"

#include <chrono>

#include "base/no_destructor.h"
#include "base/text.h"
#include "net/libnet/library.h"
#include "net/libnet/socket.h"
#include "platform/log.h"
#include "platform/named_thread.h"
#include "platform/wait.h"
#include "system/kernel/error.h"
#include "wake/device_discovery/responder.h"

namespace device_discovery {
namespace {

constexpr uint16_t kPort = 987;
constexpr size_t kLongestRequest = 4095;

// Answers requests until the socket fails, and returns the failure.
int32_t Listen(Responder& responder) {
  const net::Socket socket(
      kroNetSocket("DeviceDiscoveryService", KRO_NET_AF_INET, platform::kDatagram, 0));
  if (!socket) return socket.get();
  const KroNetSockaddrIn any = {.port = kroNetHtons(kPort)};
  if (const int32_t result = kroNetBind(socket.get(), &any, sizeof any); result < 0) return result;
  for (;;) {
    char datagram[kLongestRequest];
    KroNetSockaddrIn sender;
    uint32_t length = sizeof sender;
    const int32_t size =
        kroNetRecvfrom(socket.get(), datagram, sizeof datagram, 0, &sender, &length);
    if (size < 0) return size;
    responder.Respond(base::FieldText(std::span(datagram).first(size)), sender);
  }
}

void Run() {
  if (kroNetInit() < 0) return;
  Responder responder;
  for (int32_t last_failure = 0;; platform::Sleep(std::chrono::seconds(1))) {
    const int32_t failure = Listen(responder);
    if (failure == std::exchange(last_failure, failure)) continue;
    platform::LogError("[DeviceDiscovery] Cannot listen on port %d (0x%08x)\n", kPort, failure);
  }
}

}  // namespace
}  // namespace device_discovery

int32_t kroDeviceDiscoveryInitialize() {
  static base::NoDestructor<platform::Thread> thread;
  return kroKernelError(thread->Start("KroDeviceDiscoveryServiceThread", device_discovery::Run));
}

int32_t kroDeviceDiscoveryTerminate() { return 0; }
