// The end of the process after one of our own mistakes. Nothing that a server or a file holds may
// lead here.
#pragma once

// Ends the process at once, with a fault.
[[noreturn]] void kroYnPanic();

namespace kro::yn {

[[noreturn]] void FailAssertion(const char* function, const char* file, int line,
                                const char* expression);

}  // namespace kro::yn

// Checked in every build.
#define KRO_YN_ASSERT(expression) \
  ((expression) ? void() : ::kro::yn::FailAssertion(__func__, __FILE__, __LINE__, #expression))
