/*
 * Writes the interface table and the sections below it into a Printout. libnet_show_ifconfig runs
 * four steps in order: interfaces, DNS servers, pools and statistics. The steps fetch their own
 * data, and a failed read doesn't stop the steps after it. The library lock is held throughout,
 * and some of the functions called here enter net::Locked again, so that has to work for a thread
 * that already holds the lock.
 */
#include <bit>
#include <cinttypes>
#include <utility>

#include "net/libnet/info/bandwidth.h"
#include "net/libnet/info/control.h"
#include "net/libnet/info/printout.h"
#include "net/libnet/resolver/dns_servers.h"

namespace net {
namespace {

void ShowHardware(const KroNetIfRecord& record, Printout& out) {
  constexpr const char* kTypes[] = {"Ethernet", "Wlan", "BT", "Phone"};
  // The type becomes an index into the names once kEthernet is subtracted, so kTypes must follow
  // the order of the platform's constants from kEthernet to kPhone. Other types get no line.
  if (record.type < platform::kEthernet || record.type > platform::kPhone) return;
  out.Indent().Add("Type:%s HWaddr:%s\n", kTypes[record.type - platform::kEthernet],
                   AddressText(std::bit_cast<KroNetEtherAddr>(record.hardware_address)).c_str());
}

void ShowAddress(const KroNetIfRecord& record, int number, Printout& out) {
  const KroNetIfaddr& entry = record.addresses[number];
  out.Indent();
  // Only further addresses are labelled: the line for number 1 of "eth0" begins with "[eth0:1]".
  if (number != 0) out.Add("[%s:%d] ", record.name, number);
  out.Add("inet:%s/%s", AddressText(entry.address).c_str(), AddressText(entry.netmask).c_str());
  if ((record.flags & platform::kPointToPointFlag) != 0) {
    out.Add("->%s(%s)", AddressText(entry.peer).c_str(), record.lower_name);
  }
  if ((record.flags & platform::kBroadcastFlag) != 0) {
    out.Add(" Bcast:%s", AddressText(entry.broadcast).c_str());
  }
  out.Add("\n");
}

void ShowFlags(const KroNetIfRecord& record, Printout& out) {
  constexpr uint32_t kMainFlag = 0x800000;
  constexpr std::pair<uint32_t, const char*> kFlags[] = {
      {platform::kUpFlag, "UP"},
      {platform::kRunningFlag, "RUNNING"},
      {platform::kBroadcastFlag, "BROADCAST"},
      {platform::kMulticastFlag, "MULTICAST"},
      {platform::kPointToPointFlag, "POINTOPOINT"},
      {kMainFlag, "MAIN"},
  };
  out.Indent();
  for (const auto& [flag, name] : kFlags) {
    if ((record.flags & flag) != 0) out.Add("%s ", name);
  }
  if (record.mtu > 0) out.Add("MTU:%d(max:%d) ", record.mtu, record.largest_mtu);
  out.Add("\n");
}

// Returns null for a mode that has no name.
const char* LinkName(uint32_t status) {
  constexpr uint32_t kPresent = 0x1;
  constexpr uint32_t kNoPartOfTheMode = 0x4;
  if ((status & kPresent) == 0) return "(no link)";
  // One bit is masked out before the comparison: 39 is 35 with 0x4 added, and also gives
  // "100BaseTX Full Duplex". An even value never gets here, because kPresent is the lowest bit.
  switch (status & ~kNoPartOfTheMode) {
    case 17:
      return "10BaseT Half Duplex";
    case 19:
      return "10BaseT Full Duplex";
    case 33:
      return "100BaseTX Half Duplex";
    case 35:
      return "100BaseTX Full Duplex";
    case 67:
      return "1000BaseT Full Duplex";
    default:
      return nullptr;
  }
}

void ShowLink(uint32_t status, Printout& out) {
  if (const char* const name = LinkName(status)) {
    out.Indent().Add("Link status: %s\n", name);
  } else {
    // A status of 65 has kPresent set but no name, and is printed as 00000041.
    out.Indent().Add("Link status: (valid link) %08x\n", status);
  }
}

void ShowTraffic(const char* direction, const platform::InterfaceCounters& counters,
                 std::pair<uint64_t, uint64_t> emulated, std::pair<int32_t, int32_t> rates,
                 Printout& out) {
  out.Indent().Add("%s packets:%" PRIu64 "(%" PRIu64 " bytes) errors:%" PRIu64 " dropped:%" PRIu64
                   " emu:%" PRIu64 ",%" PRIu64 "\n",
                   direction, counters.packets, counters.bytes, counters.errors, counters.dropped,
                   emulated.first, emulated.second);
  out.Indent().Add("   bcast:%" PRIu64 "(%" PRIu64 " bytes) mcast:%" PRIu64 "(%" PRIu64 " bytes)\n",
                   counters.broadcast_packets, counters.broadcast_bytes, counters.multicast_packets,
                   counters.multicast_bytes);
  out.Indent().Add("   %dbps/%dbps\n", rates.first, rates.second);
}

void show_ifconfig(Pool& scratch, Printout& out) {
  int32_t count = kroNetGetIfList(KRO_NET_IF_ALL, nullptr, 0);
  if (count >= 0) {
    const auto records = MakeArrayInPool<KroNetIfRecord>(scratch, count);
    if (!records) return out.Add("No memory.\n");
    // This call can return fewer records than the first one counted, or a failure. A negative
    // `count` skips the loop and reaches the message below.
    count = kroNetGetIfList(KRO_NET_IF_ALL, records.get(), count);
    for (int32_t i = 0; i < count; ++i) show_interface(records[i], out);
  }
  if (count < 0) out.Add("No interfaces found (%x).\n", count);
}

void show_nameserver(Printout& out) {
  KroNetDnsInfo dns = {};
  if (kroNetGetDnsInfo(&dns, 0) < 0) return out.Add("No dns addresses found.\n");
  out.Add("dns addresses\n");
  out.Indent().Add("%s, %s\n", AddressText(dns.servers[0]).c_str(),
                   AddressText(dns.servers[1]).c_str());
}

void ShowPools(Printout& out) REQUIRES(library_lock) {
  out.Add("pool\n");
  // Goes through every possible id, so that the unused ones are listed too.
  for (int32_t id = kFirstPoolId; id < kFirstPoolId + kMostPools; ++id) {
    if (Pool* const pool = libnet_pool_get(id)) {
      const Pool::Usage usage = pool->usage();
      out.Indent().Add("[%d] free_size=%7d/free_min=%7d %s\n", id, usage.free_bytes,
                       usage.least_free_bytes, pool->name());
    } else {
      out.Indent().Add("[%d] not in use\n", id);
    }
  }
}

void show_statistics(Printout& out) {
  KroNetStatisticsInfo memory;
  if (kroNetGetStatisticsInfo(&memory, 0) < 0) return out.Add("No statistics found.\n");
  out.Add("statistics\n");
  out.Indent().Add("kernel: free_size=%8d/free_min=%8d\n", memory.kernelFreeSize,
                   memory.kernelFreeMin);
  out.Indent().Add("libnet: free_size=%8d/free_min=%8d\n", memory.libnetFreeSize,
                   memory.libnetFreeMin);
  out.Add("others\n");
  for (const int32_t interface : {KRO_NET_IF_ETH0, KRO_NET_IF_WLAN0}) {
    KroNetBandwidthParam bandwidth = {};
    // The result isn't needed: if the interface isn't there, the record keeps its zeros and the
    // line shows tx=0, rx=0.
    kroNetBandwidthControlGetIfParam(interface, &bandwidth, 0);
    out.Indent().Add("%5s:tx=%d, rx=%d\n", kroNetGetIfName(interface), bandwidth.send,
                     bandwidth.receive);
  }
}

}  // namespace

void show_interface(const KroNetIfRecord& record, Printout& out) {
  out.Add("%s (index=%d)\n", record.name, record.index);
  ShowHardware(record, out);
  ShowAddress(record, 0, out);
  // An address of 0 marks the second place as empty. The first address is printed even if it is 0.
  if (record.addresses[1].address != 0) ShowAddress(record, 1, out);
  ShowFlags(record, out);
  if (record.type == platform::kEthernet) ShowLink(record.link_status, out);
  // Loopback and point-to-point interfaces end here, without the lines for traffic and time.
  if ((record.flags & (platform::kLoopbackFlag | platform::kPointToPointFlag)) != 0) return;

  // The pairs are in the order of the printed line: emulated counter 1 comes before 0, but rate 0
  // comes before 1.
  ShowTraffic("RX", record.received, {record.emulated_received1, record.emulated_received0},
              {record.receive_rate0, record.receive_rate1}, out);
  ShowTraffic("TX", record.sent, {record.emulated_sent1, record.emulated_sent0},
              {record.send_rate0, record.send_rate1}, out);
  const int32_t seconds = record.up_seconds;
  // 3725 seconds become 1:02:05. The hours aren't limited to a day: 90000 seconds become 25:00:00.
  out.Indent().Add("time: %d:%02d:%02d\n", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

// Returns 0 even if a read failed; the caller can learn of that only from the text.
int32_t libnet_show_ifconfig(Pool& scratch, Printout& out) {
  show_ifconfig(scratch, out);
  show_nameserver(out);
  ShowPools(out);
  show_statistics(out);
  return 0;
}

}  // namespace net
