// The one object behind the calls of a service, from the service's start to its end. A call that
// overlaps the end keeps the object alive until it returns.
//
// `T` has a Terminate(), which undoes a start, also half of one.
#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <memory>

#include "base/mutex.h"
#include "base/no_destructor.h"
#include "common_lib/frame/no_memory.h"

namespace frame {

// The service's own codes for what the frame refuses.
struct Refusals {
  int32_t not_initialized;
  int32_t already_initialized;
  int32_t null_pointer;
  int32_t no_memory;
};

template <typename T, Refusals kRefusals>
class Instance {
 public:
  // Makes the object and gives it to `start`. Calls find it only when that has returned 0.
  template <typename Work>
  static int32_t Init(Work start) {
    Holder& holder = TheHolder();
    base::Lock one_at_a_time(holder.init_lock);
    if (Get() != nullptr) return kRefusals.already_initialized;
    std::shared_ptr<T> object;
    const int32_t result = OrNoMemory(kRefusals.no_memory, [&] {
      object = std::make_shared<T>();
      return start(*object);
    });
    if (result == 0) {
      Set(object);
    } else if (object != nullptr) {
      object->Terminate();
    }
    return result;
  }

  // Calls are served until Terminate() has returned: the last callbacks may make some. Returns 0,
  // or `if_absent` when there is nothing to end.
  static int32_t Term(int32_t if_absent = 0) {
    base::Lock one_at_a_time(TheHolder().init_lock);
    const auto object = Get();
    if (object == nullptr) return if_absent;
    object->Terminate();
    Set(nullptr);
    return 0;
  }

  // A call from its first check to its end, which keeps the object:
  //
  //   const TheService::Call service({count});
  //   if (!service) return service.error();
  //   *count = service->Count();
  //   return 0;
  //
  // It is refused when there is no object, and then when one of the caller's `pointers` is null.
  class [[nodiscard]] Call {
   public:
    explicit Call(std::initializer_list<const void*> pointers = {}) : object_(Get()) {
      if (object_ == nullptr) {
        error_ = kRefusals.not_initialized;
      } else if (std::ranges::find(pointers, nullptr) != pointers.end()) {
        error_ = kRefusals.null_pointer;
      }
    }

    explicit operator bool() const { return error_ == 0; }
    int32_t error() const { return error_; }
    T& operator*() const { return *object_; }
    T* operator->() const { return object_.get(); }

   private:
    const std::shared_ptr<T> object_;
    int32_t error_ = 0;
  };

  // Makes a call of which `work(object)` is the whole, and gives the refusal for no memory if
  // `work` throws std::bad_alloc.
  template <typename Work>
  static int32_t With(std::initializer_list<const void*> pointers, Work work) {
    const Call call(pointers);
    if (!call) return call.error();
    return OrNoMemory(kRefusals.no_memory, [&] { return work(*call); });
  }

  // Null before the start and after the end.
  static std::shared_ptr<T> Get() {
    Holder& holder = TheHolder();
    base::Lock hold(holder.lock);
    return holder.object;
  }

 private:
  struct Holder {
    base::Mutex init_lock;
    base::Mutex lock;
    std::shared_ptr<T> object GUARDED_BY(lock);
  };

  static Holder& TheHolder() {
    static base::NoDestructor<Holder> holder;
    return *holder;
  }

  static void Set(const std::shared_ptr<T>& object) {
    Holder& holder = TheHolder();
    base::Lock hold(holder.lock);
    holder.object = object;
  }
};

}  // namespace frame
