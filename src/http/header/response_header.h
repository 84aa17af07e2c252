// Reads the header of a response, as it came from the server. Safe for every text, on every thread.
// Results: http/http_error.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

// Reads "HTTP/1.1 404 Not Found" and returns the length of the line with its end. The reason begins
// right behind the status, so with a blank. kBadStatusLine also when the line has no end.
int32_t kroHttpParseStatusLine(const char* line, uint32_t length, int32_t* major, int32_t* minor,
                               int32_t* status, const char** reason, uint32_t* reason_length);

// Finds the first field `name`, without regard to case, and returns where in `header` its value
// ends: the search can go on there. The value may be folded over several lines, whose ends are then
// in it. An empty value is null and gives 0; kNoSuchField when there is no field.
int32_t kroHttpParseResponseHeader(const char* header, uint32_t length, const char* name,
                                   const char** value, uint32_t* value_length);

namespace http {

// The value of the next field `name`, perhaps empty; `rest` then begins behind it. So a loop sees
// all fields of that name:
//   while (const auto cookie = TakeField(rest, "Set-Cookie")) ...
std::optional<std::string_view> TakeField(std::string_view& rest, std::string_view name);

}  // namespace http
