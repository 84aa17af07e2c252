// Reads the header of a response. The header may contain anything that a server can send. The
// functions keep no state, so any thread may call them. Results are in http/http_error.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

// Reads the first line of a header, "HTTP/1.1 404 Not Found" for example, and returns its length
// including the line end. `reason` is the text directly after the status, so it begins with a
// blank. Returns kBadStatusLine if this is not a status line, or if its end is missing.
int32_t kroHttpParseStatusLine(const char* line, uint32_t length, int32_t* major, int32_t* minor,
                               int32_t* status, const char** reason, uint32_t* reason_length);

// Finds the first line with that name, without regard to case, and stores its value in `value`.
// Returns the offset in `header` at which the value ends, where a search for the next such line can
// begin. Returns kNoSuchField if there is none.
//
// If a value is folded over several lines, it contains the line ends. If a value is empty, `value`
// is null and the result is 0.
int32_t kroHttpParseResponseHeader(const char* header, uint32_t length, const char* name,
                                   const char** value, uint32_t* value_length);

namespace http {

// Returns the value of the next line with that name, which may be empty, and lets `rest` begin
// after it. Returns nothing if there is no such line. A loop finds all lines of that name:
//   while (const auto cookie = TakeField(rest, "Set-Cookie")) ...
std::optional<std::string_view> TakeField(std::string_view& rest, std::string_view name);

}  // namespace http
