// Writes the reports of the monitor channel. Each report is one line on standard error:
//
//   [2015-03-01 09:30:05.120] 6,AwAAAAAAAAAxOTIuMTY4LjEuMjMAAAAA
//
// The line has the local time, a code for the type (nothing for an unknown type), and the data in
// base64.
#pragma once

#include <cstdint>
#include <span>

// Starts the thread that writes.
int32_t bymOutputInit();
// Ends the thread after it has written the current line. Reports that are still waiting are
// dropped.
void bymOutputTerm();
// Does the work of kroBymReport (libbym_api.h).
int32_t bymOutputReport(int32_t type, std::span<const uint8_t> data);
