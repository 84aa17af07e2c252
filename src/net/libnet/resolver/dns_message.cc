// A DNS message. All numbers are big-endian; those in brackets are bits.
//
//   header    id, flags, number of questions, of answers, of authorities, of additions (16 each)
//   question  name, type (16), class (16)
//   record    name, type (16), class (16), time to live (32), size of the data (16), data
//   name      labels, each after a byte with its length, and a zero byte at the end
//
// Instead of its end, a name may have 16 bits of which the top two are set. The others are the
// position in the message at which the name continues.
#include "net/libnet/resolver/dns_message.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "base/byte_reader.h"
#include "base/text.h"
#include "net/libnet/net_error.h"

namespace net::dns {
namespace {

constexpr uint16_t kIsReply = 0x8000;
constexpr uint16_t kOperation = 0x7800;
constexpr uint16_t kIsTruncated = 0x0200;
constexpr uint16_t kRecursionDesired = 0x0100;
constexpr uint16_t kReplyCode = 0x000f;

constexpr uint16_t kInternetClass = 1;
constexpr uint8_t kPointerMark = 0xc0;

struct Header {
  uint16_t id;
  uint16_t flags;
  uint16_t questions;
  uint16_t answers;
  uint16_t authorities;
  uint16_t additions;
};

struct Record {
  Name owner;
  RecordType type;
  uint16_t record_class;
  uint32_t lifetime;
  std::span<const uint8_t> data;
};

// Reads the parts of a message in order. The first failure is remembered, and everything that is
// read after it is meaningless.
class MessageReader {
 public:
  explicit MessageReader(std::span<const uint8_t> message) : message_(message), rest_(message) {}

  Header ReadHeader() { return {Word(), Word(), Word(), Word(), Word(), Word()}; }

  Name ReadQuestion() {
    const Name name = ReadName(&rest_);
    rest_.Block(4);
    return name;
  }

  Record ReadRecord() {
    return {ReadName(&rest_), RecordType{Word()}, Word(), rest_.Big<uint32_t>(),
            rest_.Block(Word())};
  }

  Name NameIn(const Record& record) {
    base::ByteReader data(record.data);
    return ReadName(&data);
  }

  int32_t error() const { return error_ != 0 || rest_.ok() ? error_ : kResolverNoRoom; }

 private:
  uint16_t Word() { return rest_.Big<uint16_t>(); }

  // Leaves `reader` after the name's zero byte or its first pointer.
  Name ReadName(base::ByteReader* reader) {
    Name name;
    base::ByteReader elsewhere({});
    // A name that is as long as its message can only have pointers that lead in a circle.
    for (size_t walked = 0; walked < message_.size();) {
      const auto length = reader->Big<uint8_t>();
      if (length >= kPointerMark) {
        const size_t target = (length - kPointerMark) << 8 | reader->Big<uint8_t>();
        if (!reader->ok() || target >= message_.size()) break;
        elsewhere = base::ByteReader(message_.subspan(target));
        reader = &elsewhere;
        walked += 2;
        continue;
      }
      const std::span<const uint8_t> label = reader->Block(length);
      if (!reader->ok()) break;
      if (label.empty()) return name;
      if (!name.Append({reinterpret_cast<const char*>(label.data()), label.size()})) break;
      walked += length + 1;
    }
    if (error_ == 0) error_ = kResolverBadAnswer;
    return name;
  }

