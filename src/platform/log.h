// The log: texts on standard output, and for a few callers on standard error.
//
// Whoever reads the log can't hold the process up. A text that the reader has no room for is
// dropped, and the next one that gets through is preceded by a line that tells how many were lost.
#pragma once

namespace platform {

// Writes a text, formatted as by printf, to standard output. It is written as it stands, so a line
// ends with "\n". Texts of several threads never mix.
void Log(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Writes a text to standard error instead. Otherwise it does what Log does.
void LogError(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Writes the last text before the process stops itself, to standard output. It waits up to a second
// for a slow reader.
void LogLastWords(const char* format, ...) __attribute__((format(printf, 1, 2)));

}  // namespace platform
