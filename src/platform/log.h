// The log: texts on standard output, and for a few callers on standard error.
//
// A slow reader of the log can't hold the process up. If it has no room for a text, that text is
// dropped. Before the next text that gets through, a line tells how many were lost.
#pragma once

namespace platform {

// Writes a text, formatted as by printf, to standard output. A new line begins with the name of its
// service in brackets, as "[settings] ...". It is written as it stands, so a line
// ends with "\n". Texts of several threads never mix.
void Log(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Does what Log does, but writes to standard error.
void LogError(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Writes the last text before the process stops itself, to standard output. It waits up to a second
// for a slow reader.
void LogLastWords(const char* format, ...) __attribute__((format(printf, 1, 2)));

}  // namespace platform
