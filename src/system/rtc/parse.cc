// Reads dates as servers write them. The text may end anywhere: a missing character is treated like
// a wrong one.
#include <algorithm>
#include <optional>
#include <span>

#include "base/text.h"
#include "system/rtc/names.h"
#include "system/rtc/ticks.h"

namespace {

struct ZonedDate {
  KroRtcDateTime date;
  int32_t offset;
};

// Reads the pieces of a date one after the other. If a piece is missing, the reader remembers that
// and continues. A function can therefore read a whole date without checks, and call ok() at the
// end.
class Reader {
 public:
  // What the functions return for a number that is missing. No field of a valid date has this
  // value.
  static constexpr uint16_t kNotDigits = UINT16_MAX;

  explicit Reader(std::string_view text) : rest_(text) {}

  std::string_view rest() const { return rest_; }
  bool ok() const { return ok_; }
  void Fail() { ok_ = false; }

  // Skips the next character if it is one of `characters`. Returns false otherwise.
  bool Skip(std::string_view characters) {
    if (rest_.empty() || characters.find(rest_.front()) == characters.npos) return false;
    rest_.remove_prefix(1);
    return true;
  }
  void Expect(std::string_view characters) {
    if (!Skip(characters)) Fail();
  }
  void SkipBlanks() {
    while (Skip(" \t")) continue;
  }

  bool HasDigits(size_t count) const {
    const std::string_view digits = rest_.substr(0, count);
    return digits.size() == count &&
           std::all_of(digits.begin(), digits.end(), [](char c) { return c >= '0' && c <= '9'; });
  }

  // Reads a number of `count` digits. Skips `count` characters even if they aren't digits.
  uint16_t Digits(size_t count) {
    const bool good = HasDigits(count);
    const std::string_view digits = rest_.substr(0, count);
    rest_.remove_prefix(digits.size());
    if (!good) {
      Fail();
      return kNotDigits;
    }
    int32_t number = 0;
    for (char c : digits) number = 10 * number + (c - '0');
    return static_cast<uint16_t>(number);
  }

  // Reads a number of one or two digits.
  uint16_t Read2() { return Digits(HasDigits(2) ? 2 : 1); }

  // Reads one of the `names`, in its full or its short form. Returns its number, counted from 1, or
  // 0 if there is none of them.
  uint16_t Name(std::span<const std::string_view> names) {
    for (const std::string_view& name : names) {
      for (std::string_view form : {name, name.substr(0, rtc::kShortName)}) {
        if (!base::StartsWithIgnoringCase(rest_, form)) continue;
        rest_.remove_prefix(form.size());
        return static_cast<uint16_t>(&name - names.data() + 1);
      }
    }
    return 0;
  }

