// A ticket begins with four bytes for its version: the major number is the high half of the first
// byte, and the minor number is the second byte. Then comes a tree of atoms. All numbers are
// big-endian.
//
//   atom     type:16  length:16  value      with version 4.0, length:32 for kTicket, kBody, kList
//
//   kTicket { kBody { parameters in the order of kParams; entitlements } ... }
//
// In version 2.1 each entitlement is a container:
//
//   kEntitlement { id:kBinary  time1:kTime  time2:kTime  kind:kU32  [value1:kU32  value2:kU32] }
//
// In later versions, all entitlements are in one kList, without gaps:
//
//   kind:2  has_time2:1  id_length:5  id  time1:64  [time2:64]  [value1:32  value2:32]
//
// The two values are there only if the kind is 1. An id_length of 0 stands for 32. An id of up to 8
// bytes is only the end of the whole id, which is made of parameter 8, "-", and those bytes.
#include "yn/auth/ticket.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <span>

#include "base/any_null.h"
#include "base/byte_reader.h"
#include "base/byte_writer.h"
#include "base/bytes.h"
#include "base/text.h"
#include "system/rtc/ticks.h"

namespace {

using Bytes = std::span<const uint8_t>;

constexpr int32_t kMalformed = KRO_YN_TICKET_ERROR_MALFORMED;

enum Type : uint16_t {
  kTicket = 0x0000,
  kU32 = 0x0001,
  kU64 = 0x0002,
  kText = 0x0004,
  kTime = 0x0007,
  kBinary = 0x0008,
  kBody = 0x3000,
  kEntitlement = 0x3001,
  kList = 0x3010,
  kDate = 0x3011,
  kMiniTicket = 0x3012,
};

enum Param : int32_t {
  kIssuedTime = 2,
  kExpireTime = 3,
  kOnlineId = 5,
  kIdPrefix = 8,
  kPackedDate = 11,  // not in version 2.1
  kFirstAfterBody = 13,
  kSecondAfterBody = 14,
};

constexpr struct {
  int32_t number;
  Type type;
} kParams[] = {{0, kBinary}, {1, kU32},  {2, kTime},   {3, kTime},  {4, kU64}, {5, kText},
               {6, kBinary}, {7, kText}, {8, kBinary}, {11, kDate}, {9, kU32}, {10, kTime}};

enum class Version { k21, k30, k40 };

struct Atom {
  uint16_t type;
  Bytes value;  // empty for a container
};

// Reads the atoms of a ticket in the order in which they begin.
class Cursor {
 public:
  Cursor(Bytes ticket, Version version) : in_(ticket.subspan(4)), wide_(version == Version::k40) {}

  // Returns the next atom, or nothing at the end. It also returns nothing if the atom reaches
  // beyond the ticket, and then broken() is true.
  std::optional<Atom> Next() {
    if (in_.left() < 4) return std::nullopt;
    const uint16_t type = in_.Big<uint16_t>();
    const bool long_header = wide_ && (type == kTicket || type == kBody || type == kList);
    const uint32_t length = long_header ? in_.Big<uint32_t>() : in_.Big<uint16_t>();
    const bool container = (type == 0 || type > 0x0fff) && (type & 0xf010) != kList;
    // The length of a container is tested only in version 4.0.
    broken_ = !in_.ok() || (length > in_.left() && (wide_ || !container));
    if (broken_) return std::nullopt;
    return Atom{type, in_.Block(container ? 0 : length)};
  }

  std::optional<Atom> Seek(Type type) {
    std::optional<Atom> atom;
    while ((atom = Next()) && atom->type != type) continue;
    return atom;
  }

  bool broken() const { return broken_; }

 private:
  base::ByteReader in_;
  const bool wide_;
  bool broken_ = false;
};

// Decodes an atom. Returns false unless it is there, has that type, and is long enough for it.
bool Decode(const std::optional<Atom>& atom, Type type, KroYnTicketParam& value) {
  if (!atom || atom->type != type) return false;
  value = {};
  base::ByteReader in(atom->value);
  if (type == kU32) {
    value.u32 = in.Big<uint32_t>();
  } else if (type == kU64 || type == kTime) {
    value.u64 = in.Big<uint64_t>();
  } else if (type == kDate) {
    value.date = {in.Big<uint16_t>(), in.Big<uint8_t>(), in.Big<uint8_t>()};
  } else {
    base::AsText(atom->value).copy(value.data, sizeof value.data - 1);
  }
  return in.ok();
}

struct Ticket {
  Cursor Begin() const { return {bytes, version}; }

