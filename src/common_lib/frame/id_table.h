// Objects by the ids that callers know them by. Ids go round in their range and leave out those in
// use, so a stale one names nothing for a long time.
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

// Safe from any thread. An object ends with its last holder and never under the table's lock, which
// comes after all others but that of `memory`.
template <typename Object>
class IdTable {
 public:
  using Objects = std::pmr::map<int32_t, std::shared_ptr<Object>>;

  IdTable(int32_t first, int32_t last,
          std::pmr::memory_resource* memory = std::pmr::new_delete_resource())
      : first_(first), last_(last), objects_(memory), latest_(last) {}

  // Returns the object's id, which is in its member `id` before anyone can find it. Throws
  // std::bad_alloc when the memory or the ids have run out.
  int32_t Insert(const std::shared_ptr<Object>& object) EXCLUDES(lock_) {
    base::Lock hold(lock_);
    if (std::cmp_greater(objects_.size(), last_ - first_)) throw std::bad_alloc();
    do {
      latest_ = latest_ == last_ ? first_ : latest_ + 1;
    } while (!objects_.try_emplace(latest_, object).second);
    return object->id = latest_;
  }

  // Both give null when there is no such object.
  std::shared_ptr<Object> Find(int32_t id) const EXCLUDES(lock_) {
    base::Lock hold(lock_);
    const auto found = objects_.find(id);
    return found == objects_.end() ? nullptr : found->second;
  }
  std::shared_ptr<Object> Remove(int32_t id) EXCLUDES(lock_) {
    base::Lock hold(lock_);
    auto node = objects_.extract(id);
    return node ? std::move(node.mapped()) : nullptr;
  }

  // By id, in memory of the process.
  std::vector<std::shared_ptr<Object>> All() const EXCLUDES(lock_) {
    base::Lock hold(lock_);
    std::vector<std::shared_ptr<Object>> all;
    for (const auto& [id, object] : objects_) all.push_back(object);
    return all;
  }

  // Needs no memory.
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
