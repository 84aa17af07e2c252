#include "updater/core/updater_ryx.h"

#include <algorithm>
#include <array>

#include "base/mutex.h"
#include "base/text.h"
#include "updater/core/upsrv.h"

namespace {

using namespace kro::Updater;

class Adapter {
 public:
  int32_t Register(KroUpdaterRyxCallback callback, void* argument, int32_t* handle) {
    base::Lock hold(lock_);
    if (callback_ != nullptr) return kRefused;
    callback_ = callback;
    argument_ = argument;
    *handle = kOnlyHandle;
    for (size_t i = 0; i < waiting_count_; ++i) callback_(waiting_[i], argument_);
    waiting_count_ = 0;
    return 0;
  }

  int32_t Unregister(int32_t handle) {
    base::Lock hold(lock_);
    if (handle != kOnlyHandle || callback_ == nullptr) return kBadParameter;
    callback_ = nullptr;
    return 0;
  }

  void Deliver(const KroUpdaterRyxCallbackEvent& event) {
    base::Lock hold(lock_);
    if (callback_ != nullptr) return callback_(event, argument_);
    if (waiting_count_ == waiting_.size()) {
      std::shift_left(waiting_.begin(), waiting_.end(), 1);
      --waiting_count_;
    }
    waiting_[waiting_count_++] = event;
  }

 private:
  static constexpr int32_t kOnlyHandle = 1;

  base::Mutex lock_;
  KroUpdaterRyxCallback callback_ GUARDED_BY(lock_) = nullptr;
  void* argument_ GUARDED_BY(lock_) = nullptr;
  // The events that wait for a client, the oldest first.
  std::array<KroUpdaterRyxCallbackEvent, 10> waiting_ GUARDED_BY(lock_) = {};
  size_t waiting_count_ GUARDED_BY(lock_) = 0;
};

constinit Adapter adapter;
constinit int32_t service_handle = 0;  // only the thread that starts and ends modules uses it

void Convert(const KroUpsrvUpdateCheckCallbackEvent* event, void*) {
  KroUpdaterRyxCallbackEvent report = {};
  report.type = event->type;
  report.size = sizeof report;
  report.error_code = event->errorCode;
  switch (event->type) {
    case KRO_UPSRV_EVENT_NEXT_CHECK:
      kroRtcFormatRFC2822LocalTime(report.datetime, &event->nextCheckTime);
      break;
    case KRO_UPSRV_EVENT_SYSTEM_CHECK:
      report.result = event->result;
      break;
    case KRO_UPSRV_EVENT_GAME_CHECK:
      report.result = event->gameResult.status;
      base::CopyTerminated(report.title_id, base::FieldText(event->gameParam.titleId));
      base::CopyTerminated(report.app_ver, base::FieldText(event->gameParam.appVersion));
      break;
    default:
      return;
  }
  adapter.Deliver(report);
}

}  // namespace

int32_t kroUpdaterRyxInit() {
  // The service may be running already. If it has really failed to start, the next call fails too.
  kroUpsrvInitializeInt(nullptr);
  return kroUpsrvUpdateCheckRegisterCallbackInt(Convert, nullptr, &service_handle);
}

int32_t kroUpdaterRyxTerm() {
  kroUpsrvUpdateCheckUnregisterCallbackInt(service_handle);
  return 0;
}

int32_t kroUpdaterRyxRegisterCallback(KroUpdaterRyxCallback callback, void* argument,
                                      int32_t* handle) {
  if (callback == nullptr || handle == nullptr) return kBadParameter;
  return adapter.Register(callback, argument, handle);
}

int32_t kroUpdaterRyxUnregisterCallback(int32_t handle) { return adapter.Unregister(handle); }
