// The users who are signed in at this moment, in the account manager's order.
#pragma once

#include <cstdint>
#include <span>

#include "yn_manager/service/yn_manager_hul.h"

namespace kro::yn::push {

constexpr int32_t kMostUsers = 32;

class SignedInUsers {
 public:
  // Fills the list, which is empty before that.
  int32_t Fetch() {
    return kroYnManagerHulGetUserList(KRO_YN_MANAGER_FILTER_SIGNED_IN, users_, kMostUsers, &count_);
  }
  std::span<const KroYnManagerUserInfo> all() const { return std::span(users_).first(count_); }

 private:
  KroYnManagerUserInfo users_[kMostUsers];
  int32_t count_ = 0;
};

}  // namespace kro::yn::push
