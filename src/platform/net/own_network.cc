#include "platform/net/own_network.h"

#include <filesystem>
#include <system_error>

#include "platform/device.h"
#include "platform/log.h"

namespace platform {

bool OwnsNetwork() {
  static const bool owns = [] {
    std::error_code error;
    const auto network = std::filesystem::read_symlink("/proc/self/ns/net", error);
    if (!error && network == DeviceSetting("own_network")) return true;
    Log("[device.conf] own_network is not %s: this network will not be changed\n", network.c_str());
    return false;
  }();
  return owns;
}

}  // namespace platform
