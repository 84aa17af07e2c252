// The log: texts on standard output, and for a few callers on standard error.
//
// A slow reader of the log can't hold the process up. If it has no room for a text, that text is
// dropped. Before the next text that gets through, a line says how many were lost.
//
// There is one exception. If standard output is a pipe that another user has made, the process may
// be unable to open it a second time. In that case, if something else writes to the same pipe (for
// example, this process's standard error), a text may have to wait until the reader has made room.
#pragma once

namespace platform {

// Writes a text, formatted as by printf, to standard output. A new line begins with the name of its
// service in brackets, as "[settings] ...". The text is written unchanged, so end each line with
// "\n". Texts of several threads never mix.
void Log(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Does what Log does, but writes to standard error.
void LogError(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Writes the last text before the process stops itself, to standard output. It waits up to a second
// for a slow reader.
void LogLastWords(const char* format, ...) __attribute__((format(printf, 1, 2)));

}  // namespace platform
