// A network for test programs. A program that links `network_lab` always runs inside lab/network,
// even if you start it by hand: it starts itself again there. The top of that script shows which
// interfaces there are and what they are connected to.
#pragma once

#include <functional>
#include <string>

namespace lab {

// Returns the line of device.conf that lets the process change the lab's network.
std::string OwnNetwork();

// Runs a shell command, which must succeed, and returns what it prints. `ip -n world ...` changes
// the world at the other end of the cables.
std::string Run(const std::string& command);

// Starts tcpdump when it is part of a command for Run. Normally tcpdump switches from root to
// another user, but the lab may have no other user. It therefore runs in a user namespace of its
// own or, if that isn't allowed, as root.
inline constexpr char kTcpdump[] =
    "$(unshare --user true 2>/dev/null && echo unshare --user) tcpdump -Z root";

// Waits until a shell command succeeds. The test fails if it still doesn't after about half a
// minute.
void Await(const std::string& command);

// Waits until the world's end of a cable can send. That takes a moment after the process's end has
// been brought up, and what the world sends before that is lost.
void AwaitLink(const std::string& world_interface);

// Runs `work` in the world's network. A socket that `work` opens belongs to the world as long as it
// is open.
void InWorld(const std::function<void()>& work);

}  // namespace lab
