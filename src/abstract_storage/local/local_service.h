// The service for the device's own files.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "abstract_storage/local/local_storage.h"
#include "abstract_storage/service.h"

namespace AbstractStorage {

class LocalService final : public Service {
 public:
  LocalService() : Service(ServiceType::kLocal) {}

  int32_t Start() override {
    sandbox_word_ = "ryx";
    return Service::Start();
  }

  int32_t SearchStorage() override {
    clear_storage_list();
    for (const Root& root : kRoots) add_storage(root.path);
    return 0;
  }

  // Returns whether the storage of `path` is in a sandbox. If it is, GetSandBoxRandomWord returns
  // the name of the sandbox's folder. On this device, no storage is in a sandbox.
  static bool isSandBoxRandomWord(std::string_view path) {
    for (const Root& root : kRoots) {
      if (path.find(root.path) != path.npos) return root.sandbox;
    }
    return false;
  }
  std::string_view GetSandBoxRandomWord() const { return sandbox_word_; }

 private:
  struct Root {
    std::string_view path;
    bool sandbox;
  };
  static constexpr Root kRoots[] = {{"/user", false}, {"/hostfs", false}};

  int32_t create_storage_instance(std::string_view name, std::shared_ptr<Storage>& out) override {
    return MakeItem<LocalStorage>(out, name);
  }

  std::string_view sandbox_word_;
};

}  // namespace AbstractStorage
