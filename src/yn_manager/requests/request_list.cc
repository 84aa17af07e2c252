#include "yn_manager/requests/request_list.h"

#include <new>
#include <utility>

#include "base/no_destructor.h"

namespace KroYnManager {
namespace {

// The ids end at 0x1fffffff, but the heap is full long before that.
constexpr int32_t kFirstId = 0x10000001;

}  // namespace

int32_t Request::Abort() {
  aborted = true;
  return abort_exchange ? abort_exchange() : 0;
}

int32_t Request::Attach(int32_t its_code, std::unique_ptr<KroYnManagerCoreResult> its_result) {
  if (result != nullptr) return KRO_YN_MANAGER_ERROR_RESULT_ALREADY_SET;
  code = its_code;
  result = std::move(its_result);
  return 0;
}

KroYnManagerCoreResultLoginRequest* Request::login_result() const {
  return dynamic_cast<KroYnManagerCoreResultLoginRequest*>(result.get());
}

RequestList& RequestList::Get() {
  static base::NoDestructor<RequestList> list;
  return *list;
}

int32_t RequestList::Start() {
  base::Lock hold(lock_);
  return std::exchange(started_, true) ? KRO_YN_MANAGER_ERROR_ALREADY_INITIALIZED : 0;
}

int32_t RequestList::End() {
  base::Lock hold(lock_);
  if (!std::exchange(started_, false)) return KRO_YN_MANAGER_ERROR_NOT_INITIALIZED;
  for (const auto& [id, request] : requests_) request->Abort();
  requests_.clear();
  return 0;
}

int32_t RequestList::Create(int32_t user_id, bool is_login_request) try {
  base::Lock hold(lock_);
  if (!started_) return KRO_YN_MANAGER_ERROR_NOT_INITIALIZED;
  int32_t id = kFirstId;
  auto next = requests_.begin();
  for (; next != requests_.end() && next->first == id; ++next) ++id;
  const auto request = std::allocate_shared<Request>(requests_.get_allocator());
  request->user_id = user_id;
  request->is_login_request = is_login_request;
  requests_.emplace_hint(next, id, request);
  return id;
} catch (const std::bad_alloc&) {
  return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
}

int32_t RequestList::Delete(int32_t id) {
  base::Lock hold(lock_);
  if (!started_) return KRO_YN_MANAGER_ERROR_NOT_INITIALIZED;
  const auto deleted = requests_.extract(id);
  if (!deleted) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  deleted.mapped()->Abort();
  return 0;
}

int32_t RequestList::AbortAll() {
  base::Lock hold(lock_);
  if (!started_) return KRO_YN_MANAGER_ERROR_NOT_INITIALIZED;
  for (const auto& [id, request] : requests_) request->Abort();
  return 0;
}

int32_t RequestList::Take(int32_t id, Hold& taken) {
  base::Lock hold(lock_);
  if (!started_) return KRO_YN_MANAGER_ERROR_NOT_INITIALIZED;
  const auto found = requests_.find(id);
  if (found == requests_.end()) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  taken.request_ = found->second;
  return 0;
}

}  // namespace KroYnManager
