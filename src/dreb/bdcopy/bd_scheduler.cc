#include "dreb/bdcopy/bd_scheduler.h"

#include "common_lib/frame/no_memory.h"
#include "dreb/base/ut.h"
#include "platform/log.h"

namespace oru {

OruBdScheduler::OruBdScheduler() {
  const auto mode = static_cast<uint32_t>(OruUT::getBdCopyMode());
  if (mode <= 7) platform::Log("BD Copy : 0x%x\n", mode);
}

int32_t OruBdScheduler::AcquireOwnership(std::string_view title_id, Token& token) {
  return frame::OrNoMemory(kNoMemory, [&] {
    base::Lock hold(mutex_);
    if (owner_ != nullptr) return kRefused;
    owner_ = MakeShared<orustring>(title_id);
    token = owner_.get();
    return 0;
  });
}

int32_t OruBdScheduler::ReleaseOwnership(Token token) {
  base::Lock hold(mutex_);
  const int32_t result = IsOwner(token) ? controller_.Stop() : kRefused;
  if (result < 0) return result;
  owner_ = nullptr;
  return 0;
}

int32_t OruBdScheduler::GetTitleId(Token token, orustring& title_id) const {
  base::Lock hold(mutex_);
  if (!IsOwner(token)) return kRefused;
  title_id = *owner_;
  return 0;
}

}  // namespace oru
