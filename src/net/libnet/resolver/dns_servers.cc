#include "net/libnet/resolver/dns_servers.h"

#include <optional>
#include <string>
#include <string_view>

#include "base/text.h"
#include "net/libnet/guard.h"
#include "net/libnet/info/control.h"
#include "net/libnet/resolver/dns_cache.h"
#include "platform/file.h"
#include "system/kernel/file.h"

namespace net {
namespace {

// The record of the system's servers, as platform::kGetDnsServers describes it.
struct DnsRecord {
  KroNetDnsInfo info;
  uint32_t flags = 0;
  uint8_t reserved[28] = {};
};
constexpr uint32_t kServersChanged = 0x1;

std::optional<KroNetDnsInfo> override_servers GUARDED_BY(library_lock);

int32_t SetSystemServers(const KroNetDnsInfo& info) {
  DnsRecord record = {info};
  return libnet_syscall_control(-1, platform::kSetDnsServers, &record);
}

// Returns the text of a file, or nothing if it can't be read.
std::string FileText(const char* path) {
  std::string text;
  const int32_t file = kroKernelOpen(path, platform::kReadOnlyFile, 0);
  if (file < 0) return text;
  char block[512];
  for (int64_t size; (size = kroKernelRead(file, block, sizeof block)) > 0;) {
    text.append(block, static_cast<size_t>(size));
  }
  kroKernelClose(file);
  return text;
}

// Returns the value of a line "nameserver VALUE", or nothing for any other line.
std::string_view NameServerIn(std::string_view line) {
  constexpr std::string_view kKeyword = "nameserver";
  constexpr size_t kLongestLine = 63;
  line = line.substr(0, kLongestLine);
  if (!line.starts_with(kKeyword)) return {};
  const size_t start = line.find_first_not_of(" \t", kKeyword.size());
  if (start == kKeyword.size() || start == line.npos) return {};
  line.remove_prefix(start);
  return line.substr(0, line.find_first_of(";# \t"));
}

}  // namespace

void ___kro_net_ctl_set_dns() {
  const std::string text = FileText("/etc/resolv.conf");
  for (std::string_view rest = text; !rest.empty();) {
    const std::string value(NameServerIn(base::TakeUntil(&rest, '\n')));
    if (value.empty()) continue;
    // Only the first one is used. If it isn't an IPv4 address, there is no server.
    KroNetDnsInfo info = {};
    kroNetInetPton(KRO_NET_AF_INET, value.c_str(), &info.servers[0]);
    SetSystemServers(info);
    return;
  }
}

}  // namespace net

using net::library_lock;

int32_t kroNetGetDnsInfo(KroNetDnsInfo* info, int32_t flags) {
  return net::Locked([&]() REQUIRES(library_lock) {
    if (info == nullptr || flags != 0) return net::kInvalid;
    net::DnsRecord record = {};
    const int32_t result = net::libnet_syscall_control(-1, platform::kGetDnsServers, &record);
    if (result < 0) return result;
    if ((record.flags & net::kServersChanged) != 0) net::dns::SharedCache().Clear();
    *info = net::override_servers.value_or(record.info);
    return info->servers[0] == 0 ? 0 : info->servers[1] == 0 ? 1 : 2;
  });
}

int32_t kroNetSetDnsInfo(const KroNetDnsInfo* info, int32_t flags) {
  return net::Locked([&]() REQUIRES(library_lock) {
    if (flags != 0 || (info != nullptr && info->servers[0] == 0)) return net::kInvalid;
    net::override_servers = info == nullptr ? std::nullopt : std::optional(*info);
    return 0;
  });
}

int32_t kroNetSetDnsInfoToKernel(const KroNetDnsInfo* info, int32_t flags) {
  return net::Locked(
      [&] { return info == nullptr || flags != 0 ? net::kInvalid : net::SetSystemServers(*info); });
}

int32_t kroNetClearDnsCache(const void* reserved) {
  return net::Locked([&]() REQUIRES(library_lock) {
    if (reserved != nullptr) return net::kInvalid;
    net::dns::SharedCache().Clear();
    return 0;
  });
}
