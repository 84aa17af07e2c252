#include "wake/device_discovery/responder.h"

#include <algorithm>
#include <optional>
#include <span>

#include "base/byte_writer.h"
#include "base/hex.h"
#include "base/text.h"
#include "net/libnet/info/arp.h"
#include "net/libnet/info/interfaces.h"
#include "net/libnet/socket.h"
#include "system/kernel/shutdown.h"
#include "system/regmgr/regmgr.h"
#include "wake/device_discovery/credential.h"

namespace device_discovery {
namespace {

constexpr size_t kLongestHostName = 64;
constexpr size_t kLongestCredential = 64;

// Returns the answer to a search. It is empty while the console's hardware address or name is
// unknown.
std::string StatusText() {
  KroNetEtherAddr address;
  char name[kLongestHostName + 1];
  if (kroNetGetMacAddress(&address, 0) < 0 ||
      kroRegMgrGetStr(setting::kHostName, name, sizeof name) < 0) {
    return {};
  }
  std::string text;
  base::WriteAll(text, [&](base::ByteWriter& out) {
    out.Text("HTTP/1.1 620 Server Standby\nhost-id:");
    base::WriteHex(out, address.bytes, base::HexCase::kUpper);
    out.Text("\nhost-type:KX9\nhost-name:", base::FieldText({name, kLongestHostName}),
             "\nhost-request-port:997\ndevice-discovery-protocol-version:00020020\n");
  });
  return text;
}

// Returns the first `most` characters of a value, or an empty text if the request doesn't have it.
std::string_view Value(std::string_view request, std::string_view name, size_t most) {
  const size_t at = request.find(name);
  if (at == request.npos) return {};
  request.remove_prefix(at + name.size());
  return base::TakeUntil(&request, '\n').substr(0, most);
}

bool IsOn(setting::Id id) { return IntegerSetting(id).value_or(0) != 0; }

// Returns whether the sender is on a subnet that the console is attached to.
bool IsNear(KroNetInAddr sender) {
  KroNetIfRecord interfaces[KRO_NET_IF_COUNT];
  const int32_t count = kroNetGetIfList(KRO_NET_IF_ALL, interfaces, KRO_NET_IF_COUNT);
  return std::ranges::any_of(
      std::span(interfaces).first(std::max(count, 0)), [=](const KroNetIfRecord& interface) {
        return std::ranges::any_of(interface.addresses, [=](const KroNetIfaddr& own) {
          return own.netmask != 0 && ((own.address ^ sender) & own.netmask) == 0;
        });
      });
}

void Boot(int32_t cause, int32_t user) {
  kroKernelShutdownEx(KRO_KERNEL_SHUTDOWN_BOOT_MAIN, cause, sizeof user, &user);
}

}  // namespace

void Responder::Respond(std::string_view request, const KroNetSockaddrIn& sender) {
  const bool searches = request.find("SRCH * HTTP/1.1") != request.npos;
  const bool wakes = !searches && request.find("WAKEUP * HTTP/1.1") != request.npos;
  if ((!searches && !wakes) || !IsNear(sender.address)) return;
  if (searches) {
    AnswerSearch(sender);
  } else {
    Wake(request, sender.address);
  }
}

void Responder::Wake(std::string_view request, KroNetInAddr sender) {
  const std::string_view client = Value(request, "client-type:", 2);
  if (!IsOn(setting::kNetworkInStandby) || !IsOn(setting::kAccessPointInStandby)) return;
  if (client == "vr" && !IsOn(setting::kCompanionWakeup)) return;

  const bool viewer = client == "vr" || client == "dr";
  const int32_t cause = viewer ? KRO_KERNEL_WAKEUP_COMPANION_VIEWER : KRO_KERNEL_WAKEUP_COMPANION;
  const std::string_view kind = Value(request, "auth-type:", 1);
  const std::string_view credential = Value(request, "user-credential:", kLongestCredential);
  if (kind == "R") {
    if (const auto user = UserByNumber(credential)) Boot(cause, *user);
  } else if (kind == "C") {
    if (const auto user = UserByAccount(credential)) BootIfPaired(sender, cause, *user);
  }
}

void Responder::BootIfPaired(KroNetInAddr sender, int32_t cause, int32_t user) {
  const auto look = [=](int32_t flags) {
    KroNetArpInfo neighbour = {.address = sender, .hardwareAddress = {}};
    if (kroNetGetArpInfo(&neighbour, flags) < 0) return false;
    if (IsPaired(neighbour.hardwareAddress)) Boot(cause, user);
    return true;
  };
  // `look` sends a ping even if it doesn't wait for the answer. If the thread is busy with another
  // sender, the address of this one is therefore likely to be known when it sends its next request.
  if (look(KRO_NET_ARP_NO_WAIT) || asking_.exchange(true)) return;
  asker_.Join();
  const int32_t result = asker_.Start("KroDeviceDiscoveryAsk", [this, look] {
    look(0);
    asking_ = false;
  });
  if (result != 0) asking_ = false;
}

void Responder::AnswerSearch(const KroNetSockaddrIn& sender) {
  if (status_.empty()) status_ = StatusText();
  if (status_.empty()) return;
  const net::Socket socket(kroNetSocket("sendResponse", KRO_NET_AF_INET, platform::kDatagram, 0));
  if (!socket) return;
  kroNetSendto(socket.get(), status_.data(), static_cast<uint32_t>(status_.size()), 0, &sender,
               sizeof sender);
}

}  // namespace device_discovery
