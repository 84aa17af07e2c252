// The public calls that send a request and read its response.

#include "http/client/calls/calls.h"
#include "http/client/engine/engine.h"
#include "http/client/http.h"
#include "net/libnet/resolver/resolver.h"

using namespace http;

namespace {

int32_t RateServer(int32_t request, net::Rating rating) {
  const RequestCall call(request);
  if (!call) return call.error();
  net::RateServer(call->last_server, rating);
  return 0;
}

}  // namespace

int32_t kroHttpSetRequestContentLength(int32_t request, uint64_t length) {
  const RequestCall call(request);
  if (!call) return call.error();
  if (call->state != RequestState::kReady) return kBusy;
  call->content_length = length;
  return 0;
}

int32_t kroHttpAddRequestHeader(int32_t id, const char* name, const char* value, uint32_t mode) {
  if (mode > KRO_HTTP_HEADER_ADD) return kBadArgument;
  return WithSettings(id, When::kAtOnce, [&](KroHttpSettings& settings) {
    if (name == nullptr || value == nullptr) return kBadArgument;
    return settings.headers.Add(name, value, static_cast<KroHttpAddHeaderMode>(mode));
  });
}

int32_t kroHttpAddRequestHeaderRaw(int32_t id, const char* line, uint32_t mode) {
  if (mode != KRO_HTTP_HEADER_ADD) return kBadArgument;
  return WithSettings(id, When::kAtOnce, [&](KroHttpSettings& settings) {
    return line != nullptr ? settings.headers.AddRaw(line) : kBadArgument;
  });
}

int32_t kroHttpRemoveRequestHeader(int32_t id, const char* name) {
  return WithSettings(id, When::kIdle, [&](KroHttpSettings& settings) {
    return name != nullptr ? settings.headers.Remove(name) : kNotFound;
  });
}

int32_t kroHttpRequestGetAllHeaders(int32_t request, KroHttpHeaderItem* items, uint32_t* count,
                                    char* buffer, uint32_t* size) {
  if (items == nullptr && count == nullptr) return kBadArgument;
  const RequestCall call(request);
  if (!call) return call.error();
  return _kroHttpGetAllHeader(call->Head(), call->settings.headers, items, count, buffer, size);
}

int32_t kroHttpSendRequest(int32_t request, const void* data, uint32_t size) try {
  const RequestCall call(request);
  if (!call) return call.error();
  if (data != nullptr) return _kroHttpSendRequest(*call, {static_cast<const char*>(data), size});
  // An empty piece would end a body in chunks. A caller that passes a size can't want that.
  return size != 0 && call->Head().chunked ? kBadArgument : _kroHttpSendRequest(*call, {});
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

int32_t kroHttpGetStatusCode(int32_t request, int32_t* status) {
  if (status == nullptr) return kBadArgument;
  const RequestCall call(request);
  if (!call) return call.error();
  const int32_t result = _kroHttpRequestHasResponseHeader(*call);
  if (result == 0) *status = call->response.status;
  return result;
}

int32_t kroHttpGetResponseContentLength(int32_t request, int32_t* type, uint64_t* length) {
  if (type == nullptr || length == nullptr) return kBadArgument;
  const RequestCall call(request);
  if (!call) return call.error();
  if (call->state == RequestState::kReady) return kNoResponseYet;
  if (call->state == RequestState::kFailed) return call->last_error;
  const ResponseFields& response = call->response;
  if (response.content_length && !response.gzip) {
    *type = KRO_HTTP_CONTENTLEN_EXIST;
    *length = *response.content_length;
  } else {
    *type = response.chunked ? KRO_HTTP_CONTENTLEN_CHUNK_ENC : KRO_HTTP_CONTENTLEN_NOT_FOUND;
    *length = 0;
  }
  return 0;
}

int32_t kroHttpGetAllResponseHeaders(int32_t request, char** header, uint32_t* size) try {
  if (header == nullptr || size == nullptr) return kBadArgument;
  const RequestCall call(request);
  if (!call) return call.error();
  const int32_t result = _kroHttpRequestHasResponseHeader(*call);
  if (result < 0) return result;
  std::pmr::string& copy = call->response_header_copy;
  if (copy.empty()) copy = call->response_header.text();
  *header = copy.data();
  *size = static_cast<uint32_t>(copy.size() + 1);
  return 0;
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

int32_t kroHttpReadData(int32_t request, void* buffer, uint32_t size) try {
  if (buffer == nullptr) return kBadArgument;
  const RequestCall call(request);
  if (!call) return call.error();
  return _kroHttpReadData(*call, {static_cast<char*>(buffer), size});
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

int32_t kroHttpRateServer(int32_t request, bool useful) {
  return RateServer(request, useful ? net::Rating::kUseful : net::Rating::kUseless);
}

int32_t kroHttpPreferServer(int32_t request) {
  return RateServer(request, net::Rating::kPreferred);
}

int32_t kroHttpDoubtServer(int32_t request) { return RateServer(request, net::Rating::kDoubtful); }

int32_t kroHttpGetLastErrno(int32_t request, int32_t* error) {
  if (error == nullptr) return kBadArgument;
  const RequestCall call(request);
  if (!call) return call.error();
  *error = call->last_error;
  return 0;
}
