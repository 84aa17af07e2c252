#include "yn_manager/service/workers/worker_pool.h"

#include <algorithm>
#include <new>
#include <string>

#include "platform/log.h"
#include "yn_manager/data/yn_manager_error.h"
#include "yn_manager/requests/core.h"

namespace KroYnManager {
namespace {

using Address = Command::Address;

constexpr char kTag[] = "YnMgrWkrThread";
constexpr int32_t kWorkerSslPoolSize = 0x28000;
constexpr uint32_t kStackSize = 0x8000;

// Assigns the request to the user, unless it already is that user's. It can never be used for
// another user.
int32_t BindRequest(int32_t request_id, int32_t user_id) {
  int32_t owner = kNoUser;
  const int32_t result = _kroYnManagerRequestGetLocalUserId(request_id, &owner);
  if (result < 0 || user_id == kNoUser || user_id == owner) return result;
  if (owner != kNoUser) return KRO_YN_MANAGER_ERROR_INTERNAL;
  return _kroYnManagerRequestSetLocalUserId(request_id, user_id);
}

int32_t PrepareRequest(const Address& address, const Network& network) {
  const int32_t id = address.request_id;
  if (id >= kFirstInternalRequestId) return 0;
  int32_t result = BindRequest(id, address.user_id);
  // If the request has been aborted already, it is refused here. Otherwise its command might have
  // to wait for another exchange that hangs.
  if (result >= 0) result = _kroYnManagerRequestCheckAbortAndCanceled(id);
  if (result < 0) return result;
  return _kroYnManagerRequestSetHttpCtxId(id, network.http_context(), network.http_template());
}

}  // namespace

int32_t WorkerThreadPool::Start(const Network& system_network) {
  for (size_t index = 0; index < kWorkers; ++index) {
    if (const int32_t result = StartWorker(index, system_network); result < 0) {
      platform::Log("[%s\t] InitObjectPool() m_workQueue->Init failed. 0x%08x\n", kTag, result);
      return result;
    }
  }
  return 0;
}

int32_t WorkerThreadPool::StartWorker(size_t index, const Network& system_network) {
  Worker& worker = workers_[index];
  worker.network = index == 0 ? &system_network : &worker.own_network;
  int32_t result =
      index == 0 ? 0 : worker.own_network.Open(kWorkerSslPoolSize, kTag, "networkInit");
  const std::string name = "KroYnMgrWorkerThreadQueue" + std::to_string(index);
  if (result >= 0) result = worker.queue.Init(name.c_str(), 0, kStackSize, 0);
  return result < 0 ? result : worker.queue.Start();
}

void WorkerThreadPool::Stop() {
  for (Worker& worker : workers_) worker.queue.CancelAll(KRO_YN_MANAGER_ERROR_ABORTED);
  for (Worker& worker : workers_) {
    worker.queue.Destroy();
    worker.own_network.Close();
  }
}

int32_t WorkerThreadPool::Enqueue(std::unique_ptr<Command> command) {
  if (command == nullptr) return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
  const Address address = command->address_;
  command->pool_ = this;

  base::Lock hold(mutex_);
  const size_t index = ChooseWorker(address.user_id);
  Worker& worker = workers_[index];
  const bool first_of_user = FindJob(&Address::user_id, address.user_id) == nullptr;
  int32_t result = PrepareRequest(address, *worker.network);
  if (result < 0) return result;
  try {
    jobs_.push_back({command.get(), index, address.owns_request});
  } catch (const std::bad_alloc&) {
    return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
  }
  if ((result = worker.queue.Enqueue(address.request_id, command.get())) < 0) {
    jobs_.pop_back();
    return result;
  }
  command.release();
  users_on_[index] += first_of_user;
  return result;
}

int32_t WorkerThreadPool::Abort(int32_t request_id) {
  // The request is marked first. If its command isn't found below, it may still be queued later,
  // and Enqueue will see the mark.
  const int32_t result = kroYnManagerCoreAbortRequest(request_id);
  kro::yn::WorkQueue* const queue = QueueOf(request_id);
  if (queue == nullptr) return result;
  queue->Cancel(request_id, KRO_YN_MANAGER_ERROR_ABORTED);
  return 0;
}

int32_t WorkerThreadPool::Delete(int32_t request_id) {
  Abort(request_id);
  base::Lock hold(mutex_);
  Job* const job = FindJob(&Address::request_id, request_id);
  if (job == nullptr) return kroYnManagerCoreDeleteRequest(request_id);
  job->deletes_request = true;
  return 0;
}

size_t WorkerThreadPool::ChooseWorker(int32_t user_id) {
  if (user_id == kNoUser) return 0;
  if (const Job* job = FindJob(&Address::user_id, user_id)) return job->worker;
  return std::min_element(users_on_.begin() + 1, users_on_.end()) - users_on_.begin();
}

WorkerThreadPool::Job* WorkerThreadPool::FindJob(int32_t Address::*field, int32_t value) {
  for (Job& job : jobs_) {
    if (job.command->address_.*field == value) return &job;
  }
  return nullptr;
}

kro::yn::WorkQueue* WorkerThreadPool::QueueOf(int32_t request_id) {
  base::Lock hold(mutex_);
  const Job* const job = FindJob(&Address::request_id, request_id);
  return job == nullptr ? nullptr : &workers_[job->worker].queue;
}

void WorkerThreadPool::Release(const Command& command) {
  base::Lock hold(mutex_);
  const auto job = std::ranges::find(jobs_, &command, &Job::command);
  const size_t index = job->worker;
  if (job->deletes_request) kroYnManagerCoreDeleteRequest(command.address_.request_id);
  jobs_.erase(job);
  if (FindJob(&Address::user_id, command.address_.user_id) == nullptr) --users_on_[index];
}

}  // namespace KroYnManager
