#include <span>
#include <string>

#include "net/libnet/info/bandwidth.h"
#include "net/libnet/info/printout.h"

namespace net {
namespace {

// Returns a limit as text. The text is empty if there is no limit.
std::string UpperLimit(uint32_t limit, const char* unit = "") {
  return limit == 0 ? "" : std::to_string(limit) + unit;
}

void print_emulation_data(const char* direction, const KroNetEmulationData& data, Printout& out) {
  out.Indent().Add(" %s drop:%d%%(%dms, %dms) delay:%d+-%dms order:%d%%(%dms) dup:%d%%\n",
                   direction, data.dropPercent, data.dropTimes[0], data.dropTimes[1],
                   data.delayTime, data.delayJitter, data.reorderPercent, data.reorderTime,
                   data.duplicatePercent);
  out.Indent().Add("      bps:%u-%s (%d%%-%s) size:%d-%s \n", data.lowerBitRate,
                   UpperLimit(data.upperBitRate).c_str(), data.lowerPercent,
                   UpperLimit(data.upperPercent, "%").c_str(), data.lowerPacketSize,
                   UpperLimit(data.upperPacketSize).c_str());
}

void show_bandwidth_control_param(const KroNetBandwidthPolicy& policy, Printout& out) {
  if ((policy.state & KRO_NET_POLICY_STATE_IN_FORCE) == 0) {
    return out.Add("policy:%2d (unset)\n", policy.number);
  }
  out.Add("policy:%2d option_number:%d\n", policy.number, policy.optionNumber);
  out.Indent().Add(" flags:%08x %s\n", policy.flags,
                   (policy.flags & KRO_NET_POLICY_FLAG_SHARED) != 0 ? "SHARE " : "");
  print_emulation_data("send", policy.send, out);
  print_emulation_data("recv", policy.receive, out);
}

// Prints the policies from `first` up to but not including `end`. Each is read into `policy`.
int32_t ShowPolicies(uint32_t process, uint32_t first, uint32_t end, KroNetBandwidthPolicy* policy,
                     Printout& out) {
  for (uint32_t number = first; number < end; ++number) {
    policy->number = number;
    policy->process = process;
    const int32_t result = kroNetBandwidthControlGetPolicy(policy, 0);
    if (result < 0) return result;
    show_bandwidth_control_param(*policy, out);
  }
  return 0;
}

}  // namespace

int32_t libnet_show_policy(Pool& scratch, Printout& out) {
  const auto policy = MakeInPool<KroNetBandwidthPolicy>(scratch);
  const auto processes = MakeInPool<ProcessList>(scratch);
  if (!policy || !processes) {
    out.Add("No memory\n");
    return 0;
  }
  int32_t result = libnet_bandwidth_control_get_process_list(processes.get(), 0);
  if (result < 0) return result;

  out.Add("---\n");
  for (const uint32_t process : std::span(processes->ids, processes->count)) {
    const bool marked = processes->count > 1 && process == processes->marked;
    out.Add("[process=%08x%s]\n", process, marked ? "*" : "");
    result = ShowPolicies(process, 0, KRO_NET_PROCESS_POLICY_COUNT, policy.get(), out);
    if (result < 0) return result;
  }
  out.Add("---\n");
  return ShowPolicies(0, KRO_NET_PROCESS_POLICY_COUNT, KRO_NET_POLICY_COUNT, policy.get(), out);
}

}  // namespace net
