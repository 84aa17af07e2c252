// The push client's own network objects: a pool of the socket layer, an SSL context, an HTTP
// context and an HTTP client. They are made after the push heap and before the client's threads,
// and don't change while those threads run.
#pragma once

#include <cstdint>

namespace kro::yn {
class YnHttpClient;
}

namespace kro::yn::push {

// Makes the pool, the contexts and the client. After a failure none of them is left. An assertion
// ends the process if they exist already.
int32_t NetInit();
void NetTerm();

// Returns the pool's id, or -1 before NetInit.
int32_t GetNetMemId();
// Returns the SSL context's id, or -1 before NetInit.
int32_t GetSslCtxId();
// Returns the HTTP context's id, or -1 before NetInit.
int32_t GetHttpCtxId();
// Returns the client. If NetInit hasn't been called, an assertion ends the process.
YnHttpClient* GetYnHttpClient();

}  // namespace kro::yn::push
