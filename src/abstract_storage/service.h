// A service knows the names of its storages, and makes a Storage object for one of them on request.
// Only the storage manager calls it. The manager holds its lock during the call and catches
// std::bad_alloc.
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

  // Starts the service, which then has no storages yet. Returns kFailed if it is started already.
  virtual int32_t Start() { return SetStarted(true); }
  // Stops the service, and forgets its storages. Returns kFailed if it is not started.
  virtual int32_t Stop() { return SetStarted(false); }

  // Finds out which storages there are.
  virtual int32_t SearchStorage() = 0;
  // Stores in `name` the name of the next storage that SearchStorage has found. Returns kFailed
  // after the last one.
  int32_t NextStorage(String& name);
  // Makes an object for the first storage whose name occurs anywhere in `path`. If there is none,
  // returns kNotFound and sets `out` to null.
  int32_t CreateStorage(std::string_view path, std::shared_ptr<Storage>& out);

  ServiceType GetServiceType() const { return type_; }

 protected:
  explicit Service(ServiceType type) : type_(type) {}

  virtual int32_t create_storage_instance(std::string_view name, std::shared_ptr<Storage>& out) = 0;
  void clear_storage_list();
  void add_storage(std::string_view name) { names_.emplace_back(name); }

 private:
  int32_t SetStarted(bool started);

  const ServiceType type_;
  std::vector<String> names_;
  size_t next_ = 0;
  bool started_ = false;
};

}  // namespace AbstractStorage
