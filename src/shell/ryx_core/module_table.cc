#include "shell/ryx_core/module_table.h"

std::span<const Module> ModuleTable() { return {}; }
