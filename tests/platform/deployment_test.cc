#include "platform/deployment.h"

#include <gmock/gmock.h>

#include "support/device.h"
#include "support/output.h"

namespace platform {
namespace {

TEST(Deployment, FillsThePlacesOfAHostAndLetsNothingElseIn) {
  const TestDevice device("a_host = {region}.API.{env}.lab:8443\nb_host = b.lab:http\n");
  EXPECT_EQ(DeployedHost("a_host", {.env = "yn", .region = "eu"}), "eu.api.yn.lab:8443");
  EXPECT_EQ(DeployedHost("a_host", {.env = "evil.lab/", .region = "eu"}), std::nullopt);
  EXPECT_EQ(DeployedHost("b_host"), std::nullopt);
}

TEST(Deployment, NamesWhatIsWrongOnceAndShowsNoValue) {
  const TestDevice device("good_key = 01Fe\nshort_key = 5ec\n");
  uint8_t key[2];
  ASSERT_TRUE(DeployedKey("good_key", key));
  EXPECT_THAT(key, testing::ElementsAre(0x01, 0xfe));
  int found = 0;
  const std::string log = CapturedOutput([&] {
    for (int i = 0; i < 2; ++i) found += DeployedKey("short_key", key) + !!DeployedText("a_secret");
  });
  EXPECT_EQ(found, 0);
  EXPECT_EQ(log, "[device.conf] short_key is malformed\n[device.conf] a_secret is missing\n");
}

}  // namespace
}  // namespace platform
