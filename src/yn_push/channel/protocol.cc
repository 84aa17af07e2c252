#include "yn_push/channel/protocol.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <iterator>
#include <string_view>

#include "base/text.h"
#include "yn/ynext/util/settings.h"

namespace kro::yn::push {
namespace {

struct ProtocolConfig {
  std::string_view environment;
  uint32_t lookup_version;
  ProtocolConfigGetServerAddr lookup;
  uint32_t connection_version;
  ProtocolConfigPushConnection connection;
};

// The last row is for every environment that has no row of its own.
constexpr ProtocolConfig kConfigs[] = {
    {"e1-yn", kVersion1_1, {0}, kVersion1_1, {1}},
    {"sp-int", kVersion1_1, {0}, kVersion1_1, {1}},
    {{}, kVersion1_1, {0}, kVersion1_1, {1}},
};
constexpr const ProtocolConfig* kOther = std::prev(std::end(kConfigs));

std::atomic<const ProtocolConfig*> chosen = kOther;

template <typename T, typename From>
void Give(T* out, From ProtocolConfig::*member) {
  if (out != nullptr) *out = chosen.load()->*member;
}

}  // namespace

Version::Version(uint32_t value) : value_(value) {
  char whole[sizeof "65535.65535"];
  snprintf(whole, sizeof whole, "%u.%u", value >> 16, value & 0xffff);
  base::CopyTerminated(text_, whole);
}

Version::Version(int32_t major, int32_t minor)
    : Version(static_cast<uint32_t>(major) << 16 | (minor & 0xffff)) {}

int32_t ChooseProtocolConfig() {
  char name[KRO_YN_ENV_NAME_SIZE];
  if (const int32_t result = kroYnUtilGetEnv(name); result < 0) return result;
  chosen =
      std::ranges::find(kConfigs, kOther, std::string_view(name), &ProtocolConfig::environment);
  return 0;
}

void GetProtocolConfigGetServerAddr(uint32_t* version, ProtocolConfigGetServerAddr* option) {
  Give(version, &ProtocolConfig::lookup_version);
  Give(option, &ProtocolConfig::lookup);
}

void GetProtocolConfigGetServerAddr(Version* version, ProtocolConfigGetServerAddr* option) {
  Give(version, &ProtocolConfig::lookup_version);
  Give(option, &ProtocolConfig::lookup);
}

void GetProtocolConfigPushConnection(uint32_t* version, ProtocolConfigPushConnection* option) {
  Give(version, &ProtocolConfig::connection_version);
  Give(option, &ProtocolConfig::connection);
}

void GetProtocolConfigPushConnection(Version* version, ProtocolConfigPushConnection* option) {
  Give(version, &ProtocolConfig::connection_version);
  Give(option, &ProtocolConfig::connection);
}

Version PushConnectionVersion() { return chosen.load()->connection_version; }

}  // namespace kro::yn::push
