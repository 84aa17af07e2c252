#include "yn/auth/ticket.h"

#include "base/text.h"
#include "support/code.h"

namespace {

using std::string;

constexpr uint32_t kMalformed = 0x80550603;

string Big(uint64_t value, int size) {
  string bytes;
  while (size-- > 0) bytes += static_cast<char>(value >> 8 * size);
  return bytes;
}

string Atom(uint16_t type, const string& value, int length_size = 2) {
  return Big(type, 2) + Big(value.size(), length_size) + value;
}

// Returns a ticket's parameters from the first to the expiry.
string Times() {
  return Atom(8, string(20, '\0')) + Atom(1, Big(1, 4)) + Atom(7, Big(0x174876e8000, 8)) +
         Atom(7, Big(0x18bcfe56800, 8));
}

// Returns a ticket's parameters from the first to the prefix of entitlement ids.
string Identity(const string& prefix = "PRE") {
  return Times() + Atom(2, Big(44, 8)) + Atom(4, "Alice_0123456789x") + Atom(8, "gb") +
         Atom(4, string(300, 't')) + Atom(8, prefix);
}

string Rest() { return Atom(1, Big(99, 4)) + Atom(7, Big(1010, 8)); }

string Params(const string& prefix = "PRE") {
  return Identity(prefix) + Atom(0x3011, Big(1990 << 16 | 7 << 8 | 5, 4)) + Rest();
}

string Ticket(uint16_t version, const string& body, const string& after = "") {
  const int length_size = version >= 0x4000 ? 4 : 2;
  return Big(version, 2) + Big(0, 2) +
         Atom(0, Atom(0x3000, body, length_size) + after, length_size);
}

const string kLongId(32, 'L');

// Returns two entitlements: "PRE-one" with two values, and one with the longest id and a second
// time.
string Entries() {
  return "\x43one" + Big(1, 8) + Big(3, 4) + Big(4, 4) + "\xa0" + kLongId + Big(5, 8) + Big(6, 8);
}

string Ticket21() {
  const auto times = [](int a, int b) { return Atom(7, Big(a, 8)) + Atom(7, Big(b, 8)); };
  const auto number = [](int value) { return Atom(1, Big(value, 4)); };
  return Ticket(0x2101, Identity() + Rest() +
                            Atom(0x3001, Atom(8, "PRE-one") + times(1, 0) + number(1) + number(3) +
                                             number(4)) +
                            Atom(0x3001, Atom(8, kLongId) + times(5, 6) + number(2)));
}
string Ticket30() { return Ticket(0x3100, Params() + Atom(0x3010, Entries())); }
string Ticket40() {
  return Ticket(0x4100, Params() + Atom(0x3010, Entries(), 4) + Atom(0x3012, "mini"),
                Atom(0x3002, Atom(8, "thirteen") + Atom(8, "fourteen")));
}

uint32_t Param(const string& ticket, int32_t number, KroYnTicketParam& value) {
  return Code(kroYnTicketParserGetParam(ticket.data(), ticket.size(), number, &value));
}

uint32_t Count(const string& ticket) {
  return Code(kroYnTicketParserGetEntitlementIdList(ticket.data(), ticket.size(), nullptr, 0));
}

TEST(TicketTest, TheExpiryNeedsEveryByteUpToItsEnd) {
  const string ticket = Big(0x310000000000003c, 8) + Big(0x30000038, 4) + Times();
  KroRtcTick expiry = 0;
  for (size_t size = 4; size < ticket.size(); ++size) {
    const std::vector<char> cut(ticket.begin(), ticket.begin() + size);
    EXPECT_EQ(Code(kroYnTicketParserGetExpireTime(cut.data(), size, &expiry)), kMalformed) << size;
  }
  EXPECT_EQ(expiry, 0u);
  EXPECT_EQ(kroYnTicketParserGetExpireTime(ticket.data(), ticket.size(), &expiry), 0);
  EXPECT_EQ(expiry, 63835596800000000u);
}

TEST(TicketTest, EachVersionHasItsParameters) {
  KroYnTicketParam value;
  for (const string& ticket : {Ticket21(), Ticket30(), Ticket40()}) {
    const int major = ticket[0] >> 4;
    SCOPED_TRACE(major);
    EXPECT_EQ(Param(ticket, 4, value), 0u);
    EXPECT_EQ(value.u64, 44u);
    EXPECT_EQ(Param(ticket, 7, value), 0u);
    EXPECT_EQ(value.data, string(255, 't'));
    EXPECT_EQ(Param(ticket, 9, value), 0u);
    EXPECT_EQ(value.u32, 99u);
    EXPECT_EQ(Param(ticket, 10, value), 0u);
    EXPECT_EQ(value.u64, 1010u);
    KroYnOnlineId id = {{}, 'x', {}};
    EXPECT_EQ(kroYnTicketParserGetOnlineId(ticket.data(), ticket.size(), &id), 0);
    EXPECT_EQ(base::FieldText(id.data), "Alice_0123456789");
    EXPECT_EQ(id.term, 0);

    EXPECT_EQ(Param(ticket, 11, value), major == 2 ? 0x8055a502 : 0);
    EXPECT_EQ(Param(ticket, 13, value), major < 4 ? 0x8055a502 : 0);
    for (const int number : {-1, 12, 15}) EXPECT_EQ(Param(ticket, number, value), 0x8055a502);
  }
  Param(Ticket30(), 11, value);
  EXPECT_THAT(value.date, testing::FieldsAre(1990, 7, 5));
  Param(Ticket40(), 14, value);
  EXPECT_STREQ(value.data, "fourteen");
  EXPECT_EQ(Param(Ticket(0x2100, Params()), 0, value), 0x8055a501);

  const string short_body = Ticket(0x4100, Times() + Atom(0x3010, "", 4), Atom(8, "13"));
  EXPECT_EQ(Param(short_body, 4, value), 0x8055a502);
  EXPECT_EQ(Param(short_body, 13, value), 0u);
  EXPECT_EQ(Param(short_body, 14, value), 0x8055a502);
}

TEST(TicketTest, EntitlementsAreListedAndFound) {
  for (const string& ticket : {Ticket21(), Ticket30(), Ticket40()}) {
    SCOPED_TRACE(ticket[0] >> 4);
    KroYnEntitlementId ids[2] = {{}, {"untouched"}};
    EXPECT_EQ(kroYnTicketParserGetEntitlementIdList(ticket.data(), ticket.size(), ids, 1), 2);
    EXPECT_STREQ(ids[0].text, "PRE-one");
    EXPECT_STREQ(ids[1].text, "untouched");

    KroYnEntitlement found;
    const auto find = [&](auto call, const char* id) {
      return Code(call(ticket.data(), ticket.size(), id, &found));
    };
    EXPECT_EQ(find(kroYnTicketParserGetEntitlementById, "PRE-on"), 0x8055a503);
    ASSERT_EQ(find(kroYnTicketParserGetEntitlementById, "PRE-one"), 0u);
    EXPECT_THAT(found, testing::FieldsAre(testing::_, 1, 0, 1, 3, 4));
    ASSERT_EQ(find(kroYnTicketParserGetEntitlementByIdPrefix, "LL"), 0u);
    EXPECT_THAT(found, testing::FieldsAre(testing::_, 5, 6, 2, 0, 0));
    EXPECT_EQ(base::FieldText(found.id.text), ticket[0] == 0x21 ? kLongId : "LL");
  }
  EXPECT_EQ(Count(Ticket(0x4100, Params() + Atom(0x3010, "", 4))), 0u);
}

TEST(TicketTest, OnlyVersionFourHasAMiniTicket) {
  uint8_t mini[4];
  uint32_t length;
  const auto get = [&](const string& ticket) {
    return Code(kroYnTicketParserGetMiniTicket(ticket.data(), ticket.size(), mini, &length));
  };
  ASSERT_EQ(get(Ticket40()), 0u);
  EXPECT_EQ(string(mini, mini + length), "mini");
  EXPECT_EQ(get(Ticket30()), 0x8055a501);
  EXPECT_EQ(get(Ticket(0x4100, Params())), kMalformed);
}

TEST(TicketTest, LengthsThatLieAreRefused) {
  KroYnTicketParam value;
  const string empty_time = Times().substr(0, Times().size() - 12) + Atom(7, "");
  EXPECT_EQ(Param(Ticket(0x3100, empty_time), 3, value), kMalformed);
  EXPECT_EQ(Param(Ticket(0x4100, empty_time), 3, value), kMalformed);
  EXPECT_EQ(Count(Ticket(0x4100, Params() + Big(0x3010, 2) + Big(0xfffffffa, 4))), kMalformed);
  EXPECT_EQ(Count(Ticket(0x3100, Params() + Atom(0x3010, Entries().substr(0, 19)), "more")),
            kMalformed);
  const auto with_suffix = [](const string& suffix) {
    const string entry = Big(suffix.size(), 1) + suffix + Big(0, 8);
    return Count(Ticket(0x3100, Params(string(24, 'p')) + Atom(0x3010, entry)));
  };
  EXPECT_EQ(with_suffix("123456"), 1u);
  EXPECT_EQ(with_suffix("1234567"), kMalformed);
}

// The address sanitizer notices if the parser reads outside the ticket.
TEST(TicketTest, NoDamageLeadsOutsideTheTicket) {
  std::minstd_rand random;
  for (const string& ticket : {Ticket21(), Ticket30(), Ticket40()}) {
    for (int round = 0; round < 1000; ++round) {
      std::vector<char> bytes(ticket.begin(), ticket.end() - (round % 2) * (random() % 100));
      bytes[random() % bytes.size()] = static_cast<char>(random());
      KroYnTicketParam value;
      KroYnEntitlement found;
      std::vector<uint8_t> mini(bytes.size());
      uint32_t length = 0;
      kroYnTicketParserGetParam(bytes.data(), bytes.size(), round % 15, &value);
      kroYnTicketParserGetEntitlementByIdPrefix(bytes.data(), bytes.size(), "L", &found);
      kroYnTicketParserGetMiniTicket(bytes.data(), bytes.size(), mini.data(), &length);
      ASSERT_LT(length, bytes.size());
    }
  }
}

}  // namespace
