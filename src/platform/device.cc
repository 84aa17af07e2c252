#include "platform/device.h"

#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>
#include <memory>

#include "base/text.h"
#include "platform/log.h"

namespace platform {
namespace {

struct Device {
  std::string folder;
  std::map<std::string, std::string, std::less<>> settings;
};

[[noreturn]] void Refuse(const std::string& reason) {
  LogError("%s\nSet RYX_DEVICE to a device folder. INSTALL.md says how to make one.\n",
           reason.c_str());
  _exit(1);
}

Device* Load() {
  const char* folder = getenv("RYX_DEVICE");
  if (folder == nullptr || *folder == '\0') Refuse("There is no device.");
  auto device = std::make_unique<Device>(Device{folder, {}});
  for (const char* part : {"/root/dev/da0x13.crypt/", "/root/dev/da0x14.crypt/", "/device.conf"}) {
    const std::string path = device->folder + part;
    if (access(path.c_str(), R_OK) == 0) continue;
    Refuse("Can't read " + path + ": " + strerror(errno) + ".");
  }
  std::ifstream conf(device->folder + "/device.conf");
  for (std::string line; std::getline(conf, line);) {
    const size_t equals = line.find('=');
    if (equals == line.npos || base::TrimWhiteSpace(line).front() == '#') continue;
    const std::string name(base::TrimWhiteSpace(line.substr(0, equals)));
    device->settings[name] = base::TrimWhiteSpace(line.substr(equals + 1));
  }
  return device.release();
}

// The device is never destroyed, because threads still use it while the process ends.
const Device& TheDevice() {
  static const Device* const device = Load();
  return *device;
}

}  // namespace

const std::string& DeviceFolder() { return TheDevice().folder; }

std::string_view DeviceSetting(std::string_view name, std::string_view fallback) {
  const auto& settings = TheDevice().settings;
  const auto found = settings.find(name);
  return found == settings.end() ? fallback : std::string_view(found->second);
}

}  // namespace platform