 private:
  std::string_view rest_;
  bool ok_ = true;
};

int32_t ToUtc(const ZonedDate& zoned, KroRtcTick* utc) {
  KroRtcTick local;
  if (const int32_t result = kroRtcGetTick(&zoned.date, &local); result != 0) return result;
  const KroRtcTick tick = rtc::Moved(local, -int64_t{zoned.offset}, rtc::kMinute);
  if (zoned.offset > 0 && tick > local) return KRO_RTC_ERROR_RANGE;  // before the first tick
  *utc = tick;
  return 0;
}

// Reads the offset of a time zone, for example "+09:00" if the separator is ":". Returns minutes.
std::optional<int32_t> ReadOffset(Reader& reader, std::string_view separator) {
  const bool west = reader.Skip("-");
  if (!west && !reader.Skip("+")) return std::nullopt;
  if (!reader.HasDigits(2)) return std::nullopt;
  const int32_t hours = reader.Digits(2);
  if (!separator.empty() && !reader.Skip(separator)) return std::nullopt;
  if (!reader.HasDigits(2)) return std::nullopt;
  const int32_t minutes = 60 * hours + reader.Digits(2);
  return west ? -minutes : minutes;
}

std::optional<int32_t> ParseTimezone(Reader& reader) {
  const bool numeric = reader.rest().starts_with('+') || reader.rest().starts_with('-');
  return numeric ? ReadOffset(reader, "") : rtc::OffsetOfZoneName(reader.rest());
}

// Reads what follows the month in a date as C's asctime() writes it: " 6 08:49:37 1994".
ZonedDate ReadAsctime(Reader& reader, uint16_t month) {
  KroRtcDateTime date{};
  date.month = month;
  reader.Expect(" ");
  date.day = reader.Skip(" ") ? reader.Digits(1) : reader.Read2();
  reader.Expect(" ");
  date.hour = reader.Read2();
  reader.Expect(":");
  date.minute = reader.Read2();
  reader.Expect(":");
  date.second = reader.Read2();
  reader.Expect(" ");
  date.year = reader.Digits(4);
  return {date, 0};
}

// Reads a date like "06 Nov 1994 08:49:37 GMT" or "06-Nov-94 08:49:37 GMT". The time zone may be
// missing. If the seconds are missing, a space must follow the minutes, and a time zone after it is
// ignored.
ZonedDate ReadMailDate(Reader& reader) {
  KroRtcDateTime date{};
  date.day = reader.Read2();
  reader.Expect(" -");
  date.month = reader.Name(rtc::kMonths);
  if (date.month == 0) reader.Fail();
  reader.Expect(" -");
  if (reader.HasDigits(4)) {
    date.year = reader.Digits(4);
  } else {
    const uint16_t year = reader.Digits(2);
    date.year = year + (year < 50 ? 2000 : 1900);
  }
  reader.Expect(" ");
  date.hour = reader.Read2();
  if (date.hour > 25) reader.Fail();
  reader.Expect(":");
  date.minute = reader.Read2();
  if (reader.Skip(":")) {
    date.second = reader.Read2();
  } else {
    reader.Expect(" ");
  }
  if (!reader.Skip(" ")) return {date, 0};
  const std::optional<int32_t> offset = ParseTimezone(reader);
  if (!offset) reader.Fail();
  return {date, offset.value_or(0)};
}

// Reads a date like "1994-11-06T08:49:37.25+09:00". The fraction may be missing or have any length.
int32_t ParseRfc3339(std::string_view text, KroRtcTick* utc) {
  Reader reader(text);
  KroRtcDateTime date{};
  date.year = reader.Digits(4);
  if (!reader.Skip("-")) return KRO_RTC_ERROR_YEAR;
  date.month = reader.Digits(2);
  if (!reader.Skip("-")) return KRO_RTC_ERROR_MONTH;
  date.day = reader.Digits(2);
  if (!reader.Skip("Tt")) return KRO_RTC_ERROR_DAY;
  date.hour = reader.Digits(2);
  if (!reader.Skip(":")) return KRO_RTC_ERROR_HOUR;
  date.minute = reader.Digits(2);
  if (!reader.Skip(":")) return KRO_RTC_ERROR_MINUTE;
  date.second = reader.Digits(2);
  if (reader.Skip(".")) {
    for (uint32_t weight = rtc::kSecond / 10; reader.HasDigits(1); weight /= 10) {
      date.microsecond += weight * reader.Digits(1);
    }
  }
  const std::optional<int32_t> offset = reader.Skip("Zz") ? 0 : ReadOffset(reader, ":");
  if (!offset) return KRO_RTC_ERROR_TEXT;

  KroRtcTick tick;
  if (const int32_t result = ToUtc({date, *offset}, &tick); result != 0) return result;
  // If the year or the month isn't a number, the conversion has failed already, with a code of its
  // own. It accepts any day and any time, so these are checked here.
  if (!reader.ok()) return KRO_RTC_ERROR_TEXT;
  *utc = tick;
  return 0;
}

}  // namespace

int32_t kroRtcParseDateTime(KroRtcTick* utc, const char* text) {
  if (utc == nullptr || text == nullptr) return KRO_RTC_ERROR_ARGUMENT;
  Reader reader(text);
  reader.SkipBlanks();
  if (reader.HasDigits(4)) return ParseRfc3339(reader.rest(), utc);
  if (reader.Name(rtc::kWeekdays) == 0) return KRO_RTC_ERROR_TEXT;
  reader.Skip(",");
  reader.SkipBlanks();
  const uint16_t month = reader.Name(rtc::kMonths);
  const ZonedDate zoned = month != 0 ? ReadAsctime(reader, month) : ReadMailDate(reader);
  return reader.ok() ? ToUtc(zoned, utc) : KRO_RTC_ERROR_TEXT;
}

int32_t kroRtcParseRFC3339(KroRtcTick* utc, const char* text) {
  if (utc == nullptr || text == nullptr) return KRO_RTC_ERROR_ARGUMENT;
  return ParseRfc3339(text, utc);
}
