// A cable of the lab as a test holds it: it sees what the console sends, sends to the client or the
// server from the world's end, and lets time pass for them.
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
  // It was sent between these two monotonic times.
  std::chrono::microseconds not_before = {};
  std::chrono::microseconds not_after = {};
};

// Whether `later` can have followed `earlier` after that long. A slow machine makes this less
// exact, but never false.
testing::AssertionResult Follows(const Packet& earlier, const Packet& later,
                                 std::chrono::milliseconds least, std::chrono::milliseconds most);

class Wire {
 public:
  enum Side { kClient, kServer };
  // Brings the console's end up.
  Wire(Side side, const std::string& console_end, const std::string& world_end);

  void Broadcast(const Bytes& datagram);
  // These return only when the console has done all that is due.
  void Send(const Bytes& datagram);
  void SendArp(const Bytes& packet);
  // `hardware` says that it has `address`.
  void Announce(const std::string& address, const std::string& hardware = "020000000099");
  void Pass(std::chrono::milliseconds time);

  // The oldest packet that wasn't taken yet, if there is one by now; within a while of real
  // time; within the time that it lets pass in small steps.
  Packet Take();
  Packet Await();
  Packet Next(std::chrono::milliseconds limit,
              std::chrono::milliseconds step = std::chrono::milliseconds(100));
  // The `what` of all that there are by now.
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
  // As "10.7.0.50/24 169.254.1.3/16".
  static std::string Addresses(const std::string& interface);

  TestDevice device_{lab::OwnNetwork()};
};
