// The names of days, months and time zones in written dates. Only the files of this library use
// them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

namespace rtc {

// The short name of a day or a month is this many letters long: "Sun", "Jan".
constexpr size_t kShortName = 3;
constexpr std::string_view kWeekdays[] = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                                          "Thursday", "Friday", "Saturday"};
constexpr std::string_view kMonths[] = {"January",   "February", "March",    "April",
                                        "May",       "June",     "July",     "August",
                                        "September", "October",  "November", "December"};

// Returns the offset of the time zone that `text` begins with, in minutes east of UTC. The zone is
// given by its name ("CET") or by the single letter that the military uses ("Z"). Returns nothing
// if `text` begins with neither.
std::optional<int32_t> OffsetOfZoneName(std::string_view text);

}  // namespace rtc
