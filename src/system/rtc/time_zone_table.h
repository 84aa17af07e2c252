// The time zones that the user can choose for the console. The setting TimeZone is an index into
// this table, and the main system has the same one. Only the files of this library use it.
#pragma once

#include <cstdint>
#include <span>

namespace rtc {

// Which of the Sundays (or Fridays) of a month is meant.
enum class Ordinal : uint16_t { kLast, kFirst, kSecond, kThird, kFourth };
// The days of the week that the rules need.
enum class Weekday : uint16_t { kSunday = 0, kFriday = 5 };

// A moment at which clocks are changed: a full hour of a day, such as 02:00 on the last Sunday of
// March.
struct DateRule {
  uint16_t year;  // 0 means every year
  uint16_t month;
  uint16_t day;  // 0 means that `ordinal` and `weekday` say which day it is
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
  // When daylight saving is in force, or null if the zone has none. Both hours are as clocks show
  // them just before they are changed: standard time at the start, daylight-saving time at the end.
  const Period* daylight_saving = nullptr;
};

// A period in which a zone suspends its daylight saving. Both hours are as clocks show them just
// before they are changed: daylight-saving time at the start, standard time at the end.
struct Exclusion {
  uint32_t zone;
  Period period;
};

// Returns a zone by its index. For an index that the table doesn't have, returns a zone with the
// offset 0 and without daylight saving.
const TimeZone& TimeZoneAt(uint32_t index);

// Returns all periods in which zones suspend their daylight saving.
std::span<const Exclusion> Exclusions();

}  // namespace rtc
