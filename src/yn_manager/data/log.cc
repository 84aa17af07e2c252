#include "yn_manager/data/log.h"

#include <cstdarg>
#include <cstdio>

namespace KroYnManager {

void Log(const char* tag, const char* function, const char* format, ...) {
  char message[256];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(message, sizeof(message), format, arguments);
  va_end(arguments);
  printf("[%s\t] %s() %s", tag, function, message);
}

}  // namespace KroYnManager
