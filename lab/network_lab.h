// For test programs that need a network: a program that links `network_lab` runs inside
// lab/network, whoever starts it and however. What that has, see there.
#pragma once

#include <functional>
#include <string>

namespace lab {

// The line of device.conf by which the device owns the lab's network.
std::string OwnNetwork();

// Runs a shell command, which must succeed, and returns what it prints.
std::string Run(const std::string& command);

// The command tcpdump for Run. As root it would become another user, and the lab may have only one:
// so it is nobody in a user namespace of its own or, where there can be none, stays root.
inline constexpr char kTcpdump[] =
    "$(unshare --user true 2>/dev/null && echo unshare --user) tcpdump -Z root";

// Waits until the world's end of a cable can send. It does so a moment after the other end is up;
// what it sends before that is lost.
void AwaitLink(const std::string& world_interface);

// Runs `work` in the world's network. Sockets that it opens stay there for good.
void InWorld(const std::function<void()>& work);

}  // namespace lab
