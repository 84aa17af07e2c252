// Ends the process after a mistake in our own code. Nothing that a server sends or a file holds may
// lead here.
#pragma once

// Ends the process immediately, with SIGABRT.
[[noreturn]] void kroYnPanic();

namespace kro::yn {

// Prints the expression that has failed and its position in the source, and ends the process.
[[noreturn]] void FailAssertion(const char* function, const char* file, int line,
                                const char* expression);

}  // namespace kro::yn

// Ends the process unless `expression` is true. Release builds check it too.
#define KRO_YN_ASSERT(expression) \
  ((expression) ? void() : ::kro::yn::FailAssertion(__func__, __FILE__, __LINE__, #expression))
