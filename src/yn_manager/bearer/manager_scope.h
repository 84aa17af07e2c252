// From Begin to End of this scope, cancelling its handle aborts a blocking call to the account
// manager.
#pragma once

#include <cstdint>

#include "yn/ynext/handle/handle.h"

namespace kro::yn {

class YnManagerCancelableScope final : public CancelableScope {
 public:
  explicit YnManagerCancelableScope(int32_t request_id) : request_id_(request_id) {}
  ~YnManagerCancelableScope() override { End(0); }  // in case the call has thrown

 private:
  void CancelImpl(int32_t) override;

  const int32_t request_id_;
};

}  // namespace kro::yn
