#include "http/client/objects/epoll_table.h"

#include "base/no_destructor.h"

namespace http {

void EpollTable::Insert(int32_t context, const std::shared_ptr<EpollHandle>& handle) {
  base::Lock hold(lock_);
  entries_.emplace(handle.get(), Entry{context, handle});
}

std::shared_ptr<EpollHandle> EpollTable::Find(const EpollHandle* handle) const {
  base::Lock hold(lock_);
  const auto found = entries_.find(handle);
  return found == entries_.end() ? nullptr : found->second.handle;
}

bool EpollTable::Remove(int32_t context, const EpollHandle* handle) {
  base::Lock hold(lock_);
  const auto found = entries_.find(handle);
  if (found == entries_.end() || found->second.context != context) return false;
  found->second.handle->Abort();
  entries_.erase(found);
  return true;
}

void EpollTable::RemoveAll(int32_t context) {
  base::Lock hold(lock_);
  for (auto entry = entries_.begin(); entry != entries_.end();) {
    if (entry->second.context != context) {
      ++entry;
      continue;
    }
    entry->second.handle->Abort();
    entry = entries_.erase(entry);
  }
}

EpollTable& EpollHandles() {
  // Never destroyed. A handle that is left when the process ends would otherwise close its epoll
  // set after the socket layer's own data is gone.
  static base::NoDestructor<EpollTable> table;
  return *table;
}

}  // namespace http
