// The table of this process's services, which `main` starts in this order.
#pragma once

#include <cstdint>
#include <span>

// The name under which the process holds the disk while its services start.
inline constexpr const char* kCoreModuleName = "KroRyxCoreMain";

struct Module {
  const char* name;
  int32_t (*init)();  // 0 is success
  int32_t (*term)();  // never called, because the process ends while its services run; may be null
};

std::span<const Module> ModuleTable();
