// What the code under test prints.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <string>

// All that any thread writes on standard output while `work` runs. Failed expectations go there
// too: keep results in variables and judge them afterwards.
std::string CapturedOutput(auto work) {
  testing::internal::CaptureStdout();
  work();
  return testing::internal::GetCapturedStdout();
}

// The same for standard error.
std::string CapturedErrors(auto work) {
  testing::internal::CaptureStderr();
  work();
  return testing::internal::GetCapturedStderr();
}

// For the statement of a death test, which hears only standard error: has the log written there.
inline void LogToStandardError() { dup2(STDERR_FILENO, STDOUT_FILENO); }
