// One operation on its way through a worker. The worker's queue owns it from the moment it is
// queued, and ends it exactly once:
//
//   Run on the worker, unless it is cancelled first -> Complete -> the requester's callback
#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "common_lib/frame/no_memory.h"
#include "yn/ynext/thread/work_queue.h"
#include "yn_manager/data/memory.h"
#include "yn_manager/data/yn_manager_error.h"

namespace KroYnManager {

class WorkerThreadPool;

// The way in which a requester hears that an operation has ended. There is one call for each
// operation that was accepted. It may come on the requester's own thread under the login service's
// lock, so the function only takes note.
struct RequestCallback {
  void operator()(int32_t request_id, int32_t outcome) const {
    if (function != nullptr) function(request_id, outcome, argument);
  }

  void (*function)(int32_t request_id, int32_t outcome, void* argument) = nullptr;
  void* argument = nullptr;
};

// The user id of a command or a request that belongs to no user.
constexpr int32_t kNoUser = -1;

// Ids from here on name work that nobody waits for. They are no requests of the list.
constexpr int32_t kFirstInternalRequestId = 0x70000000;

class Command : public kro::yn::WorkItem {
 public:
  struct Address {
    int32_t request_id;
    int32_t user_id;
    RequestCallback callback;
    bool owns_request = false;  // nobody else knows of the request, so it goes with the command
  };

  explicit Command(const Address& address) : WorkItem("KroYnManagerWorkItem"), address_(address) {}

 private:
  friend class WorkerThreadPool;

  // Turns the result of Run, or that of a cancellation, into the outcome. It is called under no
  // lock.
  virtual int32_t Complete(int32_t result) = 0;

  void Cancel(int32_t error) final;
  void Finish(int32_t result) final;

  const Address address_;
  WorkerThreadPool* pool_ = nullptr;
};

// Makes a command whose inputs are what `run` captures. Returns null without memory.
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
