#include "net/dhcp/message.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "base/byte_reader.h"

namespace net::dhcp {
namespace {

constexpr uint8_t kEthernet = 1;
constexpr uint8_t kEtherAddrSize = sizeof(KroNetEtherAddr);
constexpr uint16_t kBroadcastFlag = 0x8000;
// How many unused bytes follow the hardware address: the rest of its field, the server's name and
// the boot file.
constexpr size_t kUnusedSize = 10 + 64 + 128;
constexpr uint32_t kMagicCookie = 0x63825363;
// The header with the magic cookie, the option with the message's type, and the end.
constexpr size_t kShortestMessage = 244;
// Relays and servers that are older than DHCP accept nothing shorter.
constexpr size_t kShortestSent = 300;

KroNetInAddr ReadAddress(base::ByteReader& reader) { return kroNetHtonl(reader.Big<uint32_t>()); }

KroNetEtherAddr ReadEtherAddr(base::ByteReader& reader) {
  KroNetEtherAddr address = {};
  std::ranges::copy(reader.Block(kEtherAddrSize), address.bytes);
  return address;
}

bool ReadHeader(base::ByteReader& reader, Header& header) {
  header.operation = Operation{reader.Big<uint8_t>()};
  if (reader.Big<uint8_t>() != kEthernet || reader.Big<uint8_t>() != kEtherAddrSize) return false;
  reader.Block(1);
  header.xid = reader.Big<uint32_t>();
  reader.Block(2);
  header.broadcast = (reader.Big<uint16_t>() & kBroadcastFlag) != 0;
  header.client_address = ReadAddress(reader);
  header.your_address = ReadAddress(reader);
  header.server_address = ReadAddress(reader);
  header.relay_address = ReadAddress(reader);
  header.hardware_address = ReadEtherAddr(reader);
  reader.Block(kUnusedSize);
  return reader.Big<uint32_t>() == kMagicCookie;
}

void ReadOption(Option option, base::ByteReader value, Message& message) {
  const size_t size = value.left();
  switch (option) {
    case Option::kNetmask:
      if (size == 4) message.settings.netmask = ReadAddress(value);
      break;
    case Option::kRouter:
      if (size >= 4) message.settings.router = ReadAddress(value);
      break;
    case Option::kDnsServers:
      if (size < 4) break;
      message.settings.dns_servers = {};
      // Some routers send 0.0.0.0 in place of a server that they don't have.
      for (KroNetInAddr& server : message.settings.dns_servers) {
        while (server == 0 && value.left() >= 4) server = ReadAddress(value);
      }
      break;
    case Option::kRequestedAddress:
      if (size == 4) message.requested_address = ReadAddress(value);
      break;
    case Option::kServerId:
      if (size == 4) message.server_id = ReadAddress(value);
      break;
    case Option::kLeaseTime:
      if (size == 4) message.times.end = value.Big<uint32_t>();
      break;
    case Option::kRenewalTime:
      if (size == 4) message.times.t1 = value.Big<uint32_t>();
      break;
    case Option::kRebindingTime:
      if (size == 4) message.times.t2 = value.Big<uint32_t>();
      break;
    case Option::kMessageType:
      if (size == 1) message.type = MessageType{value.Big<uint8_t>()};
      break;
    case Option::kWantedOptions:
      if (size > 4) break;
      message.wanted_options = std::array<Option, 4>{};
      for (Option& wanted : *message.wanted_options) wanted = Option{value.Big<uint8_t>()};
      break;
    case Option::kClientId:
      if (size == 1 + kEtherAddrSize && value.Big<uint8_t>() == kEthernet) {
        message.client_id = ReadEtherAddr(value);
      }
      break;
    default:
      break;
  }
}

}  // namespace

bool Message::Wants(Option option) const {
  return !wanted_options || std::ranges::find(*wanted_options, option) != wanted_options->end();
}

std::optional<Message> ReadMessage(std::span<const uint8_t> datagram) {
  base::ByteReader reader(datagram);
  Message message;
  if (datagram.size() < kShortestMessage || !ReadHeader(reader, message.header)) return {};
  while (reader.left() > 0) {
    const Option option{reader.Big<uint8_t>()};
    if (option == Option::kEnd) break;
    if (option == Option::kPadding) continue;
    const std::span<const uint8_t> value = reader.Block(reader.Big<uint8_t>());
    if (!reader.ok()) break;
    ReadOption(option, base::ByteReader(value), message);
  }
  if (message.type == MessageType{}) return {};
  return message;
}

std::optional<ArpSender> ReadArpSender(std::span<const uint8_t> packet) {
  constexpr uint16_t kIpv4 = 0x0800;
  base::ByteReader reader(packet);
  if (reader.Big<uint16_t>() != kEthernet || reader.Big<uint16_t>() != kIpv4 ||
      reader.Big<uint8_t>() != kEtherAddrSize || reader.Big<uint8_t>() != sizeof(KroNetInAddr)) {
    return {};
  }
  reader.Block(2);
  const ArpSender sender = {ReadEtherAddr(reader), ReadAddress(reader)};
  reader.Block(kEtherAddrSize + sizeof(KroNetInAddr));
  if (!reader.ok()) return {};
  return sender;
}

template <typename T>
void MessageWriter::Put(const T& value) {
  if (sizeof value > bytes_.size() - size_) abort();
  memcpy(&bytes_[size_], &value, sizeof value);
  size_ += sizeof value;
}

MessageWriter::MessageWriter(const Header& header, MessageType type) {
  Put(header.operation);
  Put(kEthernet);
  Put(kEtherAddrSize);
  Put(uint8_t{0});
  Put(kroNetHtonl(header.xid));
  Put(uint16_t{0});
  Put(kroNetHtons(header.broadcast ? kBroadcastFlag : 0));
  Put(header.client_address);
  Put(header.your_address);
  Put(header.server_address);
  Put(header.relay_address);
  Put(header.hardware_address);
  size_ += kUnusedSize;
  Put(kroNetHtonl(kMagicCookie));
  BeginOption(Option::kMessageType, sizeof type);
  Put(type);
}

void MessageWriter::AddAddresses(Option option, std::initializer_list<KroNetInAddr> addresses) {
  BeginOption(option, addresses.size() * sizeof(KroNetInAddr));
  for (const KroNetInAddr address : addresses) Put(address);
}

void MessageWriter::AddSeconds(Option option, uint32_t seconds) {
  BeginOption(option, sizeof seconds);
  Put(kroNetHtonl(seconds));
}

void MessageWriter::AddText(Option option, std::string_view text) {
  if (text.empty()) return;
  BeginOption(option, text.size() + 1);
  for (const char c : text) Put(c);
  Put('\0');
}

void MessageWriter::AddWantedOptions(std::initializer_list<Option> options) {
  BeginOption(Option::kWantedOptions, options.size());
  for (const Option option : options) Put(option);
}

void MessageWriter::AddClientId(const KroNetEtherAddr& address) {
  BeginOption(Option::kClientId, 1 + sizeof address);
  Put(kEthernet);
  Put(address);
}

std::span<const uint8_t> MessageWriter::Finish() {
  Put(Option::kEnd);
  return std::span(bytes_).first(std::max((size_ + 3) / 4 * 4, kShortestSent));
}

void MessageWriter::BeginOption(Option option, size_t size) {
  Put(option);
  Put(static_cast<uint8_t>(size));
}

}  // namespace net::dhcp
