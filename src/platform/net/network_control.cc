#include "platform/net/network_control.h"

#include <sys/sysinfo.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <limits>
#include <map>
#include <utility>

#include "base/mutex.h"
#include "base/no_destructor.h"
#include "platform/net/interface_events.h"
#include "platform/random.h"

namespace platform {
namespace {

struct MemoryRecord {
  int32_t least_free;
  int32_t free;
  uint8_t reserved[8];
};

struct DnsRecord {
  uint32_t servers[2];
  uint32_t changed;
  uint8_t reserved[28];
};

struct PolicyRecord {
  uint8_t head[8];
  uint32_t number;
  uint8_t parameters[132];
  uint32_t process;
  uint8_t tail[12];
};

using BandwidthRecord = std::array<uint8_t, 32>;

struct ProcessRecord {
  uint32_t ids[32];
  uint32_t marked;
  uint32_t count;
};

// What the coprocessor's kernel keeps.
class Store {
 public:
  int32_t GetMemory(MemoryRecord* record) {
    struct sysinfo host;
    sysinfo(&host);
    record->free = static_cast<int32_t>(std::min<uint64_t>(uint64_t{host.freeram} * host.mem_unit,
                                                           std::numeric_limits<int32_t>::max()));
    base::Lock hold(lock_);
    least_free_ = std::min(least_free_, record->free);
    record->least_free = least_free_;
    return 0;
  }

  int32_t GetDns(DnsRecord* record) {
    base::Lock hold(lock_);
    *record = dns_;
    dns_.changed = 0;
    return 0;
  }

  int32_t SetDns(const DnsRecord& record) {
    base::Lock hold(lock_);
    if (std::ranges::equal(record.servers, dns_.servers)) return 0;
    std::ranges::copy(record.servers, dns_.servers);
    dns_.changed = 1;
    return 0;
  }

  int32_t GetPolicy(PolicyRecord* record) {
    if (record->number >= kPolicies) return -kInvalid;
    base::Lock hold(lock_);
    const auto found = policies_.find({record->number, record->process});
    *record = found != policies_.end() ? found->second
                                       : PolicyRecord{{}, record->number, {}, record->process, {}};
    return 0;
  }

  int32_t SetPolicy(const PolicyRecord& record) {
    if (record.number >= kPolicies) return -kInvalid;
    base::Lock hold(lock_);
    policies_[{record.number, record.process}] = record;
    return 0;
  }

  int32_t GetBandwidth(int32_t interface_index, BandwidthRecord* record) {
    base::Lock hold(lock_);
    *record = bandwidths_[interface_index];
    return 0;
  }

  int32_t SetBandwidth(int32_t interface_index, const BandwidthRecord& record) {
    base::Lock hold(lock_);
    bandwidths_[interface_index] = record;
    return 0;
  }

 private:
  static constexpr uint32_t kPolicies = 20;

  base::Mutex lock_;
  int32_t least_free_ GUARDED_BY(lock_) = std::numeric_limits<int32_t>::max();
  DnsRecord dns_ GUARDED_BY(lock_) = {};
  std::map<std::pair<uint32_t, uint32_t>, PolicyRecord> policies_ GUARDED_BY(lock_);
  std::map<int32_t, BandwidthRecord> bandwidths_ GUARDED_BY(lock_);
};

int32_t GetSeed(std::array<uint8_t, 4>* seed) {
  FillRandom(*seed);
  return 0;
}

int32_t GetProcesses(ProcessRecord* record) {
  const auto process = static_cast<uint32_t>(getpid());
  *record = {{process}, process, 1};
  return 0;
}

// Calls `command` with a copy of the record, and copies it back.
template <typename Record, typename Command>
int32_t With(std::span<uint8_t> bytes, Command command) {
  Record record;
  if (bytes.size() != sizeof record) return -kInvalid;
  memcpy(&record, bytes.data(), sizeof record);
  const int32_t result = command(&record);
  memcpy(bytes.data(), &record, sizeof record);
  return result;
}

}  // namespace

int32_t NetworkControl(int32_t interface_index, uint32_t command, std::span<uint8_t> record) {
  static base::NoDestructor<Store> store;
  switch (command) {
    case kGetMemory:
      return With<MemoryRecord>(record, [](auto* r) { return store->GetMemory(r); });
    case kGetDnsServers:
      return With<DnsRecord>(record, [](auto* r) { return store->GetDns(r); });
    case kSetDnsServers:
      return With<DnsRecord>(record, [](auto* r) { return store->SetDns(*r); });
    case kGetSeed:
      return With<std::array<uint8_t, 4>>(record, GetSeed);
    case kPlugEvent:
      return PostPlugEvent(interface_index);
    case kGetPolicy:
      return With<PolicyRecord>(record, [](auto* r) { return store->GetPolicy(r); });
    case kSetPolicy:
      return With<PolicyRecord>(record, [](auto* r) { return store->SetPolicy(*r); });
    case kGetDefaultBandwidth:
      return With<BandwidthRecord>(record,
                                   [](auto* r) { return store->GetBandwidth(kAllInterfaces, r); });
    case kSetDefaultBandwidth:
      return With<BandwidthRecord>(record,
                                   [](auto* r) { return store->SetBandwidth(kAllInterfaces, *r); });
    case kGetInterfaceBandwidth:
      return With<BandwidthRecord>(
          record, [=](auto* r) { return store->GetBandwidth(interface_index, r); });
    case kSetInterfaceBandwidth:
      return With<BandwidthRecord>(
          record, [=](auto* r) { return store->SetBandwidth(interface_index, *r); });
    case kGetProcesses:
      return With<ProcessRecord>(record, GetProcesses);
    default:
      return -kNotSupported;
  }
}

}  // namespace platform
