// Stands in for pppd, the host's PPP program, and does what the test wants. It logs and ends as the
// real one does. It is found because its folder comes first in PATH. A test that uses it runs in
// the lab's network (lab/network_lab.h).
#pragma once

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "support/files.h"

class ScriptedPppd {
 public:
  // The program and its files go into `folder`.
  explicit ScriptedPppd(const std::filesystem::path& folder) : folder_(folder) {
    setenv("PATH", (folder_.string() + ":" + getenv("PATH")).c_str(), 1);
  }

  // Sets what the program does from its next start on. `script` is in bash. Before it runs, the
  // program writes its arguments to the file "arguments", one per line, and the password that it
  // was given to "password". The script has these commands:
  //
  //   session     logs that a session is open
  //   connect     also makes "pppoe0" with 10.9.0.2 and the peer 10.9.0.1, until the program ends;
  //               if it was asked for DNS servers, they are 10.9.0.3 and 10.9.0.4
  //   await WORD  waits for Tell(WORD)
  //   stay        waits until it is told to end, and then writes the file "ended"
  void Write(const std::string& script) const {
    std::ofstream(folder_ / "pppd") << kPrelude << script << "\n";
    std::filesystem::permissions(folder_ / "pppd", std::filesystem::perms::owner_all);
  }

  // Lets a script continue that is waiting with `await WORD`.
  void Tell(const std::string& word) const { std::ofstream(folder_ / word); }

  // Returns the contents of a file that the program has written.
  std::string Read(const std::string& file) const { return ReadFile(folder_ / file); }

 private:
  static constexpr char kPrelude[] = R"sh(#!/bin/bash
cd "${0%/*}"
trap 'echo >ended; exit 5' TERM
printf '%s\n' "$@" >arguments
while [[ $1 != passwordfd ]]; do shift; done
read -r -u "$2" password
printf %s "$password" >password

session() { echo "PPP session is 7"; }
connect() {
  session
  trap 'ip link delete pppoe0' EXIT
  ip link add pppoe0 type veth peer name ppp0 netns world
  ip -n world link set ppp0 up
  ip address add 10.9.0.2 peer 10.9.0.1 dev pppoe0
  [[ ! -e /proc/sys/net/ipv6 ]] || ip link set pppoe0 addrgenmode none
  ip link set pppoe0 up
  local lines=("local  IP address 10.9.0.2" "remote IP address 10.9.0.1")
  if grep -qx usepeerdns arguments; then
    lines+=("primary   DNS address 10.9.0.3" "secondary DNS address 10.9.0.4")
  fi
  printf '%s\n' "${lines[@]}"
}
await() { until [[ -e $1 ]]; do sleep 0.01; done; }
stay() { while :; do sleep 0.01; done; }
)sh";

  const std::filesystem::path folder_;
};
