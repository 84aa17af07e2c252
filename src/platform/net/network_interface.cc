#include "platform/net/network_interface.h"

#include <arpa/inet.h>
#include <net/if.h>
#include <net/if_arp.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <map>
#include <string_view>
#include <utility>
#include <vector>

#include "base/mutex.h"
#include "base/no_destructor.h"
#include "base/text.h"
#include "platform/net/interface_address_list.h"
#include "platform/net/interface_monitor.h"
#include "platform/net/netlink.h"
#include "platform/net/own_network.h"

namespace platform {
namespace {

constexpr std::string_view kLoopback = "lo0";
constexpr std::string_view kHostLoopback = "lo";

InterfaceType TypeOf(std::string_view name) {
  if (name.starts_with("wlan")) return kWifi;
  if (name.starts_with("bt")) return kBluetooth;
  if (name.starts_with("phone")) return kPhone;
  return name == kLoopback || name.starts_with("ppp") ? kOtherType : kEthernet;
}

uint32_t FlagsOf(uint32_t host_flags) {
  // IFF_RUNNING lags behind the link, IFF_LOWER_UP doesn't.
  constexpr std::pair<uint32_t, uint32_t> kFlags[] = {
      {IFF_UP, kUpFlag},
      {IFF_BROADCAST, kBroadcastFlag},
      {IFF_LOOPBACK, kLoopbackFlag},
      {IFF_POINTOPOINT, kPointToPointFlag},
      {1 << 16 /* IFF_LOWER_UP */, kRunningFlag},
      {IFF_MULTICAST, kMulticastFlag},
  };
  uint32_t flags = 0;
  for (const auto& [host_flag, flag] : kFlags) {
    if ((host_flags & host_flag) != 0) flags |= flag;
  }
  return flags;
}

// Returns for how long the interface has been up, as far as this process knows: Linux doesn't
// report it.
int32_t UpSeconds(int32_t index, bool up) {
  using Clock = std::chrono::steady_clock;
  static base::Mutex lock;
  static base::NoDestructor<std::map<int32_t, Clock::time_point>> up_since;
  base::Lock hold(lock);
  if (!up) {
    up_since->erase(index);
    return 0;
  }
  const auto since = up_since->try_emplace(index, Clock::now()).first->second;
  return static_cast<int32_t>(
      std::chrono::floor<std::chrono::seconds>(Clock::now() - since).count());
}

void FillCounters(const rtnl_link_stats64& host, InterfaceRecord* record) {
  record->sent.bytes = host.tx_bytes;
  record->sent.packets = host.tx_packets;
  record->sent.dropped = host.tx_dropped;
  record->sent.errors = host.tx_errors;
  record->received.bytes = host.rx_bytes;
  record->received.packets = host.rx_packets;
  record->received.multicast_packets = host.multicast;
  record->received.dropped = host.rx_dropped;
  record->received.errors = host.rx_errors;
}

InterfaceRecord RecordOf(const nlmsghdr& message) {
  const auto& header = NetlinkHeader<ifinfomsg>(message);
  const auto attribute = [&message](uint16_t type, size_t size) {
    return FindAttribute(message, sizeof header, type, size);
  };
  const auto number = NumberAttribute<ifinfomsg>;

  InterfaceRecord record = {};
  std::string_view name = static_cast<const char*>(attribute(IFLA_IFNAME, 1));
  if (name == kHostLoopback) name = kLoopback;
  base::CopyTerminated(record.name, name);
  record.index = header.ifi_index;
  record.flags = FlagsOf(header.ifi_flags);
  record.type = TypeOf(name);
  if (const void* address = attribute(IFLA_ADDRESS, sizeof record.hardware_address)) {
    memcpy(record.hardware_address, address, sizeof record.hardware_address);
  }
  record.mtu = static_cast<int32_t>(number(message, IFLA_MTU));
  record.largest_mtu = static_cast<int32_t>(number(message, IFLA_MAX_MTU));
  rtnl_link_stats64 counters = {};
  if (const void* found = attribute(IFLA_STATS64, sizeof counters)) {
    memcpy(&counters, found, sizeof counters);
  }
  FillCounters(counters, &record);
  constexpr uint32_t kGigabit = 67;
  if (record.type == kEthernet && HasLink(record)) record.link_status = kGigabit;
  record.up_seconds = UpSeconds(record.index, (record.flags & kUpFlag) != 0);
  return record;
}

// Returns whether the coprocessor would have this interface. Some kernels put tunnel devices into
// every network, which are left out.
bool IsInterface(const nlmsghdr& message) {
  const auto type = NetlinkHeader<ifinfomsg>(message).ifi_type;
  return type == ARPHRD_ETHER || type == ARPHRD_LOOPBACK || type == ARPHRD_PPP;
}

ifinfomsg LinkHeader(int32_t index) {
  ifinfomsg header = {};
  header.ifi_index = index;
  return header;
}

NetlinkRequest AddressRequest(uint16_t type, int32_t index, const InterfaceAddress& address) {
  ifaddrmsg header = {};
  header.ifa_family = AF_INET;
  header.ifa_index = static_cast<uint32_t>(index);
  header.ifa_prefixlen = PrefixLength(address.netmask);
  NetlinkRequest request(type, header);
  request.Put(IFA_LOCAL, address.address);
  request.Put(IFA_ADDRESS, address.peer != 0 ? address.peer : address.address);
  return request;
}

}  // namespace

int32_t ListInterfaces(std::span<InterfaceRecord> records) {
  std::vector<InterfaceRecord> all;
  int32_t result = NetlinkRequest(RTM_GETLINK, ifinfomsg{})
                       .Dump([&] { all.clear(); },
                             [&](const nlmsghdr& message) {
                               if (IsInterface(message)) all.push_back(RecordOf(message));
                             });
  if (result != 0) return result;
  if (records.empty()) return static_cast<int32_t>(all.size());

  std::vector<ListedAddress> addresses;
  result = ListAddresses(&addresses);
  if (result != 0) return result;
  for (InterfaceRecord& record : all) {
    size_t count = 0;
    for (const ListedAddress& listed : addresses) {
      if (listed.interface_index != record.index) continue;
      if (count < std::size(record.addresses)) record.addresses[count++] = listed.address;
    }
  }
  const size_t count = std::min(all.size(), records.size());
  std::copy_n(all.begin(), count, records.begin());
  return static_cast<int32_t>(count);
}

int32_t GetInterface(const char* name, InterfaceRecord* record) {
  std::array<InterfaceRecord, 32> records;
  const int32_t count = ListInterfaces(records);
  for (int32_t i = 0; i < count; ++i) {
    if (std::string_view(name) != records[i].name) continue;
    *record = records[i];
    return 0;
  }
  return count < 0 ? count : -kNotConfigured;
}

int32_t GetInterfaceIndex(const char* name) {
  const unsigned index = if_nametoindex(name == kLoopback ? kHostLoopback.data() : name);
  if (index != 0) return static_cast<int32_t>(index);
  return errno == ENODEV ? -kNotConfigured : -kNoBuffers;
}

std::string GetInterfaceName(int32_t index) {
  char name[IF_NAMESIZE];
  if (if_indextoname(static_cast<unsigned>(index), name) == nullptr) return {};
  return std::string(name == kHostLoopback ? kLoopback : name);
}

int32_t SetInterfaceUp(const char* name, bool up) {
  const int32_t index = GetInterfaceIndex(name);
  if (index < 0) return index;
  ifinfomsg header = LinkHeader(index);
  header.ifi_flags = up ? IFF_UP : 0;
  header.ifi_change = IFF_UP;
  const int32_t result = NetlinkRequest(RTM_NEWLINK, header).Change();
  if (result == 0) InterfaceMonitor::Get().OnSwitched(index, up);
  return result;
}

int32_t SetInterfaceMtu(const char* name, int32_t mtu) {
  const int32_t index = GetInterfaceIndex(name);
  if (index < 0) return index;
  NetlinkRequest request(RTM_NEWLINK, LinkHeader(index));
  request.Put(IFLA_MTU, static_cast<uint32_t>(mtu));
  return request.Change();
}

uint32_t NetmaskOfClass(uint32_t address) {
  const uint32_t first_bits = ntohl(address) >> 30;
  return NetmaskOf(first_bits == 3 ? 24 : first_bits == 2 ? 16 : 8);
}

int32_t AddInterfaceAddress(const char* name, const InterfaceAddress& address) {
  const int32_t index = GetInterfaceIndex(name);
  if (index < 0) return index;
  if (address.address == 0) return OwnsNetwork() ? 0 : -kNotPermitted;
  InterfaceAddress complete = address;
  if (complete.netmask == 0) complete.netmask = NetmaskOfClass(address.address);
  NetlinkRequest request = AddressRequest(RTM_NEWADDR, index, complete);
  if (address.broadcast != 0) request.Put(IFA_BROADCAST, address.broadcast);
  return request.Change(NLM_F_CREATE | NLM_F_EXCL);
}

int32_t DeleteInterfaceAddress(const char* name) {
  const int32_t index = GetInterfaceIndex(name);
  if (index < 0) return index;
  std::vector<ListedAddress> addresses;
  const int32_t result = ListAddresses(&addresses);
  if (result != 0) return result;
  // Only the last address can be deleted alone: together with an earlier one, Linux also deletes
  // the others of its subnet.
  std::erase_if(addresses, [=](const ListedAddress& a) { return a.interface_index != index; });
  if (addresses.empty()) return OwnsNetwork() ? -kAddressNotAvailable : -kNotPermitted;
  return AddressRequest(RTM_DELADDR, index, addresses.back().address).Change();
}

}  // namespace platform
