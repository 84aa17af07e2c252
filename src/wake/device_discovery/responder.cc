#include "wake/device_discovery/responder.h"

#include <optional>

#include "base/byte_writer.h"
#include "base/hex.h"
#include "base/text.h"
#include "net/libnet/info/interfaces.h"
#include "net/libnet/socket.h"
#include "system/kernel/shutdown.h"
#include "system/regmgr/regmgr.h"
#include "wake/device_discovery/credential.h"

namespace device_discovery {
namespace {

constexpr size_t kLongestHostName = 64;
constexpr size_t kLongestCredential = 64;

// Empty while the hardware address or the name is unknown.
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

// Its first `most` characters; empty if the request has none.
std::string_view Value(std::string_view request, std::string_view name, size_t most) {
  const size_t at = request.find(name);
  if (at == request.npos) return {};
  request.remove_prefix(at + name.size());
  return base::TakeUntil(&request, '\n').substr(0, most);
}

bool IsOn(setting::Id id) {
  int32_t value;
  return kroRegMgrGetInt(id, &value) >= 0 && value != 0;
}

void Wake(std::string_view request, KroNetInAddr sender) {
  const std::string_view client = Value(request, "client-type:", 2);
  if (!IsOn(setting::kNetworkInStandby) || !IsOn(setting::kAccessPointInStandby)) return;
  if (client == "vr" && !IsOn(setting::kCompanionWakeup)) return;

  const std::string_view kind = Value(request, "auth-type:", 1);
  const std::string_view credential = Value(request, "user-credential:", kLongestCredential);
  std::optional<int32_t> user;
  if (kind == "R") user = UserByNumber(credential);
  if (kind == "C") user = UserByAccount(credential, sender);
  if (!user) return;

  const bool viewer = client == "vr" || client == "dr";
  kroKernelShutdownEx(KRO_KERNEL_SHUTDOWN_BOOT_MAIN,
                      viewer ? KRO_KERNEL_WAKEUP_COMPANION_VIEWER : KRO_KERNEL_WAKEUP_COMPANION,
                      sizeof *user, &*user);
}

}  // namespace

void Responder::Respond(std::string_view request, const KroNetSockaddrIn& sender) {
  if (request.find("SRCH * HTTP/1.1") != request.npos) {
    AnswerSearch(sender);
  } else if (request.find("WAKEUP * HTTP/1.1") != request.npos) {
    Wake(request, sender.address);
  }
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
