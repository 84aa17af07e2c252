// Starts the media storage library: the storage manager gets a heap of its own, and the function
// that makes the four services. Callers load a service later, when they need it. The web services
// need the JSON library (jsonInit).
#pragma once

#include <cstdint>
#include <memory>

#include "abstract_storage/service.h"

int32_t abstractStorageInit();
int32_t abstractStorageTerm();

namespace AbstractStorage {

// Makes a service. The storage manager gets this function as its factory.
std::unique_ptr<Service> MakeService(ServiceType type);

}  // namespace AbstractStorage
