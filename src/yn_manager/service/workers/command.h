// One operation that a worker runs. As soon as it is queued, the worker's queue owns it, and ends
// it exactly once:
//
//   Run on the worker, unless it is cancelled first -> Complete -> the requester's callback
#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "common_lib/frame/no_memory.h"
#include "system/user_service/user_service.h"
#include "yn/ynext/thread/work_queue.h"
#include "yn_manager/data/memory.h"
#include "yn_manager/data/yn_manager_error.h"

namespace KroYnManager {

class WorkerThreadPool;

// The function that is called when a requester's operation has ended. It is called once for each
// operation that was accepted. That may happen on the requester's own thread and under the login
// service's lock, so the function must only store or signal the outcome.
struct RequestCallback {
  void operator()(int32_t request_id, int32_t outcome) const {
    if (function != nullptr) function(request_id, outcome, argument);
  }

  void (*function)(int32_t request_id, int32_t outcome, void* argument) = nullptr;
  void* argument = nullptr;
};

// Ids from here on are for commands that nobody waits for, and that have no request in the list.
constexpr int32_t kFirstInternalRequestId = 0x70000000;

class Command : public kro::yn::WorkItem {
 public:
  struct Address {
    int32_t request_id;
    int32_t user_id;  // or kNoUser
    RequestCallback callback;
    bool owns_request = false;  // nobody else has the request, so it is deleted with the command
  };

  explicit Command(const Address& address) : WorkItem("KroYnManagerWorkItem"), address_(address) {}

 private:
  friend class WorkerThreadPool;

  // Turns the result of Run, or the code of a cancellation, into the outcome. No lock is held
  // during the call.
  virtual int32_t Complete(int32_t result) = 0;

  void Cancel(int32_t error) final;
  void Finish(int32_t result) final;

  const Address address_;
  WorkerThreadPool* pool_ = nullptr;
};

// Makes a command whose inputs are what `run` captures. Returns null if memory is short.
template <typename RunStep, typename CompleteStep>
std::unique_ptr<Command> MakeCommand(const Command::Address& address, RunStep run,
                                     CompleteStep complete) {
  struct Steps final : Command {
    Steps(const Address& to, RunStep&& first, CompleteStep&& second)
        : Command(to), run_(std::move(first)), complete_(std::move(second)) {}
    int32_t Run() override { return frame::OrNoMemory(KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY, run_); }
    int32_t Complete(int32_t result) override { return complete_(result); }

    RunStep run_;
    CompleteStep complete_;
  };
  return std::unique_ptr<Command>(new (Allocator())
                                      Steps(address, std::move(run), std::move(complete)));
}

}  // namespace KroYnManager
