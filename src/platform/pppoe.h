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
  int32_t phase = 0;  // 0 the connection has ended; 1 it is being made; 4 it stands
  // How far the search for a peer came: 1 nobody has answered yet, 2 an answer was an error, 3 the
  // peer has opened no session yet, 4 it refused one, 5 a session is open. With 2 and 4 comes the
  // type of the peer's error tag.
  int32_t discovery_state = 0;
  uint32_t error_tag = 0;
  // Why the connection ended: 0 as asked for or before there was a session, 2 no agreement on the
  // protocols, 3 user or password were refused, 4 the link was lost.
  int32_t link_status = 0;
  // In network order; 0 until the peer has assigned them, or if it gives no DNS servers.
  uint32_t address = 0;
  uint32_t peer = 0;
  uint32_t dns_servers[2] = {};
};

// Begins to connect in the background; the connection ends with the calling thread. -kNoEntry if
// the host has no PPP program, -kNotSupported if its kernel has no PPP, -kBusy if there is a
// connection that StopPppoe has not ended yet. Needs a network of one's own: network_interface.h.
int32_t StartPppoe(const PppoeSettings& settings);
// -kNotConfigured before StartPppoe and after StopPppoe.
int32_t GetPppoeStatus(PppoeStatus* status);
// Ends the connection and waits until its interface is gone. -kNotConfigured if there is none.
int32_t StopPppoe();

}  // namespace platform
