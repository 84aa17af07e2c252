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
  enum Phase : int32_t { kEnded = 0, kConnecting = 1, kConnected = 4 };
  // How far the search for a peer came.
  enum Discovery : int32_t {
    kSearching = 1,   // nobody has answered yet
    kOfferError = 2,  // an answer had an error tag
    kAsking = 3,      // the peer has opened no session yet
    kRefused = 4,     // it refused one, with an error tag
    kOpen = 5,
  };
  enum ErrorTag : uint32_t {
    kNoTag = 0,
    kServiceNameError = 0x0201,
    kSystemError = 0x0202,
    kGenericError = 0x0203,
  };
  // Why the connection ended.
  enum Link : int32_t {
    kNoFailure = 0,  // as asked for, before there was a session, or for a reason not listed here
    kNoAgreement = 2,
    kLoginRefused = 3,
    kLost = 4,
  };

  Phase phase = kConnecting;
  Discovery discovery_state = kSearching;
  ErrorTag error_tag = kNoTag;
  Link link_status = kNoFailure;
  // In network order; complete with kConnected. The peer may give no DNS servers.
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
