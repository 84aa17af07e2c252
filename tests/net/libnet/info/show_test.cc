/*
 * Compares the text that the kroNetShow functions print with the state of the lab's network. Some
 * tests set up real interfaces, routes, sockets or policies and capture the output of a whole
 * printer. Others fill in a record by hand and let show_interface or show_socket write it into a
 * Printout, which reaches cases the lab can't easily produce. The last test runs the variants that
 * take their memory from a given pool.
 */
#include "net/libnet/info/show.h"

#include <unistd.h>

#include <functional>
#include <string>

#include "net/config/interface_config.h"
#include "net/config/route_config.h"
#include "net/libnet/epoll.h"
#include "net/libnet/info/bandwidth.h"
#include "net/libnet/info/own_network_fixture.h"
#include "net/libnet/info/printout.h"
#include "net/libnet/resolver/dns_servers.h"
#include "support/output.h"

namespace {

using net::Ipv4;
using testing::ContainsRegex;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

using Show = OwnNetworkTest;

// Returns what the printer writes and checks its result on the way. The result has to leave the
// lambda through a variable, because CapturedOutput returns the text.
std::string Output(const std::function<int32_t()>& printer, uint32_t expected_result = 0) {
  uint32_t result = 0;
  const std::string output = CapturedOutput([&] { result = Code(printer()); });
  EXPECT_EQ(result, expected_result);
  return output;
}

// Formats a single record without any output, so the record needn't describe anything that exists.
template <typename Record>
std::string TextOf(void (*show)(const Record&, net::Printout&), const Record& record) {
  net::Printout out;
  show(record, out);
  return out.text();
}

TEST_F(Show, Routes) {
  EXPECT_EQ(Output(kroNetShowRoute), "No routing table\n");

  ASSERT_EQ(___kro_net_ctl_up(KRO_NET_IF_ETH0, kConsole, kNetmask, kRouter), 0);
  // Leads to the line for 224/4 in the table.
  ASSERT_EQ(kroNetConfigAddMRoute(&kConsole), 0);
  lab::Run(
      "for to in 10.0.0.1 10.1.0.0/16 10.2.128.0/17 10.3.0.128/25; do "
      "ip route add $to via 10.7.0.2; done; "
      "ip neighbour add 10.7.0.9 lladdr 02:00:00:00:0a:09 dev eth0");
  // The kernel chooses the index, so the column is put together here and filled up to its width of
  // 20.
  std::string link = "link#" + std::to_string(kroNetGetNameToIndex(KRO_NET_IF_ETH0));
  link.resize(20, ' ');
  EXPECT_EQ(Output(kroNetShowRoute),
            "Destination         Gateway             Flags   I/F\n"
            "default             10.7.0.1            UGS     eth0\n"
            "10.0.0.1/32         10.7.0.2            UGHS    eth0\n"
            "10.1/16             10.7.0.2            UGS     eth0\n"
            "10.2.128/17         10.7.0.2            UGS     eth0\n"
            "10.3.0.128/25       10.7.0.2            UGS     eth0\n"
            "10.7.0/24           " +
                link +
                "U       eth0\n"
                "224/4               " +
                link +
                "US      eth0\n"
                "10.7.0.9/32         02:00:00:00:0a:09   UHLS    eth0\n");
}

TEST_F(Show, InterfacesServersAndMemory) {
  ConnectEth0();
  // The plus sign makes ip work out the broadcast address, 169.254.255.255. The first address was
  // added without one, which is shown as 0.0.0.0.
  lab::Run("ip address add 169.254.1.3/16 broadcast + dev eth0");
  // There is only one server. The second place is printed all the same, as 0.0.0.0.
  const KroNetDnsInfo dns = {{kRouter, 0}};
  ASSERT_EQ(kroNetSetDnsInfoToKernel(&dns, 0), 0);
  const KroNetBandwidthParam bandwidth = {100, 200, {}};
  ASSERT_EQ(kroNetBandwidthControlSetIfParam(KRO_NET_IF_ETH0, &bandwidth, 0), 0);
  // The first pool gets the number 3000, so its line can be foretold below.
  ASSERT_EQ(kroNetPoolCreate("mine", 7000, 0), 3000);

  const std::string output = Output(kroNetShowIfconfig);
  EXPECT_THAT(output, StartsWith("lo0 (index=1)\n"
                                 "   inet:127.0.0.1/255.0.0.0\n"
                                 "   UP RUNNING MTU:65536(max:0) \n"
                                 "eth0 (index="));
  // The second address of the interface gets a line of its own, numbered from 1.
  EXPECT_THAT(output, HasSubstr("   Type:Ethernet HWaddr:02:00:00:00:00:01\n"
                                "   inet:10.7.0.50/255.255.255.0 Bcast:0.0.0.0\n"
                                "   [eth0:1] inet:169.254.1.3/255.255.0.0 Bcast:169.254.255.255\n"
                                "   UP RUNNING BROADCAST MULTICAST MTU:1500(max:65535) \n"
                                "   Link status: 1000BaseT Full Duplex\n"));
  EXPECT_THAT(output, HasSubstr("dns addresses\n"
                                "   10.7.0.1, 0.0.0.0\n"
                                "pool\n"));
  // The exact figures depend on what the pool needs for itself. Less than 7000 bytes are free, but
  // the number still has four digits.
  EXPECT_THAT(output, ContainsRegex("   .3000. free_size=   [0-9]{4}/free_min=   [0-9]{4} mine\n"
                                    "   .3001. not in use\n"));
  // Unused places are listed too, up to 3031.
  EXPECT_THAT(output, ContainsRegex("3031. not in use\nstatistics\n"
                                    "   kernel: free_size= *[0-9]+/free_min= *[0-9]+\n"
                                    "   libnet: free_size=   [0-9]{5}/free_min=   [0-9]{5}\n"));
  // An interface whose bandwidth was never set is listed with zeros.
  EXPECT_THAT(output, EndsWith("others\n    eth0:tx=100, rx=200\n   wlan0:tx=0, rx=0\n"));
}

TEST_F(Show, EveryFigureOfAnInterfaceHasItsPlace) {
  KroNetIfRecord record = {};
  strcpy(record.name, "eth1");
  record.type = platform::kEthernet;
  // All figures are different, so that two of them in the wrong places would show. Packets are
  // printed before bytes, and dropped ones after errors, which is not the order of the record.
  record.sent = {1, 2, 3, 4, 5, 6, 7, 8};
  record.received = {11, 12, 13, 14, 15, 16, 17, 18};
  // Of each pair of emulated figures the second is printed first: 272 before 232. The rates
  // further down keep their order.
  record.emulated_sent0 = 232;
  record.emulated_sent1 = 272;
  record.emulated_received0 = 296;
  record.emulated_received1 = 336;
  record.send_rate0 = 364;
  record.receive_rate0 = 368;
  record.send_rate1 = 372;
  record.receive_rate1 = 376;
  // These are 25 hours, which make 90000 seconds, and 2 minutes and 5 seconds. Hours don't turn
  // into days.
  record.up_seconds = 90125;
  EXPECT_THAT(TextOf(net::show_interface, record),
              EndsWith("   Link status: (no link)\n"
                       "   RX packets:12(11 bytes) errors:18 dropped:17 emu:336,296\n"
                       "      bcast:14(13 bytes) mcast:16(15 bytes)\n"
                       "      368bps/376bps\n"
                       "   TX packets:2(1 bytes) errors:8 dropped:7 emu:272,232\n"
                       "      bcast:4(3 bytes) mcast:6(5 bytes)\n"
                       "      364bps/372bps\n"
                       "   time: 25:02:05\n"));
  // The 4 is a separate bit on top of 35, and the text names both the medium and the duplex mode.
  record.link_status = 35 | 4;
  EXPECT_THAT(TextOf(net::show_interface, record), HasSubstr(": 100BaseTX Full Duplex\n"));
  // A link that is up but of a kind without a name is shown as its number.
  record.link_status = 0x85;
  EXPECT_THAT(TextOf(net::show_interface, record), HasSubstr(": (valid link) 00000085\n"));

  // With a lower interface, its name follows the address in parentheses.
  strcpy(record.lower_name, "eth0");
  record.type = platform::kOtherType;
  // On a point-to-point interface the second address is the other end, printed after an arrow
  // instead of as a broadcast address.
  record.flags = platform::kPointToPointFlag;
  record.addresses[0] = {kConsole, kRouter, 0, kNetmask};
  // This type of interface has no lines for the hardware, the link or the traffic, although the
  // counters in the record are still set.
  EXPECT_EQ(TextOf(net::show_interface, record),
            "eth1 (index=0)\n   inet:10.7.0.50/255.255.255.0->10.7.0.1(eth0)\n   POINTOPOINT \n");
}

TEST_F(Show, Sockets) {
  // Without sockets there is a message and not an empty table.
  EXPECT_EQ(Output(kroNetShowNetstat), "No socket info\n");

  const net::Socket server(kroNetSocket("server", KRO_NET_AF_INET, platform::kStream, 0));
  // The port is stored in network byte order and must be turned back to be printed as 8080.
  const KroNetSockaddr address = {.port = kroNetHtons(8080), .address = Ipv4(127, 0, 0, 1)};
  ASSERT_EQ(kroNetBind(server.get(), &address, sizeof address), 0);
  ASSERT_EQ(kroNetListen(server.get(), 1), 0);
  // Sets the last mark of the line, after the hyphen, which stands for NB in the heading. The
  // epoll set below doesn't have it.
  net::SetOption(server.get(), platform::kSocketLevel, platform::kNonBlockingMode, 1);
  const net::Socket set(kroNetEpollCreate("set", 0));

  const std::string output = Output(kroNetShowNetstat);
  EXPECT_THAT(output, StartsWith("--- ID, type, [self/R/S/RE/SE//NB], ... ---\nID:"));
  EXPECT_THAT(output, HasSubstr(std::to_string(server.get()) +
                                " (  tcp,N/A, 0) *....-* LISTEN server\n  R-Q: 0     /"));
  EXPECT_THAT(output, HasSubstr("  Local 127.0.0.1:8080              Remote *:*   "));
  // An epoll set has no addresses and no queues, so its single line ends the output.
  EXPECT_THAT(output, EndsWith(" (epoll)        *....-. UNKNOWN set\n"));
}

TEST_F(Show, WhatIsToldOfASocketDependsOnItsKind) {
  KroNetSockInfo socket = {};
  strcpy(socket.name, "peer");
  socket.id = 7;
  socket.policy = 3;
  socket.priority = 16;
  // The two bits put stars under R and SE, the second and the fifth place of the heading.
  socket.marks = 0x1 | 0x8;
  // There is no name for this state, so it appears in hexadecimal, as 0xd.
  socket.tcp_state = 13;
  socket.receive_queue = 1;
  socket.receive_buffer = 2;
  socket.send_queue = 3;
  socket.send_buffer = 4;
  socket.remote_address = kRouter;
  socket.remote_port = kroNetHtons(3658);
  socket.remote_virtual_port = kroNetHtons(30);
  // Each entry holds a rate for sending and one for receiving. The third entry is printed with the
  // unit vbps.
  socket.rates[0] = {1, 4};
  socket.rates[1] = {2, 5};
  socket.rates[2] = {3, 6};
  // Changes only the kind and keeps all other fields, so the differences in the text come from the
  // kind alone.
  const auto text = [&socket](uint8_t kind) {
    socket.kind = kind;
    return TextOf(net::show_socket, socket);
  };
  const std::string rates = "  TX:1bps/2bps, 3vbps  RX:4bps/5bps, 6vbps\n";
  // A port or address of 0 is printed as a star. The virtual port follows after a v, also when it
  // is 0.
  EXPECT_EQ(text(6),
            "ID:   7 (udp2p,  3,16) .*..*-. 0xd peer\n"
            "  R-Q: 1     /2       S-Q: 3     /4     \n"
            "  Local *:*:v*                      Remote 10.7.0.1:3658:v30          \n" +
                rates);
  // Without addresses and queues, the rates are still shown.
  EXPECT_EQ(text(9), "ID:   7 (  eth,  3,16) .*..*-. 0xd peer\n" + rates);
  // This kind has only the first line, and even the rates in the record are left out.
  EXPECT_EQ(text(7), "ID:   7 (  arp,  3,16) .*..*-. 0xd peer\n");
  // A kind without a name is shown as its number and is otherwise described in full.
  EXPECT_THAT(text(12), StartsWith("ID:   7 (0x0c, 3,16).*..*-. 0xd peer\n  R-Q"));
}

TEST_F(Show, Policies) {
  // Every value for sending is different, so each can be found in the text. The order isn't quite
  // the same: of the two bounds for bps and for the percentages the record has the upper one
  // first, 10 before 9, but of those for the size the lower one.
  KroNetBandwidthPolicy policy = {.optionNumber = 5,
                                  .flags = 0x101,
                                  .number = 15,
                                  .state = 1,
                                  .send = {1, {2, 3}, 4, 5, 6, 7, 8, 10, 9, 12, 11, 13, 14, {}},
                                  .receive = {},
                                  .process = static_cast<uint32_t>(getpid()),
                                  .reserved = {}};
  ASSERT_EQ(kroNetBandwidthControlSetPolicy(&policy, 0), 0);
  // Eight hexadecimal digits and the end of the string.
  char process[9];
  snprintf(process, sizeof process, "%08x", policy.process);

  const std::string output = Output(kroNetShowPolicy);
  // Policies are grouped by process, and the numbers that the process hasn't set are listed as
  // well.
  EXPECT_THAT(output,
              StartsWith("---\n[process=" + std::string(process) + "]\npolicy: 0 (unset)\n"));
  // An upper bound of 0 is left out, so the empty half for receiving ends in a bare hyphen.
  EXPECT_THAT(output, EndsWith("policy:14 (unset)\n"
                               "policy:15 option_number:5\n"
                               "    flags:00000101 SHARE \n"
                               "    send drop:1%(2ms, 3ms) delay:4+-5ms order:6%(7ms) dup:8%\n"
                               "         bps:9-10 (11%-12%) size:13-14 \n"
                               "    recv drop:0%(0ms, 0ms) delay:0+-0ms order:0%(0ms) dup:0%\n"
                               "         bps:0- (0%-) size:0- \n"
                               "---\n"
                               "policy:16 (unset)\npolicy:17 (unset)\n"
                               "policy:18 (unset)\npolicy:19 (unset)\n"));
}

TEST_F(Show, PrintersUseThePoolThatTheyAreGiven) {
  ConnectEth0();
  // With no socket at all, the printer would write its message for that case instead of the
  // heading.
  const net::Socket socket(kroNetSocket("", KRO_NET_AF_INET, platform::kDatagram, 0));
  const int32_t roomy = kroNetPoolCreate("roomy", 4096, 0);
  const int32_t full = kroNetPoolCreate("full", 4096, 0);
  {
    // The pool is looked up and used directly, under the library's lock. The lock is released with
    // the block, before the printers run.
    base::Lock hold(net::library_lock);
    net::Pool& pool = *net::libnet_pool_get(full);
    // Leaves 32 bytes, too few for any of the four printers.
    ASSERT_NE(pool.Allocate(pool.usage().free_bytes - 32), nullptr);
  }
  const struct {
    int32_t (*printer)(int32_t);
    const char* beginning;
    // What the printer writes when it is given the full pool. The interface printer goes on with
    // its next section after the complaint.
    const char* complaint;
    // Only the socket printer reports the lack of memory in its result. The others return 0 in
    // spite of it.
    uint32_t result;
  } kCases[] = {
      {kroNetShowIfconfigWithMemory, "lo0", "No memory.\ndns addresses\n", 0},
      {kroNetShowRouteWithMemory, "Destination", "No routing table memory\n", 0},
      {kroNetShowNetstatWithMemory, "--- ID", "No libnet memory\n", 0x804101c9},
      {kroNetShowPolicyWithMemory, "---\n", "No memory\n", 0},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.beginning);
    EXPECT_THAT(Output(std::bind(c.printer, roomy)), StartsWith(c.beginning));
    EXPECT_THAT(Output(std::bind(c.printer, full), c.result), StartsWith(c.complaint));
    // A pool number that is invalid or not in use is refused before anything is printed.
    EXPECT_EQ(Output(std::bind(c.printer, 0), 0x80410116), "");
    EXPECT_EQ(Output(std::bind(c.printer, 3005), 0x80410109), "");
  }
  EXPECT_EQ(kroNetPoolDestroy(roomy), 0);
}

}  // namespace
