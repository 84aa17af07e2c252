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

// Has room for a datagram, or for the first 2,048 bytes of a longer one.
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

// What a host needs to know about its network. A field is 0 if it is unknown.
struct NetworkSettings {
  bool operator==(const NetworkSettings&) const = default;

  KroNetInAddr netmask = 0;
  KroNetInAddr router = 0;
  std::array<KroNetInAddr, 2> dns_servers = {};
};

// The times of a lease, in seconds from the answer that has granted it. A field is 0 if it is
// unknown.
struct LeaseTimes {
  uint32_t end = 0;
  uint32_t t1 = 0;  // when the client asks its server to extend the lease
  uint32_t t2 = 0;  // when it begins to ask all servers
};

struct Message {
  // Returns true if the client has asked for this option. If it has sent no list of options, or a
  // list of more than four, this is true for every option.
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

// Reads a message. Returns nothing if the datagram isn't a DHCP message, isn't about an Ethernet
// address, or has no message type. An option of a wrong length is skipped. An option that is cut
// off ends the message. If an option occurs twice, the later one applies.
std::optional<Message> ReadMessage(std::span<const uint8_t> datagram);

// Writes a message. It has room for the header and all options above, even with the longest names
// that a client may have.
class MessageWriter {
 public:
  MessageWriter(const Header& header, MessageType type);

  void AddAddresses(Option option, std::initializer_list<KroNetInAddr> addresses);
  void AddSeconds(Option option, uint32_t seconds);
  // Adds a text and a zero byte. An empty text is left out.
  void AddText(Option option, std::string_view text);
  void AddWantedOptions(std::initializer_list<Option> options);
  void AddClientId(const KroNetEtherAddr& address);

  // Ends the message and returns it. It is padded to a multiple of 4 bytes, and to at least 300.
  std::span<const uint8_t> Finish();

 private:
  void BeginOption(Option option, size_t size);
  // Adds the bytes of a value as they are in memory.
  template <typename T>
  void Put(const T& value);

  std::array<uint8_t, 640> bytes_ = {};
  size_t size_ = 0;
};

// The sender of an ARP packet, which claims the address by sending the packet.
struct ArpSender {
  KroNetEtherAddr hardware_address;
  KroNetInAddr address;
};
// Reads the sender of an ARP packet. Returns nothing if the packet isn't whole, or isn't about
// Ethernet and IPv4.
std::optional<ArpSender> ReadArpSender(std::span<const uint8_t> packet);

}  // namespace net::dhcp
