// The objects of one kind in a context, by the ids that callers know them by:
//
//   bits 28 to 31   the kind
//   bits 16 to 27   the context's number
//   bits  0 to 15   a serial from 1 on, which goes round and leaves out those in use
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

constexpr int32_t KindOf(int32_t id) { return static_cast<uint32_t>(id) >> 28; }
constexpr int32_t ContextOf(int32_t id) { return id >> 16 & 0xfff; }

// Safe from any thread. An object ends with its last holder and never under the list's lock, which
// comes after all others but that of `memory`. Objects and the list live in their context's memory:
// whoever holds one holds the context too, and lets go of the object first.
template <typename Object>
class ObjectList {
 public:
  using Objects = std::pmr::map<int32_t, std::shared_ptr<Object>>;

  ObjectList(int32_t kind, int32_t context, std::pmr::memory_resource* memory)
      : base_(kind << 28 | context << 16), objects_(memory) {}

  // Returns the object's id, which is in its member `id` before anyone can find it. Throws
  // std::bad_alloc when the memory or the serials have run out.
  int32_t Insert(const std::shared_ptr<Object>& object) EXCLUDES(lock_) {
    base::Lock hold(lock_);
    if (objects_.size() == kMostSerials) throw std::bad_alloc();
    do {
      serial_ = serial_ % kMostSerials + 1;
    } while (!objects_.try_emplace(base_ | serial_, object).second);
    return object->id = base_ | serial_;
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
  static constexpr int32_t kMostSerials = 0xffff;

  const int32_t base_;
  mutable base::Mutex lock_;
  Objects objects_ GUARDED_BY(lock_);
  int32_t serial_ GUARDED_BY(lock_) = 0;
};

}  // namespace frame
