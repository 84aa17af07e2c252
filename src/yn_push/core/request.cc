#include "yn_push/core/request.h"

#include <algorithm>
#include <utility>

#include "yn/ynext/json/server_error.h"
#include "yn_manager/service/yn_manager_int.h"
#include "yn_push/channel/id_counter.h"
#include "yn_push/channel/memory.h"
#include "yn_push/channel/protocol.h"

namespace kro::yn::push {
namespace {

constexpr std::chrono::seconds kTimeout{60};

// The server refuses to bind a user who is bound already.
constexpr int32_t kAlreadyBound = 0x201401;
// The server refuses to unbind a user who is not bound.
constexpr int32_t kNotBound = 0x201403;

IdCounter request_ids;

int32_t ResultOfQuery(const PushPacket& response) {
  KroYnPushQueryType type;
  if (const int32_t result = response.GetQueryType(&type); result < 0) return result;
  if (type == KRO_YN_PUSH_QUERY_TYPE_RESULT) return 0;
  if (type != KRO_YN_PUSH_QUERY_TYPE_ERROR) return KRO_YN_PUSH_ERROR_QUERY_BAD_RESPONSE;

  KroYnPushErrorSource source = KRO_YN_PUSH_ERROR_SOURCE_NONE;
  if (response.HaveErrorSource()) response.GetErrorSource(&source);
  if (source == KRO_YN_PUSH_ERROR_SOURCE_CLIENT) return KRO_YN_PUSH_ERROR_QUERY_CLIENT_ERROR;
  if (source != KRO_YN_PUSH_ERROR_SOURCE_SERVER) return KRO_YN_PUSH_ERROR_QUERY_UNKNOWN_ERROR;
  int32_t code;
  if (const int32_t result = response.GetReturnCode(&code); result < 0) return result;
  return PushConnectionVersion() == kVersion1_0 ? KRO_YN_PUSH_ERROR_SERVER
                                                : ServerErrorOfCode(code);
}

}  // namespace

int32_t ResultOfTransaction(int32_t method, const PushPacket& response) {
  int32_t code;
  if (const int32_t result = response.GetReturnCode(&code); result < 0) return result;
  if (code == 0 || (method == PushPacket::METHOD_BIND_USER && code == kAlreadyBound) ||
      (method == PushPacket::METHOD_UNBIND_USER && code == kNotBound)) {
    return 0;
  }
  return ServerErrorOfCode(code);
}

RequestList::Entry::Entry(RequestList* list, Request started)
    : id(request_ids.Next()), request(std::move(started)), timer([list, this] {
        list->SetError(id, KRO_YN_PUSH_ERROR_REQUEST_TIMEOUT);
        list->timed_out_();
      }) {
  request.packet->GetMethod(&method);
  TranId::Assign(&tran_id);
}

RequestList::RequestList(std::function<void()> timed_out)
    : timed_out_(std::move(timed_out)),
      running_(kroYnPushMemoryGetResource()),
      finished_(kroYnPushMemoryGetResource()) {}

int32_t RequestList::Start(Request request, int32_t* id) {
  Entries started(kroYnPushMemoryGetResource());
  Entry& entry = started.emplace_back(this, std::move(request));
  if (entry.request.IsAnswered()) {
    if (const int32_t result = entry.request.packet->SetTranId(entry.tran_id); result < 0) {
      return result;
    }
  }
  *id = entry.id;
  base::Lock hold(mutex_);
  running_.splice(running_.end(), started);
  return 0;
}

bool RequestList::Cancel(int32_t id) {
  Entries canceled(kroYnPushMemoryGetResource());
  base::Lock hold(mutex_);
  const auto entry = Find(id);
  if (entry == running_.end()) return false;
  canceled.splice(canceled.end(), running_, entry);
  return true;
}

std::optional<Request> RequestList::TakePacket(int32_t id) {
  base::Lock hold(mutex_);
  const auto entry = Find(id);
  if (entry == running_.end()) return std::nullopt;
  return entry->request;
}

void RequestList::SetSent(int32_t id) {
  base::Lock hold(mutex_);
  const auto entry = Find(id);
  if (entry == running_.end()) return;  // the answer has already arrived
  if (entry->request.IsAnswered()) {
    entry->timer.Start(kTimeout);
  } else {
    Finish(entry, 0);
  }
}

void RequestList::SetResponse(Request::Type type, const IntrusivePtr<PushPacket>& response) {
  TranId tran_id;
  if (response->GetTranId(&tran_id) < 0) return;
  base::Lock hold(mutex_);
  const auto entry = std::ranges::find(running_, tran_id, &Entry::tran_id);
  if (entry == running_.end() || entry->request.type != type) return;
  entry->response = response;
  Finish(entry, type == Request::TYPE_QUERY_REQUEST
                    ? ResultOfQuery(*response)
                    : ResultOfTransaction(entry->method, *response));
}

void RequestList::SetError(int32_t id, int32_t error) {
  base::Lock hold(mutex_);
  if (const auto entry = Find(id); entry != running_.end()) Finish(entry, error);
}

void RequestList::SetErrorAll(int32_t error) {
  base::Lock hold(mutex_);
  while (!running_.empty()) Finish(running_.begin(), error);
}

void RequestList::DeliverFinished(Moment moment) {
  Entries finished(kroYnPushMemoryGetResource());
  {
    base::Lock hold(mutex_);
    finished.splice(finished.end(), finished_);
  }
  for (const Entry& entry : finished) {
    const Request& request = entry.request;
    // The return code of a refusal doesn't show whether the token was the reason.
    if (request.with_token && entry.response != nullptr) {
      kroYnManagerIntReportHulToken(
          request.packet->GetAuthAccessToken(),
          entry.result < 0 ? KRO_YN_MANAGER_TOKEN_SUSPECTED : KRO_YN_MANAGER_TOKEN_ACCEPTED);
    }
    const bool cut_off = moment == kSessionEnds && entry.response == nullptr &&
                         request.type == Request::TYPE_REQUEST_TRANSACTION;
    if (!request.IsAnswered() || request.handler == nullptr || cut_off) continue;
    request.handler->onRequestResult(entry.id, request.type, entry.result, entry.response.get(),
                                     request.callback);
  }
}

RequestList::Entries::iterator RequestList::Find(int32_t id) {
  return std::ranges::find(running_, id, &Entry::id);
}

void RequestList::Finish(Entries::iterator entry, int32_t result) {
  entry->result = result;
  finished_.splice(finished_.end(), running_, entry);
}

}  // namespace kro::yn::push
