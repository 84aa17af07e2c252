/*
 * Passes records between the caller and the kernel for policies, bandwidth parameters and the
 * process list. Every public function ends in Exchange, which checks the arguments, works on a
 * copy and sends one command. For the commands about one interface, ExchangeFor comes first and
 * turns the name index into the kernel's index. Nothing is kept here between calls.
 */
#include "net/libnet/info/bandwidth.h"

#include <type_traits>

#include "net/libnet/guard.h"
#include "net/libnet/info/control.h"
#include "net/libnet/interface_name.h"

namespace {

// Passes a constant record to the kernel, or lets the kernel fill in a record that isn't constant.
template <typename Record>
int32_t Exchange(platform::NetworkCommand command, Record* record, int32_t flags,
                 int32_t kernel_index = -1) {
  return net::Locked([&] {
    if (record == nullptr || flags != 0) return net::kInvalid;
    // The copy is never constant, so the same code serves both directions. It starts with the
    // caller's values because a read can depend on them: kGetPolicy needs the `number` and
    // `process` that the caller filled in.
    auto copy = *record;
    const int32_t result = net::libnet_syscall_control(kernel_index, command, &copy);
    // The constness of the record decides the direction at compile time. A record that isn't
    // constant is overwritten even if `result` is a failure.
    if constexpr (!std::is_const_v<Record>) *record = copy;
    return result;
  });
}

template <typename Record>
int32_t ExchangeFor(int32_t interface, platform::NetworkCommand command, Record* record,
                    int32_t flags) {
  return net::Guarded([&] {
    const int32_t kernel_index = kroNetGetNameToIndex(interface);
    // Every failed lookup becomes net::kInvalid, whatever its own code was, and the record is then
    // neither checked nor touched.
    return kernel_index < 0 ? net::kInvalid : Exchange(command, record, flags, kernel_index);
  });
}

}  // namespace

int32_t kroNetBandwidthControlSetPolicy(const KroNetBandwidthPolicy* policy, int32_t flags) {
  return Exchange(platform::kSetPolicy, policy, flags);
}

int32_t kroNetBandwidthControlGetPolicy(KroNetBandwidthPolicy* policy, int32_t flags) {
  return Exchange(platform::kGetPolicy, policy, flags);
}

int32_t kroNetBandwidthControlSetDefaultParam(const KroNetBandwidthParam* parameters,
                                              int32_t flags) {
  return Exchange(platform::kSetDefaultBandwidth, parameters, flags);
}

int32_t kroNetBandwidthControlGetDefaultParam(KroNetBandwidthParam* parameters, int32_t flags) {
  return Exchange(platform::kGetDefaultBandwidth, parameters, flags);
}

int32_t kroNetBandwidthControlSetIfParam(int32_t interface, const KroNetBandwidthParam* parameters,
                                         int32_t flags) {
  return ExchangeFor(interface, platform::kSetInterfaceBandwidth, parameters, flags);
}

int32_t kroNetBandwidthControlGetIfParam(int32_t interface, KroNetBandwidthParam* parameters,
                                         int32_t flags) {
  return ExchangeFor(interface, platform::kGetInterfaceBandwidth, parameters, flags);
}

int32_t net::libnet_bandwidth_control_get_process_list(ProcessList* list, int32_t flags) {
  return Exchange(platform::kGetProcesses, list, flags);
}
