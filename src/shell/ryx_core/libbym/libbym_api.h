// The monitor channel. It takes commands from standard input, and writes reports to standard error,
// one on each line.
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

// Called on the channel's input thread for the commands "start" and "update": once for each
// KroBymCmdType. `argument` is always 0.
using KroBymCallback = int32_t (*)(KroBymCmdType type, uint32_t argument, void* userData);

// The kinds of reports. The comment after each kind says which record it carries. A new kind also
// needs an entry in `kCodes` (libbym_output.cc), or its reports are written without a code.
enum KroBymReportType : int32_t {
  KRO_BYM_REPORT_NETWORK = 5,  // KroNetCtlRyxCallbackEvent
  KRO_BYM_REPORT_UPDATER = 6,  // KroUpdaterRyxCallbackEvent
};

// Starts the channel's threads. Neither the callback nor the user data may be null. Only one thread
// at a time may start or stop the channel.
int32_t kroBymInit(KroBymCallback callback, void* userData);
// Ends the channel's threads and waits for them. The line that is being written is finished;
// reports that are still waiting are dropped.
int32_t kroBymTerm();
// Does nothing: kroBymInit has started the channel already.
int32_t kroBymStart();
// Does nothing: kroBymTerm stops the channel.
int32_t kroBymStop();

// Copies a report of 1 to 256 bytes, and has it written by the channel's thread. The function never
// waits. If 16 reports are waiting already, it returns KRO_BYM_ERROR_NO_ENTRY. Any thread may call
// it.
int32_t kroBymReport(int32_t type, const void* data, int32_t size);
