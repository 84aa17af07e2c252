// The system's second way to judge a server's certificates: without OpenSSL's validation, and with
// a list of certificates that were issued to impostors. Nothing in this process uses it, because
// every context uses verification.h.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "ssl/verification.h"

namespace ssl {

// Judges a server by its certificates. `chain` has the server's own certificate first, and then the
// others that it has sent, in any order. Returns 0 or more if the server is accepted, and otherwise
// the failure. If the connection's options are 0, the default ones are used.
int32_t verifyCb(Verification& verification, std::vector<X509*> chain);

// Returns 0 if the name in a certificate, `pattern`, covers the host. Each "*" in it stands for any
// text, except for the last one, which stands for a text without a dot.
int32_t cmp_cn(std::string_view pattern, std::string_view host);

}  // namespace ssl
