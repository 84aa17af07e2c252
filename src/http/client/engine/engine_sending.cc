// The steps that send the request's header and body. The last bytes that the server needs before it
// can continue are sent immediately; all others may wait a moment to share a packet.

#include <algorithm>

#include "http/client/engine/engine_steps.h"
#include "http/header/chunk_lines.h"
#include "http/http_error.h"

namespace http {
namespace {

using enum RequestState;

int32_t AskForNextPiece(Request& request) {
  request.upload.earlier_bytes += request.upload.piece_size;
  GoTo(request, kBodyWanted);
  return kCallDone;
}

}  // namespace

int32_t SendRest(Request& request, std::string_view bytes, bool no_delay) {
  size_t& sent = request.upload.sent;
  while (sent < bytes.size()) {
    const int32_t size = request.transport().Send(bytes.substr(sent), no_delay);
    if (size < 0) return size;
    sent += size;
  }
  return 0;
}

int32_t BeginHeader(Request& request) {
  request.last_server = request.transport().server();
  const RequestHead head = request.Head();
  GoTo(request, kSendingHeader);
  ThrowIfNoMemory(_kroHttpBuildReqHeader(head, request.settings.headers, request.upload.header));
  request.upload.chunked = head.chunked;
  return request.upload.header.empty() ? kBadMethod : kGoOn;
}

int32_t SendHeader(Request& request) {
  Request::Upload& upload = request.upload;
  const bool has_body = upload.chunked || (HasBody(request.method) && request.content_length > 0);
  if (const int32_t result = SendRest(request, upload.header, !has_body); result < 0) return result;
  upload.header.clear();
  upload.header.shrink_to_fit();
  return GoTo(request, has_body ? kBodyWanted : kAwaitingResponse);
}

int32_t TakePiece(Request& request) {
  Request::Upload& upload = request.upload;
  upload.cut_short = false;
  if (upload.chunked) {
    upload.piece_size = upload.data.size();
    return GoTo(request, kSendingChunkSize);
  }
  upload.piece_size =
      std::min<uint64_t>(upload.data.size(), request.content_length - upload.earlier_bytes);
  return GoTo(request, kSendingPiece);
}

int32_t SendChunkSize(Request& request) {
  const int32_t result =
      SendRest(request, _kroHttpBuildChunkHeader(request.upload.piece_size), false);
  return result < 0 ? result : GoTo(request, kSendingPiece);
}

int32_t SendPiece(Request& request) {
  const Request::Upload& upload = request.upload;
  // After kWouldBlock the caller has to come back with the same piece.
  if (upload.data.size() < upload.piece_size) return kBadArgument;
  const bool last =
      !upload.chunked && upload.earlier_bytes + upload.piece_size == request.content_length;
  const int32_t result = SendRest(request, upload.data.substr(0, upload.piece_size), last);
  if (result < 0) return result;
  if (upload.chunked) return GoTo(request, kSendingChunkEnd);
  return last ? GoTo(request, kAwaitingResponse) : AskForNextPiece(request);
}

int32_t SendChunkEnd(Request& request) {
  if (const int32_t result = SendRest(request, "\r\n", true); result < 0) return result;
  const bool last = request.upload.piece_size == 0;
  return last ? GoTo(request, kAwaitingResponse) : AskForNextPiece(request);
}

}  // namespace http
