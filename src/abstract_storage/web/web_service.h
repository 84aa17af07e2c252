// A service with a single storage. `WebStorage` is the storage's class, which has the constants
// kService and kName.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "abstract_storage/service.h"

namespace AbstractStorage {

template <typename WebStorage>
class WebService final : public Service {
 public:
  WebService() : Service(WebStorage::kService) {}

  int32_t SearchStorage() override {
    clear_storage_list();
    add_storage(WebStorage::kName);
    return 0;
  }

 private:
  int32_t create_storage_instance(std::string_view, std::shared_ptr<Storage>& out) override {
    return MakeItem<WebStorage>(out);
  }
};

}  // namespace AbstractStorage
