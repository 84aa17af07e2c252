// The epoll handles of all contexts, from kroHttpCreateEpoll to kroHttpDestroyEpoll. The call that
// waits is given only the handle, not the context, so it looks the handle up here. The handle then
// exists until the wait ends, even if another thread destroys it in the meantime. Nothing in this
// process creates an epoll handle.
#pragma once

#include <cstdint>
#include <map>
#include <memory>

#include "base/mutex.h"
#include "http/transport/epoll_handle.h"

namespace http {

// Safe from any thread. Its lock is taken before that of a handle.
class EpollTable {
 public:
  // Throws std::bad_alloc.
  void Insert(int32_t context, const std::shared_ptr<EpollHandle>& handle) EXCLUDES(lock_);
  // Returns null if there is no such handle, or if it has been removed.
  std::shared_ptr<EpollHandle> Find(const EpollHandle* handle) const EXCLUDES(lock_);

  // Removes a handle and ends the waits on it. Returns false if the context has no such handle.
  bool Remove(int32_t context, const EpollHandle* handle) EXCLUDES(lock_);

  // Removes all handles of a context and ends the waits on them.
  void RemoveAll(int32_t context) EXCLUDES(lock_);

 private:
  struct Entry {
    int32_t context;
    std::shared_ptr<EpollHandle> handle;
  };

  mutable base::Mutex lock_;
  std::map<const EpollHandle*, Entry> entries_ GUARDED_BY(lock_);
};

EpollTable& EpollHandles();

}  // namespace http
