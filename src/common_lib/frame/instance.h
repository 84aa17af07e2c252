// Keeps the state of a service that exists once in the process. The service puts its state into an
// object of a class `T`. Init makes that object when the service starts, every public function of
// the service finds it through a Call, and Term destroys it when the service ends.
//
// `T` has a member function Terminate(), which undoes a start, even one that failed halfway.
#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <memory>

#include "base/mutex.h"
#include "base/no_destructor.h"
#include "common_lib/frame/no_memory.h"

namespace frame {

// The service's own result codes for the calls that Instance refuses on its behalf.
struct Refusals {
  int32_t not_initialized;
  int32_t already_initialized;
  int32_t null_pointer;
  int32_t no_memory;
};

template <typename T, Refusals kRefusals>
class Instance {
 public:
  // Starts the service: makes the object and calls `start(object)`. Returns what `start` returns.
  // If that is 0, the service has started, and from then on its public functions find the object.
  // Otherwise the object is terminated and destroyed.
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

  // Ends the service. Its public functions still work while Terminate() runs, because the callbacks
  // that it waits for may call them. Returns 0, or `if_absent` if the service isn't started.
  static int32_t Term(int32_t if_absent = 0) {
    base::Lock one_at_a_time(TheHolder().init_lock);
    const auto object = Get();
    if (object == nullptr) return if_absent;
    object->Terminate();
    Set(nullptr);
    return 0;
  }

  // Every public function of the service begins with one of these. It finds the object and keeps it
  // alive until the function returns, even if another thread ends the service meanwhile:
  //
  //   const TheService::Call service({count});
  //   if (!service) return service.error();
  //   *count = service->Count();
  //   return 0;
  //
  // The call is refused if the service isn't started, or if one of the `pointers` that the caller
  // gave is null.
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

  // Makes a Call and returns what `work(object)` returns, for public functions that need nothing
  // else. Returns the code `no_memory` if `work` throws std::bad_alloc.
  template <typename Work>
  static int32_t With(std::initializer_list<const void*> pointers, Work work) {
    const Call call(pointers);
    if (!call) return call.error();
    return OrNoMemory(kRefusals.no_memory, [&] { return work(*call); });
  }

  // Returns the object, or null before the start and after the end of the service.
  static std::shared_ptr<T> Get() {
    Holder& holder = TheHolder();
    base::Lock hold(holder.lock);
    return holder.object;
  }

 private:
  struct Holder {
    // Held during the whole of Init and Term, so that only one thread starts or ends the service.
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
