#include "updater/checker/game/game_update.h"

#include <cstdio>
#include <memory>
#include <memory_resource>
#include <utility>

#include "base/mutex.h"
#include "base/text.h"
#include "common_lib/frame/no_memory.h"
#include "platform/wait.h"
#include "updater/checker/game/version_file.h"
#include "updater/checker/game/version_request.h"
#include "updater/update/console.h"

using kro::Updater::Checker::AppVersion;

// The state of one check. The object and its packages use memory from the caller's `allocate`.
class GameUpdateContext final : private std::pmr::memory_resource {
 public:
  struct Deleter {
    void operator()(GameUpdateContext* context) const {
      const auto free = context->param_.free;
      context->~GameUpdateContext();
      free(context);
    }
  };

  GameUpdateContext(const KroGameUpdateInitParamInternal& param, AppVersion installed)
      : param_(param),
        file_(installed, base::FieldText(param.contentId), kro::Updater::LanguageCode(), this) {}

  ~GameUpdateContext() override {
    base::Lock hold(lock_);
    if (state_ == State::kRunning) AbortRequest();
    while (state_ == State::kRunning) ended_.Wait(lock_);
  }

  int32_t Prepare() {
    return request_.Prepare(
        base::FieldText(param_.patchTitleId[0] != '\0' ? param_.patchTitleId : param_.titleId));
  }

  int32_t Run(KroGameUpdateResultInternal* result) {
    base::Lock hold(lock_);
    if (state_ != State::kReady) return state_ == State::kDone ? 0 : KRO_GAME_UPDATE_ERROR_BUSY;
    state_ = State::kRunning;
    KroGameUpdateResultInternal found = {};
    int32_t code = 0;
    if (!aborted_) {
      base::Unlock meanwhile(lock_);
      code = frame::OrNoMemory(KRO_GAME_UPDATE_ERROR_NO_MEMORY, [&] { return Ask(&found); });
    }
    state_ = State::kDone;
    ended_.NotifyAll();
    if (aborted_) return KRO_GAME_UPDATE_ERROR_ABORTED;
    if (code == 0) *result = found;
    return code;
  }

  int32_t GetPkgInfo(int32_t index, KroGameUpdatePkgInfo* info) {
    base::Lock hold(lock_);
    if (state_ != State::kDone || static_cast<size_t>(index) >= file_.packages().size()) {
      return KRO_GAME_UPDATE_ERROR_NO_PACKAGE;
    }
    *info = file_.packages()[index].info;
    return 0;
  }

  void Abort() {
    base::Lock hold(lock_);
    if (state_ != State::kDone) AbortRequest();
  }

 private:
  enum class State { kReady, kRunning, kDone };

  void AbortRequest() REQUIRES(lock_) {
    aborted_ = true;
    request_.Abort();
  }

  int32_t Ask(KroGameUpdateResultInternal* result) {
    if (IntegerSetting(setting::kOnlineTestPatch).value_or(0) != 0) {
      result->status = KRO_GAME_UPDATE_PATCH;
      base::CopyTerminated(result->latestVersion, "00.00");
      result->flags = KRO_GAME_UPDATE_FLAG_TEST | KRO_GAME_UPDATE_FLAG_MANDATORY;
      return 0;
    }
    bool has_file;
    if (const int32_t code = request_.Run(file_, &has_file)) return code;
    base::CopyTerminated(result->tagName, file_.tag_name());
    if (!has_file || file_.mandatory()) result->flags = KRO_GAME_UPDATE_FLAG_MANDATORY;
    if (!file_.packages().empty()) DescribePatch(result);
    return 0;
  }

  void DescribePatch(KroGameUpdateResultInternal* result) const {
    const auto& newest = file_.packages().back();
    snprintf(result->latestVersion, sizeof result->latestVersion, "%02u.%02u",
             newest.version.major % 100u, newest.version.minor % 100u);
    base::CopyTerminated(result->title, newest.title);
    base::CopyTerminated(result->changeInfoUrl, newest.change_info_url);
    result->packageCount = static_cast<uint32_t>(file_.packages().size());
    result->requiredSystemVersion = file_.required_system_version();
    result->status = result->requiredSystemVersion > param_.systemVersion
                         ? KRO_GAME_UPDATE_PATCH_NEEDS_SYSTEM_UPDATE
                         : KRO_GAME_UPDATE_PATCH;
  }

  void* do_allocate(size_t size, size_t) override {
    void* block = param_.allocate(static_cast<uint32_t>(size));
    return block != nullptr ? block : throw std::bad_alloc();
  }
  void do_deallocate(void* block, size_t, size_t) override { param_.free(block); }
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }

  const KroGameUpdateInitParamInternal param_;
  kro::Updater::Checker::VersionFile file_;  // until the run is over, only the run may use it
  kro::Updater::Checker::VersionRequest request_;

  base::Mutex lock_;
  platform::Condition ended_;
  State state_ GUARDED_BY(lock_) = State::kReady;
  bool aborted_ GUARDED_BY(lock_) = false;
};

namespace {

int32_t CheckArguments(const KroGameUpdateHandleInternal* handle, const void* output) {
  if (handle == nullptr || output == nullptr) return KRO_GAME_UPDATE_ERROR_ARGUMENT;
  return handle->context == nullptr ? KRO_GAME_UPDATE_ERROR_NOT_INITIALIZED : 0;
}

}  // namespace

int32_t kroGameUpdateInitInternal(const KroGameUpdateInitParamInternal* param,
                                  KroGameUpdateHandleInternal* handle) {
  if (param == nullptr || handle == nullptr) return KRO_GAME_UPDATE_ERROR_ARGUMENT;
  *handle = {};
  const std::string_view version = base::FieldText(param->appVersion);
  const auto installed = version.empty() ? AppVersion() : AppVersion::Parse(version);
  if (param->allocate == nullptr || param->free == nullptr || param->reserved != 0 || !installed) {
    return KRO_GAME_UPDATE_ERROR_ARGUMENT;
  }
  void* block = param->allocate(sizeof(GameUpdateContext));
  if (block == nullptr) return KRO_GAME_UPDATE_ERROR_NO_MEMORY;
  std::unique_ptr<GameUpdateContext, GameUpdateContext::Deleter> context(
      new (block) GameUpdateContext(*param, *installed));
  const int32_t result =
      frame::OrNoMemory(KRO_GAME_UPDATE_ERROR_NO_MEMORY, [&] { return context->Prepare(); });
  if (result == 0) handle->context = context.release();
  return result;
}

int32_t kroGameUpdateRunInternal(KroGameUpdateHandleInternal* handle,
                                 KroGameUpdateResultInternal* result) {
  if (const int32_t refusal = CheckArguments(handle, result)) return refusal;
  return handle->context->Run(result);
}

int32_t kroGameUpdateGetPkgInfoInternal(KroGameUpdateHandleInternal* handle, int32_t index,
                                        KroGameUpdatePkgInfo* info) {
  if (const int32_t refusal = CheckArguments(handle, info)) return refusal;
  return handle->context->GetPkgInfo(index, info);
}

int32_t kroGameUpdateAbortInternal(KroGameUpdateHandleInternal* handle) {
  if (const int32_t refusal = CheckArguments(handle, handle)) return refusal;
  handle->context->Abort();
  return 0;
}

int32_t kroGameUpdateTermInternal(KroGameUpdateHandleInternal* handle) {
  if (const int32_t refusal = CheckArguments(handle, handle)) return refusal;
  GameUpdateContext::Deleter()(handle->context);
  *handle = {};
  return 0;
}
