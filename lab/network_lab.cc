#include "lab/network_lab.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <stdio.h>
#include <stdlib.h>

#include <filesystem>
#include <thread>

#include "base/descriptor.h"
#include "support/run_tests.h"

namespace lab {
namespace {

// Starts this program again inside the lab, with the same arguments.
void Enter(Arguments arguments) {
  if (getenv("RYX_NETWORK_LAB") != nullptr) return;
  arguments.front() = std::filesystem::read_symlink("/proc/self/exe");
  arguments.insert(arguments.begin(), LAB "/network");
  Execute(LAB "/network", std::move(arguments));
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

void Await(const std::string& command) {
  Run("for _ in $(seq 3000); do { " + command + "; } && exit; sleep 0.01; done; exit 1");
}

void AwaitLink(const std::string& world_interface) {
  Await("ip -n world link show " + world_interface + " | grep -q 'state UP'");
}

void InWorld(const std::function<void()>& work) {
  std::thread([&work] {
    const base::Descriptor world(open("/run/netns/world", O_RDONLY | O_CLOEXEC));
    if (setns(world.get(), CLONE_NEWNET) != 0) abort();
    work();
  }).join();
}

}  // namespace lab

int main(int argc, char** argv) { return RunTests(argc, argv, lab::Enter); }
