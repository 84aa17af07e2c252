#include "yn/auth/request.h"

#include <new>

#include "yn/auth/exchange/request_object.h"

namespace {

using kro::yn::auth::Request;

template <typename Kind>
int32_t Create(const KroYnAuthTokenConfig* config, Kind** request) {
  if (request == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  *request = nullptr;
  if (config == nullptr || config->allocator.malloc == nullptr ||
      config->allocator.free == nullptr) {
    return KRO_YN_ERROR_INVALID_ARGUMENT;
  }
  void* const block = config->allocator.Allocate(sizeof(Kind));
  if (block == nullptr) return KRO_YN_ERROR_OUT_OF_MEMORY;
  *request = new (block) Kind(*config);
  return 0;
}

int32_t Abort(Request* request) {
  if (request == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  request->Abort();
  return 0;
}

int32_t Destroy(Request* request) {
  const int32_t result = Abort(request);
  if (result >= 0) request->Release();
  return result;
}

}  // namespace

int32_t kroYnAuthTokenCreateRequest(const KroYnAuthTokenConfig* config,
                                    KroYnAuthTokenRequest** request) {
  return Create(config, request);
}
int32_t kroYnAuthCoreCreateRequest(const KroYnAuthCoreConfig* config,
                                   KroYnAuthCoreRequest** request) {
  return Create(config, request);
}

int32_t kroYnAuthTokenDestroyRequest(KroYnAuthTokenRequest* request) { return Destroy(request); }
int32_t kroYnAuthCoreDestroyRequest(KroYnAuthCoreRequest* request) { return Destroy(request); }

int32_t kroYnAuthTokenAbortRequest(KroYnAuthTokenRequest* request) { return Abort(request); }
int32_t kroYnAuthCoreAbortRequest(KroYnAuthCoreRequest* request) { return Abort(request); }

int32_t kroYnAuthCoreSetTimeout(KroYnAuthCoreRequest* request, int32_t resolve_retries,
                                uint32_t resolve_timeout, uint32_t connect_timeout,
                                uint32_t send_timeout, uint32_t receive_timeout) {
  if (request == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  request->SetTimeouts(
      {resolve_retries, resolve_timeout, connect_timeout, send_timeout, receive_timeout});
  return 0;
}
