// The five threads on which the manager talks to the servers. Worker 0 takes the commands of no
// user. A user with commands outstanding is bound to one of the other four, so those run in order,
// and each finds in the cache what the one before has fetched.
//
// Start and Stop belong to the manager's start and end; the rest is safe from any thread.
#pragma once

#include <array>
#include <cstdint>
#include <list>
#include <memory>
#include <memory_resource>

#include "base/mutex.h"
#include "yn_manager/service/workers/command.h"
#include "yn_manager/service/workers/network.h"

namespace KroYnManager {

class WorkerThreadPool {
 public:
  // Worker 0 uses `system_network`, the others open their own. Stop undoes it, also half of it.
  int32_t Start(const Network& system_network);
  // Ends every command with KRO_YN_MANAGER_ERROR_ABORTED.
  void Stop();

  // A command that is refused is gone, and its callback is never called. Null is a lack of memory.
  int32_t Enqueue(std::unique_ptr<Command> command) EXCLUDES(mutex_);

  // Breaks off the request's exchange, or ends its waiting command on this thread; no later one is
  // accepted. The caller holds none of the manager's locks.
  int32_t Abort(int32_t request_id) EXCLUDES(mutex_);
  // The same, and the request goes: at once, or with its command, which still writes to it.
  int32_t Delete(int32_t request_id) EXCLUDES(mutex_);

 private:
  friend class Command;

  struct Worker {
    const Network* network = nullptr;
    Network own_network;
    kro::yn::WorkQueue queue;
  };
  static constexpr size_t kWorkers = 5;

  // A command from its queueing to the end of its completion.
  struct Job {
    const Command* command;
    size_t worker;
    bool deletes_request;
  };

  int32_t StartWorker(size_t index, const Network& system_network);
  size_t ChooseWorker(int32_t user_id) REQUIRES(mutex_);
  Job* FindJob(int32_t Command::Address::*field, int32_t value) REQUIRES(mutex_);
  kro::yn::WorkQueue* QueueOf(int32_t request_id) EXCLUDES(mutex_);
  void Release(const Command& command) EXCLUDES(mutex_);

  base::Mutex mutex_;
  std::pmr::list<Job> jobs_ GUARDED_BY(mutex_){Memory()};
  std::array<int, kWorkers> users_on_ GUARDED_BY(mutex_) = {};
  std::array<Worker, kWorkers> workers_;
};

}  // namespace KroYnManager
