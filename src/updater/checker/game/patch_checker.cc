#include "updater/checker/game/patch_checker.h"

#include <algorithm>
#include <cstdlib>

#include "system/kernel/process.h"

namespace kro::Updater::Checker {

int32_t PatchChecker::Check(const KroUpsrvUpdateCheckGameUpdateParam& param,
                            KroUpsrvUpdateCheckGameUpdateResult* result) {
  *result = {};
  KroGameUpdateInitParamInternal init = {};
  init.allocate = [](uint32_t size) { return malloc(size); };
  init.free = [](void* block) { free(block); };
  std::ranges::copy(param.titleId, init.titleId);
  std::ranges::copy(param.appVersion, init.appVersion);
  std::ranges::copy(param.contentId, init.contentId);
  std::ranges::copy(param.patchTitleId, init.patchTitleId);
  init.systemVersion = kRunningVersion;
  init.userValue = param.userValue;
  if (const int32_t code = kroGameUpdateInitInternal(&init, &handle_)) return code;

  KroGameUpdateResultInternal found = {};
  if (const int32_t code =
          cancellation_.Run([&] { return kroGameUpdateRunInternal(&handle_, &found); },
                            [&] { kroGameUpdateAbortInternal(&handle_); })) {
    return code;
  }
  has_result_ = true;
  result->status = found.status;
  std::ranges::copy(found.latestVersion, result->latestVersion);
  std::ranges::copy(found.tagName, result->tagName);
  std::ranges::copy(found.title, result->title);
  std::ranges::copy(found.changeInfoUrl, result->changeInfoUrl);
  result->packageCount = found.packageCount;
  result->flags = found.flags;
  result->requiredSystemVersion = found.requiredSystemVersion;
  return 0;
}

int32_t PatchChecker::GetPackageInfo(int32_t index, KroGameUpdatePkgInfo* info) {
  if (cancellation_.IsCanceled()) return kCheckCanceled;
  if (!has_result_) return kNoResultYet;
  return kroGameUpdateGetPkgInfoInternal(&handle_, index, info) == 0 ? 0 : kBadCheckArgument;
}

}  // namespace kro::Updater::Checker
