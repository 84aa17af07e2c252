// The coprocessor's error numbers. Up to 34 they are the same as Linux's, except for 11; from 35 on
// they differ. Code above the platform compares, prints and stores only these numbers, never
// Linux's.
//
// A platform call returns 0 or more if it succeeds, and otherwise one of these numbers with a minus
// sign: -kBusy. Only thread.h and named_thread.h return them positive, as thread libraries do. The
// calls of net/ may also throw std::bad_alloc, which the socket layer catches (net/libnet/guard.h).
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
  kAborted = 167,  // only from the calls of net/: another thread has ended the wait
};

// Returns the coprocessor's number for one of Linux's. An error that the coprocessor doesn't have
// becomes kInputOutput.
int32_t ErrorFromLinux(int linux_error);

// Turns the result of a Linux call into a platform result: -1 becomes the negative error number
// that `errno` stands for, and any other result is returned unchanged. Must be called right after
// the Linux call.
int64_t ResultOf(int64_t linux_result);
// Does the same for Linux calls that return an `int`.
inline int32_t ResultOf(int linux_result) {
  return static_cast<int32_t>(ResultOf(int64_t{linux_result}));
}

}  // namespace platform
