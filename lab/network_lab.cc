#include "lab/network_lab.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <stdio.h>
#include <stdlib.h>
#include <unistd.h>

#include <filesystem>
#include <thread>
#include <vector>

#include "base/descriptor.h"

namespace lab {
namespace {

constexpr char kInside[] = "RYX_NETWORK_LAB";

// Starts this program again inside the lab, with the same arguments.
void Enter(const std::vector<char*>& arguments) {
  setenv(kInside, "1", 1);
  const std::string program = std::filesystem::read_symlink("/proc/self/exe");
  std::vector<char*> command = {const_cast<char*>(LAB "/network"),
                                const_cast<char*>(program.c_str())};
  command.insert(command.end(), arguments.begin() + 1, arguments.end());
  command.push_back(nullptr);
  execv(command[0], command.data());
  perror(command[0]);
  _exit(1);
}

}  // namespace

std::string OwnNetwork() {
  return "own_network = " + std::filesystem::read_symlink("/proc/self/ns/net").string() + "\n";
}

std::string Run(const std::string& command) {
  std::string output;
  FILE* pipe = popen((command + " 2>&1").c_str(), "re");
  for (int c; (c = getc(pipe)) != EOF;) output += static_cast<char>(c);
  EXPECT_EQ(pclose(pipe), 0) << command << "\n" << output;
  return output;
}

void AwaitLink(const std::string& world_interface) {
  Run("until ip -n world link show " + world_interface +
      " | grep -q 'state UP'; do sleep 0.01; done");
}

void InWorld(const std::function<void()>& work) {
  std::thread([&work] {
    const base::Descriptor world(open("/run/netns/world", O_RDONLY | O_CLOEXEC));
    if (setns(world.get(), CLONE_NEWNET) != 0) abort();
    work();
  }).join();
}

}  // namespace lab

int main(int count, char** arguments) {
  // Google Test takes its own arguments out.
  const std::vector<char*> all(arguments, arguments + count);
  testing::InitGoogleTest(&count, arguments);
  if (getenv(lab::kInside) == nullptr && !GTEST_FLAG_GET(list_tests)) lab::Enter(all);
  return RUN_ALL_TESTS();
}
