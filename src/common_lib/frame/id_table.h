// A table of objects that callers of a library know by an id, not by a pointer.
//
// Ids are given out in turn, from the first to the last and then from the first again, except those
// that are in use. The id of a removed object is therefore reused as late as possible. Until then,
// a caller who still uses it gets an error, and not somebody else's object.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <memory_resource>
#include <new>
#include <utility>
#include <vector>

#include "base/mutex.h"

namespace frame {

// A table may be used from any thread. An object is destroyed when nobody holds a pointer to it any
// more. That never happens under the table's lock, so the object's destructor may take other locks.
// A thread that holds the table's lock takes no other lock than that of `memory`.
template <typename Object>
class IdTable {
 public:
  using Objects = std::pmr::map<int32_t, std::shared_ptr<Object>>;

  // Ids are between `first` and `last`, both included. `memory` provides the table's own memory,
  // but not that of the objects.
  IdTable(int32_t first, int32_t last,
          std::pmr::memory_resource* memory = std::pmr::new_delete_resource())
      : first_(first), last_(last), objects_(memory), latest_(last) {}

  // Adds an object and returns its id. The id is also stored in the object's member `id`, before
  // any other thread can find the object. Throws std::bad_alloc if the memory or the ids have run
  // out.
  int32_t Insert(const std::shared_ptr<Object>& object) EXCLUDES(lock_) {
    base::Lock hold(lock_);
    if (std::cmp_greater(objects_.size(), last_ - first_)) throw std::bad_alloc();
    do {
      latest_ = latest_ == last_ ? first_ : latest_ + 1;
    } while (!objects_.try_emplace(latest_, object).second);
    return object->id = latest_;
  }

  // Returns null if there is no such object.
  std::shared_ptr<Object> Find(int32_t id) const EXCLUDES(lock_) {
    base::Lock hold(lock_);
    const auto found = objects_.find(id);
    return found == objects_.end() ? nullptr : found->second;
  }

  // Takes the object out of the table and returns it, or null if there is no such object.
  std::shared_ptr<Object> Remove(int32_t id) EXCLUDES(lock_) {
    base::Lock hold(lock_);
    auto node = objects_.extract(id);
    return node ? std::move(node.mapped()) : nullptr;
  }

  // Returns all objects in the order of their ids. The vector's memory comes from the process's own
  // heap, not from the table's.
  std::vector<std::shared_ptr<Object>> All() const EXCLUDES(lock_) {
    base::Lock hold(lock_);
    std::vector<std::shared_ptr<Object>> all;
    for (const auto& [id, object] : objects_) all.push_back(object);
    return all;
  }

  // Empties the table and returns what was in it. Needs no memory, so it can't fail.
  Objects RemoveAll() EXCLUDES(lock_) {
    base::Lock hold(lock_);
    Objects all(objects_.get_allocator());
    all.swap(objects_);
    return all;
  }

 private:
  const int32_t first_;
  const int32_t last_;
  mutable base::Mutex lock_;
  Objects objects_ GUARDED_BY(lock_);
  int32_t latest_ GUARDED_BY(lock_);
};

}  // namespace frame
