// DHCP messages (RFC 2131) with the options (RFC 2132) that client and server use.
//
//     0 operation, hardware type, hardware address length, hops    24 relay
//     4 transaction id                                             28 hardware address, in 16 bytes
//     8 seconds, flags                                             44 server name, boot file
//    12 client's address, "your" address, server's address        236 magic cookie, then options
//
// An option is a code, a length and a value; code 0 is a byte of padding, 255 the end.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string_view>

#include "net/libnet/address.h"

namespace net::dhcp {

constexpr KroNetInAddr ipadr_any = 0;
constexpr KroNetInAddr ipadr_broad = Ipv4(255, 255, 255, 255);

// Of a datagram, no more is read.
using ReceiveBuffer = std::array<uint8_t, 2048>;

enum class Operation : uint8_t { kRequest = 1, kReply = 2 };

enum class MessageType : uint8_t {
  kDiscover = 1,
  kOffer = 2,
  kRequest = 3,
  kDecline = 4,
  kAck = 5,
  kNak = 6,
  kRelease = 7,
};

enum class Option : uint8_t {
  kPadding = 0,
  kNetmask = 1,
  kRouter = 3,
  kDnsServers = 6,
  kHostName = 12,
  kDomainName = 15,
  kRequestedAddress = 50,
  kLeaseTime = 51,
  kMessageType = 53,
  kServerId = 54,
  kWantedOptions = 55,
  kRenewalTime = 58,
  kRebindingTime = 59,
  kVendorClass = 60,
  kClientId = 61,
  kEnd = 255,
};

struct Header {
  Operation operation = {};
  uint32_t xid = 0;
  bool broadcast = false;
  KroNetInAddr client_address = 0;
  KroNetInAddr your_address = 0;
  KroNetInAddr server_address = 0;
  KroNetInAddr relay_address = 0;
  KroNetEtherAddr hardware_address = {};
};

// What a host needs to know about its network; 0 for what isn't known.
struct NetworkSettings {
  bool operator==(const NetworkSettings&) const = default;

  KroNetInAddr netmask = 0;
  KroNetInAddr router = 0;
  std::array<KroNetInAddr, 2> dns_servers = {};
};

// In seconds from the answer that grants the lease; 0 for what isn't known.
struct LeaseTimes {
  uint32_t end = 0;
  uint32_t t1 = 0;  // renewal
  uint32_t t2 = 0;  // rebinding
};

struct Message {
  // Without a list, or with one of more than four codes, a client wants everything.
  bool Wants(Option option) const;

  Header header;
  MessageType type = {};
  NetworkSettings settings;
  LeaseTimes times;
  std::optional<KroNetInAddr> requested_address;
  std::optional<KroNetInAddr> server_id;
  std::optional<KroNetEtherAddr> client_id;  // if it is an Ethernet address
  std::optional<std::array<Option, 4>> wanted_options;
};

// Nothing for what is no DHCP message about an Ethernet address, or names no type. An option of a
// wrong length is skipped, one that is cut off ends the message, and of two the later one counts.
std::optional<Message> ReadMessage(std::span<const uint8_t> datagram);

// Has room for the header and all of the options above, with the longest names that a client has.
class MessageWriter {
 public:
  MessageWriter(const Header& header, MessageType type);

  void AddAddresses(Option option, std::initializer_list<KroNetInAddr> addresses);
  void AddSeconds(Option option, uint32_t seconds);
  // With a zero byte after it. An empty text is left out.
  void AddText(Option option, std::string_view text);
  void AddWantedOptions(std::initializer_list<Option> options);
  void AddClientId(const KroNetEtherAddr& address);

  // Ends the options and pads the message to a multiple of 4 bytes, at least 300.
  std::span<const uint8_t> Finish();

 private:
  void BeginOption(Option option, size_t size);
  // The bytes of a value as they lie in memory.
  template <typename T>
  void Put(const T& value);

  std::array<uint8_t, 640> bytes_ = {};
  size_t size_ = 0;
};

// Who says, in an ARP packet of any kind, that an address is theirs.
struct ArpSender {
  KroNetEtherAddr hardware_address;
  KroNetInAddr address;
};
// Nothing unless the packet is whole, and about Ethernet and IPv4.
std::optional<ArpSender> ReadArpSender(std::span<const uint8_t> packet);

}  // namespace net::dhcp
