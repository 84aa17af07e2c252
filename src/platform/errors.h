// The coprocessor's error numbers. Callers compare, print and store these, never Linux's: the two
// agree up to 34 but for 11, and part ways after that.
//
// Every platform call returns 0 or more, or minus one of these numbers. Those of net/ may also
// throw std::bad_alloc, which ends in the frames of the socket layer (net/libnet/guard.h).
#pragma once

#include <cstdint>

namespace platform {

enum Error : int32_t {
  kNotPermitted = 1,
  kNoEntry = 2,
  kNoProcess = 3,
  kInterrupted = 4,
  kInputOutput = 5,
  kNotConfigured = 6,
  kBadDescriptor = 9,
  kDeadlock = 11,
  kNoMemory = 12,
  kNoAccess = 13,
  kBadAddress = 14,
  kNothingToAbort = 15,
  kBusy = 16,
  kExists = 17,
  kOtherDevice = 18,
  kNoDevice = 19,
  kNotDirectory = 20,
  kIsDirectory = 21,
  kInvalid = 22,
  kNoSpace = 28,
  kReadOnly = 30,
  kWouldBlock = 35,
  kInProgress = 36,
  kAlready = 37,
  kNotSocket = 38,
  kMessageSize = 40,
  kNoProtocolOption = 42,
  kProtocolNotSupported = 43,
  kNotSupported = 45,
  kFamilyNotSupported = 47,
  kAddressInUse = 48,
  kAddressNotAvailable = 49,
  kNetworkDown = 50,
  kNetworkUnreachable = 51,
  kConnectionAborted = 53,
  kConnectionReset = 54,
  kNoBuffers = 55,
  kIsConnected = 56,
  kNotConnected = 57,
  kTimedOut = 60,
  kConnectionRefused = 61,
  kTooManyLinks = 62,
  kNameTooLong = 63,
  kHostUnreachable = 65,
  kNotEmpty = 66,
  kNotImplemented = 78,
  kOverflow = 84,
  kCanceled = 85,
  kAborted = 167,  // the network calls' own: another thread ended the wait
};

// The coprocessor's number for one of Linux's. What the coprocessor does not know is an
// input/output error.
int32_t ErrorFromLinux(int linux_error);

// A Linux call's result as a platform result: itself, or minus the translated `errno` if it is -1.
// For use right after the call.
int64_t ResultOf(int64_t linux_result);
inline int32_t ResultOf(int linux_result) {
  return static_cast<int32_t>(ResultOf(int64_t{linux_result}));
}

}  // namespace platform
