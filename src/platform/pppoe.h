// A PPPoE connection over an Ethernet interface, as the interface "pppoe0". There is one at a time.
#pragma once

#include <cstdint>

#include "platform/errors.h"

namespace platform {

struct PppoeSettings {
  const char* lower_name;  // the Ethernet interface
  const char* user;
  const char* password;
  int32_t mtu;       // 0 leaves it to the system
  bool ask_for_dns;  // whether the peer is asked for DNS servers
};

struct PppoeStatus {
  int32_t phase;            // 0 the connection has ended; 1 it is being made; 4 it stands
  int32_t discovery_state;  // how far the search for a peer came: 1 nobody answered, 3 nobody
                            // opened a session, 5 a session was opened
  uint32_t error_tag;       // the peer's reason for refusing a session, 0 for none
  int32_t link_status;      // why the connection ended: 0 as asked for, 2 the protocols found no
                            // agreement, 3 user or password were refused, 4 the link was lost
  uint32_t address;         // network order; 0 until the peer has assigned it
  uint32_t peer;
  uint32_t dns_servers[2];  // 0 if the peer gave none
};

// Begins to connect in the background. -kNoEntry if the host has no PPP program, -kBusy if there is
// a connection that StopPppoe has not ended yet.
int32_t StartPppoe(const PppoeSettings& settings);
// -kNotConfigured before StartPppoe and after StopPppoe.
int32_t GetPppoeStatus(PppoeStatus* status);
// Ends the connection and waits until its interface is gone.
int32_t StopPppoe();

}  // namespace platform
