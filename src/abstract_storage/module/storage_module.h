// The media storages of this process: the manager, on a heap of its own, with the four services to
// load. None is loaded at the start. The web services need the JSON library (jsonInit).
#pragma once

#include <cstdint>
#include <memory>

#include "abstract_storage/service.h"

int32_t abstractStorageInit();
int32_t abstractStorageTerm();

namespace AbstractStorage {

// The factory that the manager gets.
std::unique_ptr<Service> MakeService(ServiceType type);

}  // namespace AbstractStorage
