// What the storage manager loads: a service names its storages and makes their objects. Only the
// manager calls it, under its lock, and catches a lack of memory.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "abstract_storage/storage.h"

namespace AbstractStorage {

class Service {
 public:
  virtual ~Service() = default;

  // kFailed when it is in that state already. Both forget the names.
  virtual int32_t Start() { return SetStarted(true); }
  virtual int32_t Stop() { return SetStarted(false); }

  // Finds the names that NextStorage then gives in turn, with kFailed after the last.
  virtual int32_t SearchStorage() = 0;
  int32_t NextStorage(String& name);
  // The storage of the first name that occurs anywhere in `path`; else kNotFound and none.
  int32_t CreateStorage(std::string_view path, std::shared_ptr<Storage>& out);

  ServiceType GetServiceType() const { return type_; }

 protected:
  explicit Service(ServiceType type) : type_(type) {}

  virtual int32_t create_storage_instance(std::string_view name, std::shared_ptr<Storage>& out) = 0;
  void clear_storage_list();
  void AddStorage(std::string_view name) { names_.emplace_back(name); }

 private:
  int32_t SetStarted(bool started);

  const ServiceType type_;
  std::vector<String> names_;
  size_t next_ = 0;
  bool started_ = false;
};

}  // namespace AbstractStorage
