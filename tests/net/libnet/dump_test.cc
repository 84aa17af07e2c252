/*
 * Records real pings in a dump, reads it back piece by piece and lets tcpdump judge the collected
 * bytes. The order matters: the file header comes out of the first successful read, the packets
 * follow, and an aborted dump can still be destroyed but no longer read.
 */
#include "net/libnet/dump.h"

#include <fstream>
#include <string>

#include "lab/network_lab.h"
#include "net/libnet/started.h"

namespace {

using Dump = StartedTest;

TEST_F(Dump, IsAFileThatTcpdumpReads) {
  lab::Run("ip link set eth0 up && ip address add 10.7.0.2/24 dev eth0");
  lab::AwaitLink("srv0");
  const int32_t dump = kroNetDumpCreate("dump", 65536, 0);
  ASSERT_GE(dump, 0);
  lab::Run("ping -c 3 -i 0.2 10.7.0.1");

  char buffer[300];
  // The refused read must not use up the header, which the next read still returns whole.
  EXPECT_EQ(Code(kroNetDumpRead(dump, buffer, 23, nullptr)), 0x80410116);
  ASSERT_EQ(kroNetDumpRead(dump, buffer, sizeof buffer, nullptr), 24);
  std::string bytes(buffer, 24);
  // This is the header of a little-endian pcap file: the magic number, version 2.4, a packet limit
  // of 65535 and link type 1, Ethernet.
  EXPECT_EQ(bytes, std::string("\xd4\xc3\xb2\xa1\2\0\4\0\0\0\0\0\0\0\0\0\xff\xff\0\0\1\0\0\0", 24));
  int32_t flags = KRO_NET_DUMP_DONTWAIT;
  // Without waiting, a read that finds no more packets returns no positive size, which ends the
  // loop.
  for (int32_t size; (size = kroNetDumpRead(dump, buffer, sizeof buffer, &flags)) > 0;) {
    bytes.append(buffer, size);
  }
  const std::string file = device_.folder() / "dump.pcap";
  // Three pings make three requests and three replies.
  std::ofstream(file) << bytes;
  // kTcpdump keeps root's tcpdump from changing to a user that the lab doesn't have.
  EXPECT_EQ(lab::Run(lab::kTcpdump + (" -nr - <" + file) + " 2>&1 | grep -c ICMP"), "6\n");

  EXPECT_EQ(kroNetDumpAbort(dump, 0), 0);
  EXPECT_EQ(Code(kroNetDumpRead(dump, buffer, sizeof buffer, nullptr)), 0x80410104);
  EXPECT_EQ(kroNetDumpDestroy(dump), 0);
}

TEST_F(Dump, WantsRoomAndOneInterface) {
  EXPECT_EQ(Code(kroNetDumpCreate("d", 2047, 0)), 0x80410116);
  EXPECT_EQ(Code(kroNetDumpCreate("d", 2048, 3)), 0x80410116);
  EXPECT_EQ(Code(kroNetDumpCreate(std::string(32, 'd').c_str(), 2048, 0)), 0x8041013f);
  lab::Run("ip link delete wlan1");
  EXPECT_GE(kroNetDumpCreate("d", 2048, 4), 0);
}

}  // namespace
