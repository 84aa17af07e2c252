// A cable of the lab with the test at its other end. The test sees what the console sends, sends to
// the DHCP client or server, and lets time pass for them.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <cstdint>
#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "base/descriptor.h"
#include "lab/network_lab.h"
#include "net/dhcp/datagrams.h"
#include "support/device.h"
#include "support/eventually.h"

// A DHCP datagram or an ARP probe of the console.
struct Packet {
  uint32_t xid() const;
  std::string options() const { return OptionsOf(datagram); }

  // "DISCOVER", "OFFER" and so on; "who has 10.7.0.50, tell 0.0.0.0"; "nothing" for no packet.
  std::string what = "nothing";
  std::string route;        // "0.0.0.0:68 > 255.255.255.255:67"
  std::string to_hardware;  // in hexadecimal
  Bytes datagram;
  // The packet was sent after this monotonic time, and before `not_after`.
  std::chrono::microseconds not_before = {};
  std::chrono::microseconds not_after = {};
};

// Returns whether `later` can have followed `earlier` after a time between `least` and `most`. On a
// slow machine the times of packets are less exact, which can make the result true by mistake, but
// never false.
testing::AssertionResult Follows(const Packet& earlier, const Packet& later,
                                 std::chrono::milliseconds least, std::chrono::milliseconds most);

class Wire {
 public:
  enum Side { kClient, kServer };
  // Brings the console's end up.
  Wire(Side side, const std::string& console_end, const std::string& world_end);

  void Broadcast(const Bytes& datagram);
  // Sends a datagram, and returns when the console has handled it.
  void Send(const Bytes& datagram);
  // Sends an ARP packet, and returns when the console has handled it.
  void SendArp(const Bytes& packet);
  // Sends an ARP packet in which the host `hardware` claims `address`, and returns when the console
  // has handled it.
  void Announce(const std::string& address, const std::string& hardware = "020000000099");
  // Advances the clock, and returns when the console has done everything that is due by then.
  void Pass(std::chrono::milliseconds time);

  // Returns the oldest packet that the test hasn't taken yet, or "nothing" if there is none.
  Packet Take();
  // Takes the oldest packet, like Take, but waits for one for a while of real time.
  Packet Await();
  // Takes the oldest packet, like Take, but advances the clock in small steps until there is one or
  // `limit` has passed.
  Packet Next(std::chrono::milliseconds limit,
              std::chrono::milliseconds step = std::chrono::milliseconds(100));
  // Takes all packets that there are by now, and returns their `what`.
  std::vector<std::string> TakeAll();

 private:
  void Settle();
  void ReadFrames();

  const Side side_;
  base::Descriptor tap_;
  base::Descriptor world_udp_;
  base::Descriptor world_arp_;
  int world_index_ = 0;
  int nudges_seen_ = 0;
  std::chrono::microseconds settled_ = {};
  std::deque<Packet> packets_;
};

// The socket layer, started in the lab.
class LabTest : public testing::Test {
 protected:
  LabTest();

  // Ends the lab's own DHCP server.
  static void KillRouter();
  // Returns the interface's addresses, such as "10.7.0.50/24 169.254.1.3/16".
  static std::string Addresses(const std::string& interface);

  TestDevice device_{lab::OwnNetwork()};
};
