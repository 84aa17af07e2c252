// The console's time zones, for this library's own files. The main system has the same table: a
// zone's index in the settings is its place here.
#pragma once

#include <cstdint>
#include <span>

namespace rtc {

enum class Ordinal : uint16_t { kLast, kFirst, kSecond, kThird, kFourth };
enum class Weekday : uint16_t { kSunday = 0, kFriday = 5 };

// A full hour of local time, in every year or in a single one.
struct DateRule {
  uint16_t year;  // 0: every year
  uint16_t month;
  uint16_t day;  // 0: chosen by the two below
  uint16_t hour;
  Ordinal ordinal;
  Weekday weekday;
};

struct Period {
  DateRule start;
  DateRule end;
};

struct TimeZone {
  int16_t offset;  // minutes east of UTC
  // When daylight saving is in force: from an hour of standard time to one of daylight-saving time.
  // Null in a zone without.
  const Period* daylight_saving = nullptr;
};

// When a zone suspends its daylight saving: from an hour of daylight-saving time to one of standard
// time.
struct Exclusion {
  uint32_t zone;
  Period period;
};

// UTC without daylight saving for an index that the table does not have.
const TimeZone& TimeZoneAt(uint32_t index);

std::span<const Exclusion> Exclusions();

}  // namespace rtc
