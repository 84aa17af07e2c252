// A router that a test can configure. It takes the place of the lab's router, at the other end of
// "eth0".
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "lab/network_lab.h"
#include "support/child_process.h"

class OtherRouter {
 public:
  // The router gives out this one address. `options` are further options of dnsmasq.
  explicit OtherRouter(const std::string& address, const std::string& options = {}) {
    lab::Run(
        "if [ -e /run/router.pid ]; then kill -KILL $(cat /run/router.pid) && rm /run/router.pid; "
        "fi");
    program_.Type(
        "exec nsenter --net=/run/netns/world dnsmasq --no-daemon --conf-file=/dev/null --no-hosts "
        "--no-resolv --leasefile-ro --no-ping --dhcp-authoritative --dhcp-range=" +
        address + "," + address + ",255.255.255.0,120 " + options + "\n");
    EXPECT_TRUE(WaitFor("cleared cache"));
  }

  // Waits until the router's log contains `text`.
  testing::AssertionResult WaitFor(const std::string& text) {
    if (program_.WaitFor(text)) return testing::AssertionSuccess();
    return testing::AssertionFailure() << program_.output();
  }

 private:
  ChildProcess program_{"/bin/sh"};
};
