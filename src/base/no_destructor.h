// A static object that is never destroyed, because threads still use it while the process ends:
//
//   Table& TheTable() {
//     static base::NoDestructor<Table> table;
//     return *table;
//   }
#pragma once

#include <new>
#include <utility>

namespace base {

template <typename T>
class NoDestructor {
 public:
  template <typename... Arguments>
  explicit NoDestructor(Arguments&&... arguments)
      : object_(*::new (storage_) T(std::forward<Arguments>(arguments)...)) {}
  NoDestructor(const NoDestructor&) = delete;
  NoDestructor& operator=(const NoDestructor&) = delete;

  T& operator*() const { return object_; }
  T* operator->() const { return &object_; }

 private:
  alignas(T) unsigned char storage_[sizeof(T)];
  T& object_;
};

}  // namespace base
