#include "system/rtc/time_zone_table.h"

#include "system/rtc/rtc_util.h"

namespace rtc {
namespace {

using enum Ordinal;
using enum Weekday;

constexpr DateRule On(Ordinal ordinal, Weekday weekday, uint16_t month, uint16_t hour) {
  return {0, month, 0, hour, ordinal, weekday};
}
constexpr DateRule On(uint16_t year, uint16_t month, uint16_t day, uint16_t hour) {
  return {year, month, day, hour, {}, {}};
}

// The periods of daylight saving. Most are named after the country or region that has introduced
// them, but time zones elsewhere use them too.
constexpr Period kNorthAmerica = {On(kSecond, kSunday, 3, 2), On(kFirst, kSunday, 11, 2)};
constexpr Period kMexico = {On(kFirst, kSunday, 4, 2), On(kLast, kSunday, 10, 2)};
constexpr Period kChile = {On(kSecond, kSunday, 9, 0), On(kFourth, kSunday, 4, 0)};
constexpr Period kFebruaryToOctober = {On(kThird, kSunday, 2, 0), On(kThird, kSunday, 10, 0)};
constexpr Period kAzores = {On(kLast, kSunday, 3, 0), On(kLast, kSunday, 10, 1)};
constexpr Period kMorocco = {On(kLast, kSunday, 4, 2), On(kLast, kSunday, 9, 3)};
constexpr Period kWesternEurope = {On(kLast, kSunday, 3, 1), On(kLast, kSunday, 10, 2)};
constexpr Period kCentralEurope = {On(kLast, kSunday, 3, 2), On(kLast, kSunday, 10, 3)};
constexpr Period kAprilToSeptember = {On(kFirst, kSunday, 4, 2), On(kFirst, kSunday, 9, 2)};
constexpr Period kEasternEurope = {On(kLast, kSunday, 3, 3), On(kLast, kSunday, 10, 4)};
constexpr Period kIsrael = {On(kLast, kFriday, 3, 2), On(kFirst, kSunday, 10, 2)};
constexpr Period kJordan = {On(kLast, kFriday, 3, 0), On(kLast, kFriday, 10, 0)};
constexpr Period kIran = {On(0, 3, 22, 0), On(0, 9, 22, 0)};
constexpr Period kAzerbaijan = {On(kLast, kSunday, 3, 4), On(kLast, kSunday, 10, 5)};
constexpr Period kAustralia = {On(kFirst, kSunday, 10, 2), On(kFirst, kSunday, 4, 3)};
constexpr Period kFiji = {On(kThird, kSunday, 10, 2), On(kThird, kSunday, 1, 3)};
constexpr Period kNewZealand = {On(kLast, kSunday, 9, 3), On(kFirst, kSunday, 4, 4)};

constexpr TimeZone g_timeZoneDstInfo[] = {
    // 0
    {-660},
    {-660},
    {-600},
    {-540, &kNorthAmerica},
    {-480, &kNorthAmerica},
    {-480, &kNorthAmerica},
    {-420, &kNorthAmerica},
    {-420},
    {-420, &kMexico},
    {-360},
    // 10
    {-360, &kNorthAmerica},
    {-360, &kMexico},
    {-360, &kMexico},
    {-360, &kMexico},
    {-300},
    {-300, &kNorthAmerica},
    {-300},
    {-300},
    {-300},
    {-270},
    // 20
    {-240, &kChile},
    {-240},
    {-240, &kNorthAmerica},
    {-240},
    {-240},
    {-240},
    {-210, &kNorthAmerica},
    {-180, &kFebruaryToOctober},
    {-180, &kFebruaryToOctober},
    {-180},
    // 30
    {-120, &kMexico},
    {-120},
    {-60, &kAzores},
    {0, &kMorocco},
    {0, &kWesternEurope},
    {0, &kWesternEurope},
    {0},
    {0, &kWesternEurope},
    {60, &kCentralEurope},
    {60},
    // 40
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kAprilToSeptember},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    // 50
    {60},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    // 60
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {60, &kCentralEurope},
    {120, &kEasternEurope},
    {120, &kAzores},
    // 70
    {120, &kEasternEurope},
    {120, &kIsrael},
    {120},
    {120, &kEasternEurope},
    {120, &kEasternEurope},
    {120, &kJordan},
    {120, &kEasternEurope},
    {120, &kEasternEurope},
    {120, &kEasternEurope},
    {120, &kEasternEurope},
    // 80
    {120, &kEasternEurope},
    {120, &kEasternEurope},
    {180},
    {120},
    {120, &kEasternEurope},
    {180},
    {180},
    {180},
    {180},
    {210, &kIran},
    // 90
    {240},
    {240},
    {240},
    {240},
    {240, &kAzerbaijan},
    {240},
    {270},
    {300},
    {300},
    {330},
    // 100
    {345},
    {360},
    {360},
    {360},
    {420},
    {480},
    {480},
    {480},
    {480},
    {480},
    // 110
    {480},
    {540},
    {540},
    {570, &kAustralia},
    {570},
    {600, &kAustralia},
    {600},
    {720},
    {720, &kFiji},
    {780, &kNewZealand},
};

constexpr Exclusion g_dstExclusiveInfo[] = {
    {33, {On(2013, 7, 9, 3), On(2013, 8, 7, 2)}},   {33, {On(2014, 6, 28, 3), On(2014, 7, 27, 2)}},
    {33, {On(2015, 6, 18, 3), On(2015, 7, 16, 2)}}, {33, {On(2016, 6, 6, 3), On(2016, 7, 5, 2)}},
    {33, {On(2017, 5, 27, 3), On(2017, 6, 25, 2)}},
};

}  // namespace

const TimeZone& TimeZoneAt(uint32_t index) {
  static constexpr TimeZone kUtc = {0};
  return index < std::size(g_timeZoneDstInfo) ? g_timeZoneDstInfo[index] : kUtc;
}

std::span<const Exclusion> Exclusions() { return g_dstExclusiveInfo; }

}  // namespace rtc

int32_t kroRtcUtilGetTimeZoneOffsetTime(uint32_t zone) { return rtc::TimeZoneAt(zone).offset; }

int32_t kroRtcUtilGetDst(uint32_t zone) { return rtc::TimeZoneAt(zone).daylight_saving != nullptr; }

int32_t rtcUtilGetCountTimeZoneDstInfo() { return std::size(rtc::g_timeZoneDstInfo); }
int32_t rtcUtilGetCountDstExclusiveInfo() { return std::size(rtc::g_dstExclusiveInfo); }
