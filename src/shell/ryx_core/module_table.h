// The services of this process, in the order in which they start.
#pragma once

#include <cstdint>
#include <span>

// Under this name the process itself holds the disk while its services start.
inline constexpr const char* kCoreModuleName = "KroRyxCoreMain";

struct Module {
  const char* name;
  int32_t (*init)();  // 0 is success
  int32_t (*term)();  // may be null; `main` calls none: the process ends with its services running
};

std::span<const Module> ModuleTable();