  Bytes bytes;
  Version version;
};

int32_t WithTicket(const void* data, uint32_t size, auto work) {
  if (data == nullptr || size < 4) return KRO_YN_ERROR_INVALID_ARGUMENT;
  const Bytes bytes(static_cast<const uint8_t*>(data), size);
  const int major = bytes[0] >> 4, minor = bytes[1];
  if (major == 2 && minor == 1) return work(Ticket{bytes, Version::k21});
  if (major == 3 && minor == 0) return work(Ticket{bytes, Version::k30});
  if (major == 4 && minor == 0) return work(Ticket{bytes, Version::k40});
  return KRO_YN_TICKET_ERROR_VERSION;
}

int32_t ReadParam(const Ticket& ticket, int32_t wanted, KroYnTicketParam& value) {
  const bool is_21 = ticket.version == Version::k21, is_40 = ticket.version == Version::k40;
  const bool after_body = is_40 && (wanted == kFirstAfterBody || wanted == kSecondAfterBody);
  if (!after_body && (wanted < 0 || wanted > kPackedDate || (is_21 && wanted == kPackedDate))) {
    return KRO_YN_TICKET_ERROR_NO_SUCH_PARAM;
  }
  Cursor cursor = ticket.Begin();
  if (!cursor.Seek(kBody)) return kMalformed;
  for (const auto& [number, type] : kParams) {
    if (is_21 && number == kPackedDate) continue;
    const std::optional<Atom> atom = cursor.Next();
    if (is_40 && atom && atom->type == kList) break;  // a body may end early
    if (!Decode(atom, type, value)) return kMalformed;
    if (number == wanted) return 0;
  }
  std::optional<Atom> atom = after_body ? cursor.Seek(kBinary) : std::nullopt;
  if (atom && wanted == kSecondAfterBody) atom = cursor.Next();
  if (!atom && !cursor.broken()) return KRO_YN_TICKET_ERROR_NO_SUCH_PARAM;
  return Decode(atom, kBinary, value) ? 0 : kMalformed;
}

int32_t ReadTime(const void* ticket, uint32_t size, Param param, KroRtcTick* time) {
  if (time == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  KroYnTicketParam value;
  const int32_t result = kroYnTicketParserGetParam(ticket, size, param, &value);
  if (result >= 0) kroYnTicketParserYnTime2KroRtcTick(time, value.u64);
  return result;
}

// Reads what follows the id in an entitlement of version 2.1.
bool ReadFields(Cursor& cursor, KroYnEntitlement& entitlement) {
  const auto read = [&](Type type, auto& field) {
    KroYnTicketParam value;
    if (!Decode(cursor.Next(), type, value)) return false;
    field = type == kTime ? value.u64 : value.u32;
    return true;
  };
  return read(kTime, entitlement.time1) && read(kTime, entitlement.time2) &&
         read(kU32, entitlement.kind) &&
         (entitlement.kind != 1 ||
          (read(kU32, entitlement.value1) && read(kU32, entitlement.value2)));
}

bool ReadListEntry(base::ByteReader& in, std::string_view prefix, KroYnEntitlement& entitlement) {
  const uint8_t flags = in.Big<uint8_t>();
  const size_t id_length = (flags & 0x1f) == 0 ? 32 : flags & 0x1f;
  const bool is_suffix = id_length <= 8;
  base::ByteWriter id(entitlement.id.text);
  if (is_suffix) id.Text(prefix, "-");
  id.Block(in.Block(id_length));
  if (is_suffix) id.Zeros(1);
  entitlement.kind = flags >> 6;
  entitlement.time1 = in.Big<uint64_t>();
  if (flags & 0x20) entitlement.time2 = in.Big<uint64_t>();
  if (entitlement.kind == 1) {
    entitlement.value1 = in.Big<uint32_t>();
    entitlement.value2 = in.Big<uint32_t>();
  }
  return in.ok() && id.ok();
}

// Finds the first entitlement for which `is_wanted(id)` returns true, and stores it in
// `entitlement`. While `is_wanted` runs, `entitlement` already has the id. Returns
// KRO_YN_TICKET_ERROR_NO_SUCH_ENTITLEMENT if there is none.
int32_t Search(const Ticket& ticket, KroYnEntitlement& entitlement, auto is_wanted) {
  Cursor cursor = ticket.Begin();
  KroYnTicketParam text;
  if (ticket.version == Version::k21) {
    while (cursor.Seek(kEntitlement)) {
      if (!Decode(cursor.Next(), kBinary, text)) return kMalformed;
      entitlement = {};
      memcpy(entitlement.id.text, text.data, sizeof entitlement.id.text);
      if (is_wanted(text.data)) return ReadFields(cursor, entitlement) ? 0 : kMalformed;
    }
    return cursor.broken() ? kMalformed : KRO_YN_TICKET_ERROR_NO_SUCH_ENTITLEMENT;
  }
  if (const int32_t result = ReadParam(ticket, kIdPrefix, text); result < 0) return result;
  const std::optional<Atom> list = cursor.Seek(kList);
  if (!list) return kMalformed;
  for (base::ByteReader in(list->value); in.left() != 0;) {
    entitlement = {};
    if (!ReadListEntry(in, text.data, entitlement)) return kMalformed;
    if (is_wanted(base::FieldText(entitlement.id.text))) return 0;
  }
  return KRO_YN_TICKET_ERROR_NO_SUCH_ENTITLEMENT;
}

enum class Match { kWhole, kPrefix };

int32_t FindEntitlement(const void* data, uint32_t size, const char* id, Match match,
                        KroYnEntitlement* found) {
  if (id == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  return WithTicket(data, size, [&](const Ticket& ticket) {
    const std::string_view wanted = id;
    const bool in_list = ticket.version != Version::k21;
    if (in_list && wanted.size() + (match == Match::kWhole) > sizeof(KroYnEntitlementId)) {
      return KRO_YN_ERROR_INVALID_ARGUMENT;
    }
    KroYnEntitlement entitlement;
    const int32_t result = Search(ticket, entitlement, [&](std::string_view its_id) {
      return match == Match::kWhole ? its_id == wanted : its_id.starts_with(wanted);
    });
    if (result < 0 || found == nullptr) return result;
    *found = entitlement;
    if (in_list) base::CopyPadded(found->id.text, wanted);
    return 0;
  });
}

}  // namespace

int32_t kroYnTicketParserGetParam(const void* ticket, uint32_t size, int32_t param,
                                  KroYnTicketParam* value) {
  if (value == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  *value = {};
  return WithTicket(ticket, size, [&](const Ticket& it) { return ReadParam(it, param, *value); });
}

int32_t kroYnTicketParserGetIssuedTime(const void* ticket, uint32_t size, KroRtcTick* time) {
  return ReadTime(ticket, size, kIssuedTime, time);
}

int32_t kroYnTicketParserGetExpireTime(const void* ticket, uint32_t size, KroRtcTick* time) {
  return ReadTime(ticket, size, kExpireTime, time);
}

int32_t kroYnTicketParserGetOnlineId(const void* ticket, uint32_t size, KroYnOnlineId* online_id) {
  if (online_id == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  KroYnTicketParam value;
  const int32_t result = kroYnTicketParserGetParam(ticket, size, kOnlineId, &value);
  if (result < 0) return result;
  memcpy(online_id->data, value.data, sizeof online_id->data);
  online_id->term = '\0';
  return 0;
}

KroRtcTick* kroYnTicketParserYnTime2KroRtcTick(KroRtcTick* tick, uint64_t milliseconds) {
  *tick = rtc::kYear1970 + milliseconds * 1000;
  return tick;
}

int32_t kroYnTicketParserGetEntitlementIdList(const void* ticket, uint32_t size,
                                              KroYnEntitlementId* ids, uint32_t max_count) {
  return WithTicket(ticket, size, [&](const Ticket& it) {
    uint32_t count = 0;
    KroYnEntitlement entitlement;
    const int32_t result = Search(it, entitlement, [&](std::string_view) {
      if (ids != nullptr && count < max_count) ids[count] = entitlement.id;
      ++count;
      return false;
    });
    return result == KRO_YN_TICKET_ERROR_NO_SUCH_ENTITLEMENT ? static_cast<int32_t>(count) : result;
  });
}

int32_t kroYnTicketParserGetEntitlementById(const void* ticket, uint32_t size, const char* id,
                                            KroYnEntitlement* entitlement) {
  return FindEntitlement(ticket, size, id, Match::kWhole, entitlement);
}

int32_t kroYnTicketParserGetEntitlementByIdPrefix(const void* ticket, uint32_t size,
                                                  const char* prefix,
                                                  KroYnEntitlement* entitlement) {
  return FindEntitlement(ticket, size, prefix, Match::kPrefix, entitlement);
}

int32_t kroYnTicketParserGetMiniTicket(const void* ticket, uint32_t size, uint8_t* buffer,
                                       uint32_t* length) {
  if (base::AnyNull(ticket, buffer, length) || size < 4) return KRO_YN_ERROR_INVALID_ARGUMENT;
  const Bytes bytes(static_cast<const uint8_t*>(ticket), size);
  if (bytes[0] >> 4 < 4) return KRO_YN_TICKET_ERROR_VERSION;
  const std::optional<Atom> atom = Cursor(bytes, Version::k40).Seek(kMiniTicket);
  if (!atom) return kMalformed;
  std::ranges::copy(atom->value, buffer);
  *length = atom->value.size();
  return 0;
}
