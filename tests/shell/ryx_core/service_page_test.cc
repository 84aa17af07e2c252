// The whole process with the service that SERVICE.md shows. Whoever builds an online service begins
// with that example, so it must be enough for a console.
#include <gtest/gtest.h>

#include "lab/ca_list.h"
#include "lab/network_lab.h"
#include "lab/web_server.h"
#include "support/child_process.h"
#include "support/eventually.h"
#include "support/online_device.h"

namespace {

// Returns the page's only program in Python.
std::string Example() {
  const std::string page = ReadFile(LabFile("../SERVICE.md")), start = "```python\n";
  const size_t at = page.find(start) + start.size();
  return page.substr(at, page.find("```\n", at) - at);
}

TEST(ServicePageTest, AConsoleSignsInAndBootsWithItsExample) {
  const OnlineDevice device;
  const std::filesystem::path folder = device.folder() / "service";
  std::filesystem::create_directory(folder);
  WriteFile(folder / "service.py", Example());
  const lab::Credential authority = lab::ListedAuthority(0);
  lab::WriteCredential(lab::MakeCertificate({.name = "online.lab",
                                             .issuer = &authority,
                                             .host_names = {"*.online.lab", "*.yn.online.lab"}}),
                       folder / "service");
  lab::StartServer({"nsenter", "--net=/run/netns/world", "--wd=" + folder.string(),
                    "/usr/bin/python3", "service.py"});
  lab::Await("nsenter --net=/run/netns/world ss -ltn | grep -q :8000");

  ChildProcess process(RYX_CORE);
  ASSERT_TRUE(process.WaitFor("YnPush Established.")) << process.output();
  lab::Await(
      "nsenter --net=/run/netns/world curl --fail --silent --data yn:service:wakeup:velmo "
      "http://localhost:8000/notify/Anna");
  EXPECT_TRUE(Eventually([&] { return device.BootRequests() == "4 01000010\n"; }))
      << process.output();
}

}  // namespace
