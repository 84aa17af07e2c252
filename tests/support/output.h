// Catches what the code under test prints.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <string>

// Runs `work` and returns everything that any thread writes to standard output meanwhile. The
// messages of failed expectations would go there too, so keep results in variables and check them
// afterwards.
std::string CapturedOutput(auto work) {
  testing::internal::CaptureStdout();
  work();
  return testing::internal::GetCapturedStdout();
}

// Runs `work` and returns everything that any thread writes to standard error meanwhile.
std::string CapturedErrors(auto work) {
  testing::internal::CaptureStderr();
  work();
  return testing::internal::GetCapturedStderr();
}

// Sends the log to standard error. The statement of a death test begins with this, because a death
// test sees only standard error.
inline void LogToStandardError() { dup2(STDERR_FILENO, STDOUT_FILENO); }
