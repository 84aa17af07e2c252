// Which versions of the push protocols the client speaks: 1.1 in every environment of the online
// service (production, test and so on). It also knows 1.0, which no environment uses.
#pragma once

#include <compare>
#include <cstdint>

namespace kro::yn::push {

// A protocol version, as a number and as text. Versions can be compared with each other and with
// plain numbers.
class Version {
 public:
  // Makes version 0, whose text is empty.
  Version() = default;
  // Takes the major version from the upper 16 bits and the minor one from the lower.
  Version(uint32_t value);
  Version(int32_t major, int32_t minor);

  uint32_t value() const { return value_; }
  // Returns the version as it is written in packets: "1.1".
  const char* text() const { return text_; }

  bool operator==(const Version& other) const { return value_ == other.value_; }
  auto operator<=>(const Version& other) const { return value_ <=> other.value_; }

 private:
  uint32_t value_ = 0;
  char text_[8] = {};
};

constexpr uint32_t kVersion1_0 = 0x10000;
constexpr uint32_t kVersion1_1 = 0x10001;

// The option has no effect.
struct ProtocolConfigGetServerAddr {
  uint8_t option;
};
// The option has no effect.
struct ProtocolConfigPushConnection {
  uint8_t option;
};

// Chooses the versions for the console's environment. Call it before the client's threads start. If
// the environment can't be read, it returns the code of kroYnUtilGetEnv.
int32_t ChooseProtocolConfig();

// Reads the version of the server-address lookup as a number. Either pointer may be null.
void GetProtocolConfigGetServerAddr(uint32_t* version, ProtocolConfigGetServerAddr* option);
// Reads the version of the server-address lookup. Either pointer may be null.
void GetProtocolConfigGetServerAddr(Version* version, ProtocolConfigGetServerAddr* option);
// Reads the version of the connection and its packets as a number. Either pointer may be null.
void GetProtocolConfigPushConnection(uint32_t* version, ProtocolConfigPushConnection* option);
// Reads the version of the connection and its packets. Either pointer may be null.
void GetProtocolConfigPushConnection(Version* version, ProtocolConfigPushConnection* option);
// Returns the version of the connection and its packets.
Version PushConnectionVersion();

}  // namespace kro::yn::push
