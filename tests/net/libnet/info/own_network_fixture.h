// For tests that read and change the lab's network (lab/network).
#pragma once

#include <gmock/gmock.h>

#include "lab/network_lab.h"
#include "net/libnet/address.h"
#include "net/libnet/started.h"

constexpr KroNetInAddr kConsole = net::Ipv4(10, 7, 0, 50);
constexpr KroNetInAddr kRouter = net::Ipv4(10, 7, 0, 1);
constexpr KroNetInAddr kNetmask = net::Ipv4(255, 255, 255, 0);

class OwnNetworkTest : public StartedTest {
 protected:
  OwnNetworkTest() : StartedTest(lab::OwnNetwork()) {}

  // Brings "eth0" up and gives it an address, without the calls under test.
  static void ConnectEth0() {
    lab::Run("ip link set eth0 up && ip address add 10.7.0.50/24 dev eth0");
    lab::AwaitLink("srv0");
  }
};
