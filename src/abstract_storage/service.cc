#include "abstract_storage/service.h"

namespace AbstractStorage {

int32_t Service::SetStarted(bool started) {
  if (started == started_) return kFailed;
  clear_storage_list();
  started_ = started;
  return 0;
}

void Service::clear_storage_list() {
  names_.clear();
  next_ = 0;
}

int32_t Service::NextStorage(String& name) {
  if (next_ == names_.size()) return kFailed;
  name = names_[next_++];
  return 0;
}

int32_t Service::CreateStorage(std::string_view path, std::shared_ptr<Storage>& out) {
  return EmptyOnFailure(out, [&] {
    for (const String& name : names_) {
      if (path.find(name) != path.npos) return create_storage_instance(name, out);
    }
    return kNotFound;
  });
}

}  // namespace AbstractStorage
