// The monitor channel: commands come in on standard input, reports go out on standard error, one a
// line.
#pragma once

#include <cstdint>

enum KroBymCmdType : int32_t {
  GET_RYX_CORE_STATE = 0,
  HDD_STATE = 1,
  DREB_DL_TASK_LIST = 2,
  DREB_UL_TASK_LIST = 3,
};

enum KroBymResult : int32_t {
  KRO_BYM_ERROR_FAILED = -1,
  KRO_BYM_ERROR_NOT_INITIALIZED = -2,
  KRO_BYM_ERROR_INITIALIZED = -3,
  KRO_BYM_ERROR_ARGUMENT = -4,
  KRO_BYM_ERROR_THREAD = -6,
  KRO_BYM_ERROR_NO_ENTRY = -8,
};

// What a command asks of the client. Called on the channel's input thread; the second argument is
// always 0.
using KroBymCallback = int32_t (*)(KroBymCmdType type, uint32_t argument, void* userData);

// The kinds of report, and the data that goes with them.
enum KroBymReportType : int32_t {
  KRO_BYM_REPORT_NETWORK = 5,  // KroNetCtlRyxCallbackEvent
  KRO_BYM_REPORT_UPDATER = 6,  // KroUpdaterRyxCallbackEvent
};

// Starts the channel's threads. Neither the callback nor the user data may be null. Only one thread
// at a time may start or stop the channel.
int32_t kroBymInit(KroBymCallback callback, void* userData);
// Stops and joins them, after the line that is being written; reports still queued are dropped.
int32_t kroBymTerm();
int32_t kroBymStart();
int32_t kroBymStop();

// Queues a report of 1 to 256 bytes, which are copied. Never waits; KRO_BYM_ERROR_NO_ENTRY when 16
// reports are still on their way. Safe from any thread.
int32_t kroBymReport(int32_t type, const void* data, int32_t size);
