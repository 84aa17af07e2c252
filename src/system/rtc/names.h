// The English names in dates, for this library's own files. Their first three letters are the short
// names.
#pragma once

#include <string_view>

namespace rtc {

constexpr size_t kShortName = 3;

constexpr std::string_view kWeekdays[] = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                                          "Thursday", "Friday", "Saturday"};
constexpr std::string_view kMonths[] = {"January",   "February", "March",    "April",
                                        "May",       "June",     "July",     "August",
                                        "September", "October",  "November", "December"};

}  // namespace rtc
