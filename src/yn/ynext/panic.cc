#include "yn/ynext/panic.h"

#include <cstdio>
#include <cstdlib>

#include "platform/log.h"

void kroYnPanic() { abort(); }

void kro::yn::FailAssertion(const char* function, const char* file, int line,
                            const char* expression) {
  platform::LogLastWords("Assertion in %s(%s:%d): %s(%s)\n", function, file, line, "ASSERT",
                         expression);
  kroYnPanic();
}
