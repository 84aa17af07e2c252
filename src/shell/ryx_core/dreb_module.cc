#include "shell/ryx_core/dreb_module.h"

#include <cstdio>

#include "dreb/engine/dreb.h"

int32_t drebInit() {
  const KroDrebInitParam param = {};
  const int32_t result = kroDrebInit(&param);
  if (result < 0) printf("[KroRyxCore] kroDrebInit: 0x%x\n", result);
  return result;
}

int32_t drebTerm() { return kroDrebTerm(); }