  const std::span<const uint8_t> message_;
  base::ByteReader rest_;
  int32_t error_ = 0;
};

Reply Damaged(int32_t error) {
  return {error == kResolverNoRoom ? Reply::kCutShort : Reply::kUnusable, error};
}

Reply OfReplyCode(int code) {
  switch (code) {
    case 1:
      return {Reply::kDenial, kResolverFormatError};
    case 2:
      return {Reply::kServerFailure, kResolverServerFailure};
    case 3:
      return {Reply::kDenial, kResolverNoSuchName};
    case 4:
      return {Reply::kServerFailure, kResolverNotImplemented};
    case 5:
      return {Reply::kServerFailure, kResolverRefused};
    default:
      return {Reply::kUnusable, kResolverBadAnswer};
  }
}

Reply AnswerIn(const Record& record, MessageReader* reader) {
  Reply reply = {Reply::kAnswer};
  if (record.type == RecordType::kHostName) {
    reply.host = reader->NameIn(record);
    return reader->error() == 0 ? reply : Damaged(reader->error());
  }
  KroNetInAddr address;
  if (record.data.size() != sizeof address) return Damaged(kResolverBadAnswer);
  memcpy(&address, record.data.data(), sizeof address);
  reply.addresses.Add(address);
  return reply;
}

// Adds the other addresses of the same host. Errors in the rest of the message don't affect the
// answer.
Reply WithOtherAddresses(Reply answer, const Name& host, MessageReader* reader, int count) {
  for (int i = 0; i < count; ++i) {
    const Record record = reader->ReadRecord();
    if (reader->error() != 0) break;
    if (record.type != RecordType::kAddress || record.owner != host ||
        record.record_class != kInternetClass) {
      continue;
    }
    const Reply other = AnswerIn(record, reader);
    if (other.kind == Reply::kAnswer) answer.addresses.Add(other.addresses.current());
  }
  return answer;
}

// Follows the aliases from the question's name on, in the order in which the reply has them.
Reply ReadAnswers(MessageReader* reader, int count, const Question& question) {
  Name name = question.name;
  for (int i = 0; i < count && reader->error() == 0; ++i) {
    const Record record = reader->ReadRecord();
    if (reader->error() != 0 || record.owner != name || record.record_class != kInternetClass) {
      continue;
    }
    if (record.type == question.type) {
      Reply answer = AnswerIn(record, reader);
      if (answer.kind != Reply::kAnswer || record.type != RecordType::kAddress) return answer;
      answer.addresses.set_host(question.name.text());
      return WithOtherAddresses(answer, name, reader, count - i - 1);
    }
    if (record.type == RecordType::kAddress || record.type == RecordType::kHostName) {
      return Damaged(kResolverBadAnswer);
    }
    if (record.type == RecordType::kAlias) name = reader->NameIn(record);
  }
  if (reader->error() != 0) return Damaged(reader->error());
  return {Reply::kUnusable, kResolverNoRecord};
}

}  // namespace

Query::Query(const Question& question, Transport transport) {
  const bool with_options = transport == Transport::kTcp;
  Put16(question.id);
  Put16(kRecursionDesired);
  for (int count : {1, 0, 0, with_options ? 1 : 0}) Put16(count);
  for (std::string_view rest = question.name.text(); !rest.empty();) {
    const std::string_view label = base::TakeUntil(&rest, '.');
    Put8(label.size());
    for (char c : label) Put8(static_cast<uint8_t>(c));
  }
  Put8(0);
  Put16(static_cast<uint16_t>(question.type));
  Put16(kInternetClass);
  if (!with_options) return;

  // The options record: an empty name, the largest size of a reply in place of the class, no flags
  // and no data.
  Put8(0);
  Put16(static_cast<uint16_t>(RecordType::kOptions));
  Put16(kLargestMessage);
  for (int i = 0; i < 3; ++i) Put16(0);
}

void Query::Put8(size_t number) { bytes_[size_++] = static_cast<uint8_t>(number); }

void Query::Put16(size_t number) {
  Put8(number >> 8);
  Put8(number);
}

Reply ReadReply(std::span<const uint8_t> message, const Question& question, Transport transport) {
  MessageReader reader(message);
  const Header header = reader.ReadHeader();
  if (reader.error() != 0) return {Reply::kUnusable, reader.error()};
  if (transport != Transport::kTcp && header.id != question.id) {
    return {Reply::kUnusable, kResolverTimedOut};
  }
  if ((header.flags & (kIsReply | kOperation)) != kIsReply || header.questions != 1) {
    return Damaged(kResolverBadAnswer);
  }
  if ((header.flags & kReplyCode) != 0) return OfReplyCode(header.flags & kReplyCode);
  if ((header.flags & kIsTruncated) != 0 && transport != Transport::kUdpOnly) {
    return {Reply::kTruncated, kResolverBadAnswer};
  }
  const Name asked = reader.ReadQuestion();
  if (reader.error() != 0) return Damaged(reader.error());
  if (asked != question.name) return Damaged(kResolverBadAnswer);
  return ReadAnswers(&reader, header.answers, question);
}

uint32_t Lifetime(std::span<const uint8_t> message) {
  MessageReader reader(message);
  const Header header = reader.ReadHeader();
  for (int i = 0; i < header.questions && reader.error() == 0; ++i) reader.ReadQuestion();
  uint32_t shortest = std::numeric_limits<uint32_t>::max();
  const int records = header.answers + header.authorities + header.additions;
  for (int i = 0; i < records && reader.error() == 0; ++i) {
    const uint32_t lifetime = reader.ReadRecord().lifetime;
    // The number has a sign (RFC 2181), and a negative one is treated as 0.
    shortest = std::min(shortest, lifetime >> 31 != 0 ? 0 : lifetime);
  }
  return reader.error() == 0 ? shortest : 0;
}

void Readdress(std::span<uint8_t> message, uint16_t id) {
  message[0] = static_cast<uint8_t>(id >> 8);
  message[1] = static_cast<uint8_t>(id);
  message[2] &= static_cast<uint8_t>(~(kIsTruncated >> 8));
}

}  // namespace net::dns
