// The one object behind the calls of a service, from the service's start to its end. A call that
// overlaps the end keeps the object alive until it returns.
//
// `T` has a Terminate(), which undoes a start, also half of one.
#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <new>

#include "base/mutex.h"
#include "net/libnet/net_error.h"

namespace net {

template <typename T, int32_t kNotInitialized, int32_t kAlreadyInitialized, int32_t kNullPointer>
class Instance {
 public:
  // Makes the object and gives it to `start`.
  template <typename Work>
  static int32_t Init(Work start) try {
    Holder& holder = TheHolder();
    base::Lock one_at_a_time(holder.init_lock);
    if (holder.Get() != nullptr) return kAlreadyInitialized;
    const auto object = std::make_shared<T>();
    const int32_t result = start(*object);
    if (result == 0) {
      holder.Set(object);
    } else {
      object->Terminate();
    }
    return result;
  } catch (const std::bad_alloc&) {
    return ResultOfError(platform::kNoMemory);
  }

  // Calls are served until Terminate() has returned: the last callbacks may make some.
  static int32_t Term() {
    Holder& holder = TheHolder();
    base::Lock one_at_a_time(holder.init_lock);
    if (const auto object = holder.Get()) object->Terminate();
    holder.Set(nullptr);
    return 0;
  }

  // The frame of a call: gives the object to `work`, unless one of the caller's `pointers` is null.
  template <typename Work>
  static int32_t With(std::initializer_list<const void*> pointers, Work work) {
    const auto object = TheHolder().Get();
    if (object == nullptr) return kNotInitialized;
    if (std::ranges::find(pointers, nullptr) != pointers.end()) return kNullPointer;
    return work(*object);
  }

 private:
  struct Holder {
    std::shared_ptr<T> Get() {
      base::Lock hold(lock);
      return object;
    }
    void Set(const std::shared_ptr<T>& next) {
      base::Lock hold(lock);
      object = next;
    }

    base::Mutex init_lock;
    base::Mutex lock;
    std::shared_ptr<T> object GUARDED_BY(lock);
  };

  // Lives as long as the process: the object's threads still run while that ends.
  static Holder& TheHolder() {
    static auto* const holder = new Holder;
    return *holder;
  }
};

}  // namespace net
