#include "dreb/base/log.h"

#include <cstdarg>
#include <cstdio>

namespace oru {

void LogError(uint32_t module, int32_t site) { LogError(module, site, "%s", ""); }

void LogError(uint32_t module, int32_t site, const char* detail, ...) {
  char text[1024];
  va_list arguments;
  va_start(arguments, detail);
  vsnprintf(text, sizeof text, detail, arguments);
  va_end(arguments);
  printf("[DREB] ERROR [%04X][%d]%s\n", module, site, text);
}

}  // namespace oru
