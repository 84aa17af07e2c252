// Tests resolvers with a real name server.
#include <gtest/gtest.h>
#include <sys/prctl.h>

#include <chrono>

#include "platform/clock.h"
#include "resolver_fixture.h"
#include "support/child_process.h"

namespace {

using namespace std::chrono_literals;

// More addresses than a datagram may hold, and fewer than a resolver has room for.
constexpr int kManyAddresses = 40;

[[noreturn]] void BecomeDnsmasq() {
  std::string command =
      "exec dnsmasq --no-daemon --conf-file=/dev/null --no-hosts --no-resolv --log-queries"
      " --bind-interfaces --listen-address=127.0.0.1 --local=/lab/ --local-ttl=2"
      " --host-record=host.lab,10.1.2.3 --cname=second.lab,host.lab --cname=first.lab,second.lab";
  for (int i = 0; i < kManyAddresses; ++i) {
    command += " --host-record=many.lab,10.2.0." + std::to_string(i);
  }
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  execlp("sh", "sh", "-c", command.c_str(), nullptr);
  _exit(127);
}

class DnsmasqTest : public EitherWayFixture {
 protected:
  DnsmasqTest() {
    EXPECT_TRUE(dnsmasq_.WaitFor("cleared cache")) << dnsmasq_.output();
    UseServers(1);
  }

  // Returns how many times the server was asked for the host's address so far.
  int Queries(const std::string& host) {
    const std::string mark = "mark" + std::to_string(++marks_) + ".lab";
    EXPECT_EQ(Resolve(mark), "804101e6");
    EXPECT_TRUE(dnsmasq_.WaitFor(mark));
    const std::string& log = dnsmasq_.output();
    int count = 0;
    for (size_t at = 0; (at = log.find("query[A] " + host, at + 1)) != log.npos;) ++count;
    return count;
  }

 private:
  ChildProcess dnsmasq_{"", BecomeDnsmasq};
  int marks_ = 0;
};
IN_EITHER_WAY(DnsmasqTest);

TEST_P(DnsmasqTest, NamesAliasesAndAddresses) {
  EXPECT_EQ(Resolve("host.lab"), "10.1.2.3");
  EXPECT_EQ(Resolve("First.Lab."), "10.1.2.3");
  EXPECT_EQ(Resolve("nobody.lab"), "804101e6");
  EXPECT_EQ(Resolve("outside.example"), "804101e8");
  EXPECT_EQ(NameOf(net::Ipv4(10, 1, 2, 3), 8), "804101de");
  EXPECT_EQ(NameOf(net::Ipv4(10, 1, 2, 3), 9), "host.lab");
}

TEST_P(DnsmasqTest, AnAnswerIsKeptForItsTimeToLive) {
  // Two lookups within a second; a machine that is too slow for that gets another try.
  int queries = 0;
  for (auto taken = 1s; taken >= 1s;) {
    kroNetClearDnsCache(nullptr);
    queries = Queries("host.lab");
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(Resolve("host.lab"), "10.1.2.3");
    EXPECT_EQ(Resolve("host.lab"), "10.1.2.3");
    taken = std::chrono::floor<std::chrono::seconds>(std::chrono::steady_clock::now() - start);
  }
  EXPECT_EQ(Queries("host.lab"), queries + 1);

  platform::PassTime(3s);
  EXPECT_EQ(Resolve("host.lab"), "10.1.2.3");
  EXPECT_EQ(Queries("host.lab"), queries + 2);

  EXPECT_EQ(kroNetClearDnsCache(nullptr), 0);
  EXPECT_EQ(Resolve("host.lab"), "10.1.2.3");
  EXPECT_EQ(Queries("host.lab"), queries + 3);
}

TEST_P(DnsmasqTest, ALargeAnswerComesOverTcpAndIsNotKept) {
  for (int lookups = 1; lookups <= 2; ++lookups) {
    EXPECT_TRUE(Resolve("many.lab").starts_with("10.2.0."));
    EXPECT_EQ(Queries("many.lab"), 2 * lookups) << "once by UDP, once by TCP";
  }
}

}  // namespace
