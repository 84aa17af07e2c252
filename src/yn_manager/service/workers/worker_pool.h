// The five threads on which the manager talks to the servers. Worker 0 takes the commands that
// belong to no user, and the other four take those of the users. All unfinished commands of a user
// are on the same worker. They therefore run in order, and each finds in the cache what the
// previous one has fetched.
//
// The manager's start and end call Start and Stop. All other calls are safe from any thread.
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
  // Starts all workers. Worker 0 uses `system_network`, and each of the others opens a network of
  // its own. If this fails, call Stop to end what has been started.
  int32_t Start(const Network& system_network);
  // Ends every command with KRO_YN_MANAGER_ERROR_ABORTED, and then the workers.
  void Stop();

  // Queues the command. If this fails, the command is deleted, and its callback is never called. A
  // null command means that there was no memory for it.
  int32_t Enqueue(std::unique_ptr<Command> command) EXCLUDES(mutex_);

  // Ends the exchange that the request is making. If its command is still queued, the command ends
  // immediately, on the calling thread. No later command is accepted for the request. The caller
  // must hold none of the manager's locks.
  int32_t Abort(int32_t request_id) EXCLUDES(mutex_);
  // Aborts the request and deletes it. If it has a command that hasn't ended, the request is
  // deleted at the end of that command, which still writes to it.
  int32_t Delete(int32_t request_id) EXCLUDES(mutex_);

 private:
  friend class Command;

  struct Worker {
    const Network* network = nullptr;
    Network own_network;
    kro::yn::WorkQueue queue;
  };
  static constexpr size_t kWorkers = 5;

  // A command, from when it is queued to the end of its completion.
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
