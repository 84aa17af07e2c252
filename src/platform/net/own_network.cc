#include "platform/net/own_network.h"

#include <filesystem>
#include <system_error>

#include "platform/device.h"

namespace platform {

bool OwnsNetwork() {
  static const bool owns = [] {
    std::error_code error;
    const auto network = std::filesystem::read_symlink("/proc/self/ns/net", error);
    return !error && network == DeviceSetting("own_network");
  }();
  return owns;
}

}  // namespace platform
