// The whole process in the lab's network.
#include <chrono>
#include <optional>
#include <thread>

#include "net/porting/control_fixture.h"
#include "support/child_process.h"

namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::Not;

constexpr char kReady[] = "\n*** network ready. myaddr: 10.7.0.50 ***\n";
// How the monitor's report ends when the console asks for an address.
constexpr char kObtaining[] = "6,AgAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA\n";
// How the monitor's report ends when the console has got its address.
constexpr char kObtained[] = "6,AwAAAAAAAAAxMC43LjAuNTAAAAAAAAAA\n";
// How the monitor's report ends when the cable has been unplugged.
constexpr char kUnplugged[] = "6,AQAAABUhQYAAAAAAAAAAAAAAAAAAAAAA\n";

class NetworkProcessTest : public testing::Test {
 protected:
  void Start(const SettingChanges& changes = {}) {
    MakeSampleDevice(device_, changes);
    process_.emplace(RYX_CORE);
    ASSERT_TRUE(process_->WaitFor("Completed initialization")) << process_->output();
  }

  // If a sanitizer has found something, the exit status is not 0.
  void TearDown() override {
    process_->Signal(SIGTERM);
    EXPECT_EQ(process_->Wait(), 0);
    EXPECT_THAT(process_->output(), Not(HasSubstr("CRITICAL ERROR")));
    EXPECT_THAT(process_->output(), Not(HasSubstr("Sanitizer")));
  }

  testing::AssertionResult Prints(const std::string& text, size_t times = 1) {
    if (process_->WaitFor(text, times)) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "not in\n" << process_->output();
  }

  size_t OpenDescriptors() {
    const std::filesystem::directory_iterator open("/proc/" + std::to_string(process_->pid()) +
                                                   "/fd");
    return std::distance(begin(open), end(open));
  }

  // Lets a device join the console's access point, and returns what its DHCP client prints.
  static std::string Lease() {
    return lab::Run(
        "nsenter --net=/run/netns/world udhcpc -i sta0 -f -q -n -t 20 -T 1 -s /bin/true");
  }

  TestDevice device_{lab::OwnNetwork()};
  std::optional<ChildProcess> process_;
};

TEST_F(NetworkProcessTest, ConnectsAndDoesSoAgainAfterEveryUnplugging) {
  const auto start = std::chrono::steady_clock::now();
  Start();
  ASSERT_TRUE(Prints(kReady));
  ASSERT_TRUE(Prints(kObtained));
  EXPECT_LT(std::chrono::steady_clock::now() - start, 5s * kSlowdown) << "usually less than one";
  ASSERT_TRUE(
      Prints("[LibnetCallback] ryx callback eventType=3, errorCode=0x0, ipAdderess=10.7.0.50\n"));
  EXPECT_THAT(Lease(), HasSubstr("lease of 192.168.52.2 obtained"));
  EXPECT_EQ(AddressesOf("wlan1"), "192.168.52.1/24");
  const size_t descriptors = OpenDescriptors();

  for (size_t round = 1; round <= 2; ++round) {
    EXPECT_EQ(AddressesOf("eth0"), "10.7.0.50/24");
    EXPECT_THAT(lab::Run("ip route"), HasSubstr("default via 10.7.0.1 dev eth0"));
    lab::Run("ip -n world link set srv0 down");
    ASSERT_TRUE(Prints(kUnplugged, round));
    EXPECT_EQ(AddressesOf("eth0"), "");
    const size_t obtaining = process_->Count(kObtaining);
    lab::Run("ip -n world link set srv0 up");
    ASSERT_TRUE(Prints(kObtaining, obtaining + 1));
    ASSERT_TRUE(Prints(kObtained, round + 1));
    EXPECT_EQ(process_->Count(kReady), round + 1);
  }
  EXPECT_EQ(process_->Count("*** network error happened"), 1u);
  EXPECT_TRUE(Prints("\n*** network error happened: 0x80412115 ***\n"));
  EXPECT_LE(OpenDescriptors(), descriptors + 1) << "one may be a netlink request's";
}

TEST_F(NetworkProcessTest, DeclinesAnAddressThatIsInUse) {
  lab::Run(
      "ip -n world link add other link srv0 type macvlan && ip -n world link set other up && "
      "ip -n world address add 10.7.0.50/32 dev other");
  Start();
  ASSERT_TRUE(Prints("\n*** network error happened: 0x80411503 ***\n"));
  lab::Await("grep -q 'DHCPDECLINE(srv0) 10.7.0.50' /run/router.log");
  EXPECT_EQ(AddressesOf("eth0"), "");
  EXPECT_THAT(process_->output(), Not(HasSubstr("network ready")));
}

TEST_F(NetworkProcessTest, MovesItsAccessPointOutOfTheWay) {
  // The cable is plugged in only after the access point has started.
  lab::Run("ip -n world link set srv0 down");
  Start(StaticEthernet("192.168.52.7"));
  EXPECT_THAT(Lease(), HasSubstr("lease of 192.168.52.2 obtained"));
  lab::Run("ip -n world link set srv0 up");
  ASSERT_TRUE(Prints("*** network ready. myaddr: 192.168.52.7 ***"));
  EXPECT_THAT(Lease(), HasSubstr("lease of 192.168.53.2 obtained"));
  EXPECT_EQ(AddressesOf("wlan1"), "192.168.53.1/24");
}

TEST_F(NetworkProcessTest, LeavesTheNetworkAloneWhenItIsDisabled) {
  lab::Run(
      "ip link set eth0 up && ip address add 10.7.0.9/24 dev eth0 && ip route add default via "
      "10.7.0.1");
  lab::Await("ip link show eth0 | grep -q 'state UP'");
  const std::string look = "ip -o address; ip route";
  const std::string before = lab::Run(look);
  Start({{"NetworkEnabled", "0"}, {"AccessPointEnabled", "0"}});
  ASSERT_TRUE(Prints("*** network error happened: 0x8041210d ***"));
  const auto used = process_->ProcessorTime();
  std::this_thread::sleep_for(1s);  // the time during which its processor time is measured
  EXPECT_LE(process_->ProcessorTime() - used, 100ms);
  EXPECT_EQ(lab::Run(look), before);
}

TEST_F(NetworkProcessTest, StartsWithoutItsInterface) {
  lab::Run("ip link delete eth0");
  Start();
  EXPECT_TRUE(Prints("*** network error happened: 0x80411302 ***"));
}

}  // namespace
