// The one object behind the account manager's functions.
#pragma once

#include <cstdint>
#include <memory_resource>
#include <span>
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

  // Throws std::bad_alloc, and then holds none.
  void SetContentRestriction(std::span<const KroYnAgeRestriction> list);

 private:
  bool has_memory_ = false;
  bool has_core_ = false;
  Network network_;
  WorkerThreadPool workers_;
  base::Mutex restrictions_mutex_;
  std::pmr::vector<KroYnAgeRestriction> restrictions_ GUARDED_BY(restrictions_mutex_){Memory()};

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
