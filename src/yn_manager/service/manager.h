// The single object that all functions of the account manager use.
#pragma once

#include <cstdint>
#include <memory_resource>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "common_lib/frame/instance.h"
#include "yn_manager/service/blocking_requests.h"
#include "yn_manager/service/users/login_service.h"

namespace KroYnManager {

inline constexpr char kHulTag[] = "YnMgrHul";

class Manager {
 public:
  int32_t Start();
  void Terminate();

  // Replaces the stored list with a copy of this one. If memory is short, it throws std::bad_alloc
  // and no list is stored. After the manager's end it fails.
  int32_t SetContentRestriction(std::span<const KroYnAgeRestriction> list);

 private:
  bool has_memory_ = false;
  bool has_core_ = false;
  Network network_;
  WorkerThreadPool workers_;
  base::Mutex restrictions_mutex_;
  // Has no value after the end, which destroys the heap that the list is in.
  std::optional<std::pmr::vector<KroYnAgeRestriction>> restrictions_
      GUARDED_BY(restrictions_mutex_){std::in_place, Memory()};

 public:
  HulCbMgr callbacks;
  LoginSvc login{callbacks, workers_};
  BlockingRequestMgr requests{workers_};
};

using TheManager = frame::Instance<Manager, frame::Refusals{
                                                KRO_YN_MANAGER_ERROR_NOT_INITIALIZED,
                                                KRO_YN_MANAGER_ERROR_ALREADY_INITIALIZED,
                                                KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT,
                                                KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY,
                                            }>;

}  // namespace KroYnManager
