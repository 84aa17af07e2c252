// The push client's own pool of the socket layer, SSL context, HTTP context and HTTP client. They
// are made after the push heap and before the client's threads, and don't change while those run.
#pragma once

#include <cstdint>

namespace kro::yn {
class YnHttpClient;
}

namespace kro::yn::push {

// Fatal when they are there already. A failure leaves none.
int32_t NetInit();
void NetTerm();

// -1 when there is none.
int32_t GetNetMemId();
int32_t GetSslCtxId();
int32_t GetHttpCtxId();
// Fatal when there is none.
YnHttpClient* GetYnHttpClient();

}  // namespace kro::yn::push
