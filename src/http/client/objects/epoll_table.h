// The epoll handles that callers have made and not destroyed, of all contexts. A wait names no
// context, and may still run when another thread destroys its handle.
#pragma once

#include <cstdint>
#include <map>
#include <memory>

#include "base/mutex.h"
#include "http/transport/epoll_handle.h"

namespace http {

// Safe from any thread; its lock comes before that of a handle.
class EpollTable {
 public:
  // Throws std::bad_alloc.
  void Insert(int32_t context, const std::shared_ptr<EpollHandle>& handle) EXCLUDES(lock_);
  // Null for what is no handle.
  std::shared_ptr<EpollHandle> Find(const EpollHandle* handle) const EXCLUDES(lock_);

  // These end the waits on what they remove. False if there is no such handle in the context.
  bool Remove(int32_t context, const EpollHandle* handle) EXCLUDES(lock_);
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
