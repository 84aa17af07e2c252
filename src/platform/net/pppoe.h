// A PPPoE connection over an Ethernet interface. It appears as the interface "pppoe0", and there is
// at most one. The host's program pppd does the work.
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
  // How far the search for a peer has come.
  enum Discovery : int32_t {
    kSearching = 1,   // nobody has answered yet
    kOfferError = 2,  // an answer had an error tag
    kAsking = 3,      // the peer has opened no session yet
    kRefused = 4,     // it refused one, with an error tag
    kOpen = 5,
  };
  // What the peer gave as the reason for an error.
  enum ErrorTag : uint32_t {
    kNoTag = 0,
    kServiceNameError = 0x0201,
    kSystemError = 0x0202,
    kGenericError = 0x0203,
  };
  // Why the connection ended.
  enum Link : int32_t {
    kNoFailure = 0,  // it ended on request or before there was a session, or for another reason
    kNoAgreement = 2,
    kLoginRefused = 3,
    kLost = 4,
  };

  Phase phase = kConnecting;
  Discovery discovery_state = kSearching;
  ErrorTag error_tag = kNoTag;
  Link link_status = kNoFailure;
  uint32_t address = 0;          // in network order; known when `phase` is kConnected
  uint32_t peer = 0;             // in network order; known when `phase` is kConnected
  uint32_t dns_servers[2] = {};  // in network order; zeros if the peer has sent none
};

// Begins to connect, which continues in the background. The connection lasts until StopPppoe, but
// no longer than the thread that has called this function.
//
// Returns -kBusy if there is a connection already, even one that has ended by itself: StopPppoe
// must be called first. Returns -kNoEntry if the host has no pppd, and -kNotPermitted if the
// network doesn't belong to the process (network_interface.h). If the host's kernel has no PPP,
// returns -kNotSupported if pppd says so; otherwise the connection ends at once (kEnded).
int32_t StartPppoe(const PppoeSettings& settings);
// Reads the state of the connection. Returns -kNotConfigured before StartPppoe and after StopPppoe.
int32_t GetPppoeStatus(PppoeStatus* status);
// Ends the connection and waits until its interface is gone. Returns -kNotConfigured if StartPppoe
// hasn't been called.
int32_t StopPppoe();

}  // namespace platform
