// Which versions of its protocols the service speaks in the console's environment.
#pragma once

#include <compare>
#include <cstdint>

namespace kro::yn::push {

// Compares by its value, also with a bare one.
class Version {
 public:
  // 0, with an empty text.
  Version() = default;
  // The major version is in the upper 16 bits.
  Version(uint32_t value);
  Version(int32_t major, int32_t minor);

  uint32_t value() const { return value_; }
  // "1.1"
  const char* text() const { return text_; }

  bool operator==(const Version& other) const { return value_ == other.value_; }
  auto operator<=>(const Version& other) const { return value_ <=> other.value_; }

 private:
  uint32_t value_ = 0;
  char text_[8] = {};
};

constexpr uint32_t kVersion1_0 = 0x10000;
constexpr uint32_t kVersion1_1 = 0x10001;

// Nothing acts on the options.
struct ProtocolConfigGetServerAddr {
  uint8_t option;
};
struct ProtocolConfigPushConnection {
  uint8_t option;
};

// By the environment's name, before the client's threads start. Fails as kroYnUtilGetEnv does.
int32_t ChooseProtocolConfig();

// Of the server-address lookup, and of the connection with its packets. Either pointer may be null.
void GetProtocolConfigGetServerAddr(uint32_t* version, ProtocolConfigGetServerAddr* option);
void GetProtocolConfigGetServerAddr(Version* version, ProtocolConfigGetServerAddr* option);
void GetProtocolConfigPushConnection(uint32_t* version, ProtocolConfigPushConnection* option);
void GetProtocolConfigPushConnection(Version* version, ProtocolConfigPushConnection* option);
Version PushConnectionVersion();

}  // namespace kro::yn::push
