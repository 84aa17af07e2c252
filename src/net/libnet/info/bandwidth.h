// The settings of the kernel's traffic shaper. They are stored and can be read again, but have no
// effect on the traffic (platform/net/network_control.h). `flags` is always 0. Results:
// net/libnet/net_error.h. Nothing in this process calls these functions.
#pragma once

#include <cstdint>

// Describes a bad connection that the shaper imitates. Times are in milliseconds. An upper limit of
// 0 means that there is no limit.
struct KroNetEmulationData {
  uint16_t dropPercent;
  uint16_t dropTimes[2];
  uint16_t delayTime;
  uint16_t delayJitter;
  uint16_t reorderPercent;
  uint16_t reorderTime;
  uint16_t duplicatePercent;
  uint32_t upperBitRate;
  uint32_t lowerBitRate;
  uint16_t upperPercent;
  uint16_t lowerPercent;
  uint16_t lowerPacketSize;
  uint16_t upperPacketSize;
  uint8_t reserved[32];
};

// How many policies each process has of its own. They have the numbers 0 to 15.
constexpr uint32_t KRO_NET_PROCESS_POLICY_COUNT = 16;
// How many policies there are, including the shared ones. The shared ones have the numbers 16 to
// 19, and belong to process 0.
constexpr uint32_t KRO_NET_POLICY_COUNT = 20;
constexpr uint32_t KRO_NET_POLICY_FLAG_SHARED = 0x100;
constexpr uint32_t KRO_NET_POLICY_STATE_IN_FORCE = 0x1;

struct KroNetBandwidthPolicy {
  uint32_t optionNumber;
  uint32_t flags;
  uint32_t number;
  uint32_t state;
  KroNetEmulationData send;
  KroNetEmulationData receive;
  uint32_t process;
  uint8_t reserved[12];
};
static_assert(sizeof(KroNetBandwidthPolicy) == 160);

int32_t kroNetBandwidthControlSetPolicy(const KroNetBandwidthPolicy* policy, int32_t flags);
// Reads a policy. The caller chooses it by filling in `number` and `process`.
int32_t kroNetBandwidthControlGetPolicy(KroNetBandwidthPolicy* policy, int32_t flags);

struct KroNetBandwidthParam {
  int32_t send;
  int32_t receive;
  uint8_t reserved[24];
};

int32_t kroNetBandwidthControlSetDefaultParam(const KroNetBandwidthParam* parameters,
                                              int32_t flags);
int32_t kroNetBandwidthControlGetDefaultParam(KroNetBandwidthParam* parameters, int32_t flags);
// Stores the parameters of one interface. `interface` is a name index; the result is net::kInvalid
// if that interface isn't there.
int32_t kroNetBandwidthControlSetIfParam(int32_t interface, const KroNetBandwidthParam* parameters,
                                         int32_t flags);
// Reads the parameters of one interface. `interface` is a name index; the result is net::kInvalid
// if that interface isn't there.
int32_t kroNetBandwidthControlGetIfParam(int32_t interface, KroNetBandwidthParam* parameters,
                                         int32_t flags);

namespace net {

// The processes that have policies of their own.
struct ProcessList {
  uint32_t ids[32];
  uint32_t marked;  // the id of the process that kroNetShowPolicy marks with a "*"
  uint32_t count;
};

int32_t libnet_bandwidth_control_get_process_list(ProcessList* list, int32_t flags);

}  // namespace net
