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
  const TestDevice device(
      "good_key = 01Fe\nshort_key = 5ec\ngood_secret = 16 characters ok\nshort_secret = 5ec\n"
      "good_number = -36\nnumber = 36oo\n");
  uint8_t key[2];
  ASSERT_TRUE(DeployedKey("good_key", key));
  EXPECT_THAT(key, testing::ElementsAre(0x01, 0xfe));
  EXPECT_EQ(DeployedSecret("good_secret"), "16 characters ok");
  EXPECT_EQ(DeployedNumber("good_number"), -36);
  int found = 0;
  const std::string log = CapturedOutput([&] {
    for (int i = 0; i < 2; ++i) {
      found += DeployedKey("short_key", key) + !!DeployedSecret("short_secret") +
               !!DeployedText("a_text") + DeployedNumber("number") + DeployedNumber("no_number");
    }
  });
  EXPECT_EQ(found, 0);
  EXPECT_EQ(log,
            "[device.conf] short_key is malformed\n[device.conf] short_secret is malformed\n"
            "[device.conf] a_text is missing\n[device.conf] number is malformed\n");
}

}  // namespace
}  // namespace platform
