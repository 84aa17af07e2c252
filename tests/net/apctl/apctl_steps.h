// The steps of access-point control, by name.
#pragma once

#include "net/apctl/apctl.h"
#include "net/porting/control_fixture.h"

namespace access_point {

constexpr Step kRequested = {KRO_NET_APCTL_STATE_STOPPED, KRO_NET_APCTL_STATE_APSTARTING,
                             KRO_NET_APCTL_CAUSE_START_REQUEST};
constexpr Step kRetried = {KRO_NET_APCTL_STATE_STOPPED, KRO_NET_APCTL_STATE_APSTARTING,
                           KRO_NET_APCTL_CAUSE_RETRY};
constexpr Step kUp = {KRO_NET_APCTL_STATE_APSTARTING, KRO_NET_APCTL_STATE_LANSETTING,
                      KRO_NET_APCTL_CAUSE_AP_UP};
constexpr Step kStarted = {KRO_NET_APCTL_STATE_LANSETTING, KRO_NET_APCTL_STATE_STARTED,
                           KRO_NET_APCTL_CAUSE_LAN_SET};
constexpr Step kStopped = {KRO_NET_APCTL_STATE_STARTED, KRO_NET_APCTL_STATE_STOPPED,
                           KRO_NET_APCTL_CAUSE_STOP_REQUEST};
constexpr Step kStoppedForRestart = {KRO_NET_APCTL_STATE_STARTED, KRO_NET_APCTL_STATE_STOPPED,
                                     KRO_NET_APCTL_CAUSE_RESTART_REQUEST};

constexpr Step FailedIn(KroNetApctlState state, uint32_t error) {
  return {state, KRO_NET_APCTL_STATE_STOPPED, KRO_NET_APCTL_CAUSE_ERROR, error};
}

}  // namespace access_point
