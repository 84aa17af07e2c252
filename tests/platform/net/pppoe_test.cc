#include "platform/net/pppoe.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <stdlib.h>

#include <string>

#include "lab/network_lab.h"
#include "support/device.h"
#include "support/eventually.h"
#include "support/scripted_pppd.h"

namespace platform {
namespace {

class PppoeTest : public testing::Test {
 protected:
  static int32_t Start() { return StartPppoe({"eth0", "a user", "a secret", 1480, true}); }

  // Waits until the phase and the state are reached, and returns the status then.
  static PppoeStatus Await(int32_t phase, int32_t discovery_state = 5) {
    PppoeStatus status = {};
    EXPECT_TRUE(Eventually([&] {
      EXPECT_EQ(GetPppoeStatus(&status), 0);
      return status.phase == phase && status.discovery_state == discovery_state;
    })) << "phase "
        << status.phase << ", state " << status.discovery_state;
    return status;
  }

  TestDevice device_{lab::OwnNetwork()};
  ScriptedPppd pppd_{device_.folder()};
};

TEST_F(PppoeTest, ConnectsAndEnds) {
  pppd_.Write(R"(
session
await address
echo "local  IP address 10.9.0.2"
await peer
echo "remote IP address 10.9.0.1"
stay
)");
  PppoeStatus status;
  EXPECT_EQ(GetPppoeStatus(&status), -kNotConfigured);
  ASSERT_EQ(Start(), 0);
  EXPECT_EQ(Start(), -kBusy);
  status = Await(1);
  EXPECT_EQ(status.address, 0u);
  pppd_.Tell("address");
  while (status.address == 0) status = Await(1);
  pppd_.Tell("peer");
  status = Await(4);
  EXPECT_EQ(status.address, inet_addr("10.9.0.2"));
  EXPECT_EQ(status.peer, inet_addr("10.9.0.1"));

  EXPECT_EQ(pppd_.Read("password"), "a secret");
  const std::string arguments = pppd_.Read("arguments");
  for (const char* part : {"\neth0\n", "\nuser\na user\n", "\nusepeerdns\n", "\nmtu\n1480\n"}) {
    EXPECT_NE(arguments.find(part), std::string::npos) << part << "is missing in " << arguments;
  }
  EXPECT_EQ(arguments.find("secret"), std::string::npos);

  EXPECT_EQ(StopPppoe(), 0);
  EXPECT_EQ(pppd_.Read("ended"), "\n");
  EXPECT_EQ(StopPppoe(), -kNotConfigured);
}

TEST_F(PppoeTest, TellsWhyAConnectionFailed) {
  const struct {
    const char* script;
    int32_t discovery_state;
    uint32_t error_tag;
    int32_t link_status;
  } kCases[] = {
      {"echo 'Timeout waiting for PADO packets'; exit 1", 1, 0, 0},
      {"echo 'Timeout waiting for PADS packets'; exit 1", 3, 0, 0},
      {"echo 'PADO: System-Error: full'; exit 1", 2, 0x202, 0},
      {"echo 'PADS: Service-Name-Error: who?'; exit 1", 4, 0x201, 0},
      {"echo 'PPP session is 1'; exit 10", 5, 0, 2},
      {"echo 'PPP session is 1'; exit 19", 5, 0, 3},
      {"echo 'PPP session is 1'; exit 16", 5, 0, 4},
  };
  for (const auto& expected : kCases) {
    SCOPED_TRACE(expected.script);
    pppd_.Write(expected.script);
    ASSERT_EQ(Start(), 0);
    const PppoeStatus status = Await(0, expected.discovery_state);
    EXPECT_EQ(status.error_tag, expected.error_tag);
    EXPECT_EQ(status.link_status, expected.link_status);
    EXPECT_EQ(StopPppoe(), 0);
  }
}

TEST_F(PppoeTest, RefusesWhatCannotWork) {
  pppd_.Write("sleep 0.3; exit 4");  // as on a busy machine
  EXPECT_EQ(Start(), -kNotSupported);
  setenv("PATH", "/nowhere", 1);
  EXPECT_EQ(Start(), -kNoEntry);
}

}  // namespace
}  // namespace platform
