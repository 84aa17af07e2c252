// The module of the media storages. It starts the storage manager with a heap of its own, and tells
// it how to make the four services. The services are loaded later by those who need them. The web
// services need the JSON library (jsonInit).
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
