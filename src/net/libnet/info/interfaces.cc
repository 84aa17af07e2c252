/*
 * Reads interface records from the platform and derives lists, differences and the hardware
 * address from them. ReadRecord looks up one interface by its name and serves the single reads,
 * while lists go through platform::ListInterfaces. Only kroNetGetIfListOnce keeps state: one
 * snapshot for each name index, shared by all callers, so a successful call moves the starting
 * point of the next one.
 */
#include "net/libnet/info/interfaces.h"

#include <algorithm>
#include <span>
#include <string_view>

#include "base/mutex.h"
#include "net/libnet/guard.h"
#include "net/libnet/pool.h"

namespace net {
namespace {

// What kroNetGetIfListOnce has seen last.
struct Snapshot {
  int32_t kernel_index;
  KroNetIfDelta counters;
};

constinit base::Mutex snapshots_lock;
constinit Snapshot snapshots[KRO_NET_IF_COUNT] GUARDED_BY(snapshots_lock) = {};

// Returns 1. If the interface isn't there, returns 0 and leaves `record` unchanged.
int32_t ReadRecord(int32_t interface, KroNetIfRecord* record) {
  const int32_t result = platform::GetInterface(kroNetGetIfName(interface), record);
  if (result == -platform::kNotConfigured) return 0;
  return result < 0 ? FromPlatform(result) : 1;
}

platform::InterfaceCounters Gain(const platform::InterfaceCounters& now,
                                 const platform::InterfaceCounters& then) {
  return {.bytes = now.bytes - then.bytes,
          .packets = now.packets - then.packets,
          .broadcast_bytes = now.broadcast_bytes - then.broadcast_bytes,
          .broadcast_packets = now.broadcast_packets - then.broadcast_packets,
          .multicast_bytes = now.multicast_bytes - then.multicast_bytes,
          .multicast_packets = now.multicast_packets - then.multicast_packets,
          .dropped = now.dropped - then.dropped,
          .errors = now.errors - then.errors};
}

// `interface` must be a valid name index, because it selects the snapshot without another check.
// If the bytes sent go from 1000 to 1500, the result is 500; if the kernel's index has changed and
// the counter is at 200, the result is 200.
int32_t TakeDelta(int32_t interface, KroNetIfDelta* delta) {
  // The lock is held while reading, too. Otherwise an older reading could be compared with a newer
  // snapshot.
  base::Lock hold(snapshots_lock);
  // Starts at zero because ReadRecord doesn't touch it if the interface isn't there. Such a call
  // then stores a snapshot of zeros.
  KroNetIfRecord record = {};
  if (const int32_t result = ReadRecord(interface, &record); result < 0) return result;
  const KroNetIfDelta now = {record.sent, record.received,
                             static_cast<uint32_t>(record.up_seconds)};

  Snapshot& snapshot = snapshots[interface];
  // An interface that was created again counts from 0, and so does the time of one that was down.
  KroNetIfDelta then = snapshot.kernel_index == record.index ? snapshot.counters : KroNetIfDelta{};
  // The subtraction below is unsigned: without this line, 90 seconds followed by 10 would give
  // 4294967216 instead of 10.
  if (now.upSeconds < then.upSeconds) then.upSeconds = 0;
  *delta = {Gain(now.sent, then.sent), Gain(now.received, then.received),
            now.upSeconds - then.upSeconds};
  snapshot = {record.index, now};
  return 0;
}

int32_t ListNameIndexes(int32_t first, int32_t last, std::span<int32_t> interfaces) {
  const int32_t room = FromPlatform(platform::ListInterfaces({}));
  if (room <= 0) return room;
  const auto records = MakeArrayInPool<KroNetIfRecord>(libnet_pool_get_main(), room);
  if (!records) return kPoolExhausted;
  // The set of interfaces can change between the two calls. `room` limits the list if one has been
  // added, and `count` is smaller if one has gone.
  const int32_t count = kroNetGetIfList(KRO_NET_IF_ALL, records.get(), room);
  if (count < 0) return count;

  size_t written = 0;
  for (const KroNetIfRecord& record : std::span(records.get(), count)) {
    // Names outside the range match nothing and are left out. A full output ends the search
    // without an error.
    for (int32_t interface = first; interface <= last && written < interfaces.size(); ++interface) {
      if (std::string_view(record.name) == kroNetGetIfName(interface)) {
        interfaces[written++] = interface;
      }
    }
  }
  return static_cast<int32_t>(written);
}

}  // namespace
}  // namespace net

int32_t kroNetGetIfList(int32_t interface, KroNetIfRecord* records, int32_t count) {
  return net::Guarded([&] {
    if (count < 0) return net::kInvalid;
    if (interface == KRO_NET_IF_ALL) {
      return platform::ListInterfaces(std::span(records, records != nullptr ? count : 0));
    }
    if (count != (records != nullptr ? 1 : 0)) return net::kInvalid;
    // ReadRecord needs somewhere to write even if the caller only wants to know whether the
    // interface is there.
    KroNetIfRecord unwanted;
    return net::ReadRecord(interface, records != nullptr ? records : &unwanted);
  });
}

int32_t kroNetGetIfnameNumList(int32_t* interfaces, int32_t count, int32_t which) {
  return net::Guarded([&] {
    if (interfaces == nullptr || count <= 0 || (which != 0 && which != 1)) return net::kInvalid;
    const std::span room(interfaces, count);
    // Both ranges include their ends and depend on the numbering of the name indexes, with "lo0"
    // and "pppoe0" outside the shorter range.
    return which == 1 ? net::ListNameIndexes(KRO_NET_IF_LO0, KRO_NET_IF_PPPOE0, room)
                      : net::ListNameIndexes(KRO_NET_IF_ETH0, KRO_NET_IF_PHONE0, room);
  });
}

int32_t kroNetGetIfListOnce(int32_t interface, KroNetIfDelta* delta, int32_t count) {
  return net::Guarded([&] {
    if (delta == nullptr || count != 1 || !net::IsNameIndex(interface)) return net::kInvalid;
    return net::TakeDelta(interface, delta);
  });
}

int32_t kroNetGetMacAddress(KroNetEtherAddr* address, int32_t flags) {
  return net::Locked([&] {
    if (address == nullptr || flags != 0) return net::kInvalid;
    KroNetIfRecord record;
    const int32_t found = net::ReadRecord(KRO_NET_IF_ETH0, &record);
    // 0 would look like success to the caller, and `record` hasn't been filled in then, so this
    // must come before the copy.
    if (found <= 0) return found == 0 ? net::kNotPresent : found;
    std::ranges::copy(record.hardware_address, address->bytes);
    return 0;
  });
}
