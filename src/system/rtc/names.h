// The names that stand in dates, for this library's own files.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

namespace rtc {

// Their first three letters are the short names.
constexpr size_t kShortName = 3;
constexpr std::string_view kWeekdays[] = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                                          "Thursday", "Friday", "Saturday"};
constexpr std::string_view kMonths[] = {"January",   "February", "March",    "April",
                                        "May",       "June",     "July",     "August",
                                        "September", "October",  "November", "December"};

// The offset of the time zone whose name or military letter `text` begins with.
std::optional<int32_t> OffsetOfZoneName(std::string_view text);

}  // namespace rtc
