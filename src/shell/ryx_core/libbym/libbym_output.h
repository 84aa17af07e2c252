// The side of the monitor channel that reports. Each report is one line on standard error:
//
//   [2015-03-01 09:30:05.120] 6,AwAAAAAAAAAxOTIuMTY4LjEuMjMAAAAA
//
// local time, a code for the type (none for an unknown type), and the data in base64.
#pragma once

#include <cstdint>
#include <span>

int32_t bymOutputInit();
// Waits for the line that is being written; reports still queued are dropped.
void bymOutputTerm();
int32_t bymOutputReport(int32_t type, std::span<const uint8_t> data);
