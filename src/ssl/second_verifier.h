// A chain hook that does without OpenSSL's validation, and also knows certificates that were issued
// by fraud. No context installs it.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "ssl/verification.h"

namespace ssl {

// `chain` is as the server has sent it: its own certificate, then the others in any order. Returns
// the verdict. Options of 0 count as the default ones.
int32_t verifyCb(Verification& verification, std::vector<X509*> chain);

// 0 if a certificate's name covers the host. "*" stands for any text, the last one for a text
// without a dot.
int32_t cmp_cn(std::string_view pattern, std::string_view host);

}  // namespace ssl
