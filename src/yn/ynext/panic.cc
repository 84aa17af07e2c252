#include "yn/ynext/panic.h"

#include <cstdio>
#include <cstdlib>

void kroYnPanic() {
  fflush(stdout);
  abort();
}

void kro::yn::FailAssertion(const char* function, const char* file, int line,
                            const char* expression) {
  printf("Assertion in %s(%s:%d): %s(%s)\n", function, file, line, "ASSERT", expression);
  kroYnPanic();
}
