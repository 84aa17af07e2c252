// How a session sends its requests, and to whom it passes the packets that it receives.
#include <utility>

#include "yn_manager/service/yn_manager_hul.h"
#include "yn_push/channel/access_token.h"
#include "yn_push/core/session.h"

namespace kro::yn::push {
namespace {

// Notifications of these types (":kickout", for example) come from the push service itself. Nothing
// acts on them, so they are dropped.
constexpr char kOwnNotices[] = "yn:service:pushnotification";

}  // namespace

int32_t Session::BindUser(const KroYnOnlineId& user, bool guest, Request::ResultHandler* handler,
                          int32_t* request_id) {
  Request request = {.with_token = true, .handler = handler};
  const int32_t result = PushPacket::CreateBindUserRequest(&request.packet, user, guest);
  return result < 0 ? result : SendPacket(std::move(request), request_id);
}

int32_t Session::UnbindUser(const KroYnOnlineId& user, Request::ResultHandler* handler,
                            int32_t* request_id) {
  Request request = {.handler = handler};
  const int32_t result = PushPacket::CreateUnbindUserRequest(&request.packet, user);
  return result < 0 ? result : SendPacket(std::move(request), request_id);
}

int32_t Session::ChangeUserStatus(const KroYnOnlineId& user, KroYnPushUserStatus status,
                                  const Time* login_time, Request::ResultHandler* handler,
                                  int32_t* request_id) {
  Request request = {.with_token = true, .handler = handler};
  const int32_t result =
      PushPacket::CreateChangeStatusRequest(&request.packet, user, status, login_time);
  return result < 0 ? result : SendPacket(std::move(request), request_id);
}

int32_t Session::SendPacket(Request request, int32_t* request_id) {
  int32_t id;
  if (const int32_t result = requests_.Start(std::move(request), &id); result < 0) return result;
  // The caller gets the id before the request is posted, because the result may come at once.
  if (request_id != nullptr) *request_id = id;
  const int32_t result = PostCmd({Command::CMD_SEND_PACKET, id});
  return result < 0 && requests_.Cancel(id) ? result : 0;
}

int32_t Session::ProcessSendPacket(int32_t request_id) {
  const std::optional<Request> request = requests_.TakePacket(request_id);
  if (!request) return 0;
  int32_t result = request->with_token ? AddToken(*request->packet) : 0;
  if (result < 0 && handle_.CheckCancel() >= 0) {
    // That ends only the request: the connection serves other users too.
    requests_.SetError(request_id, result);
    return 0;
  }
  if (result >= 0) result = GiveUpIfUseless();
  if (result >= 0) result = connection_->SendPacket(&handle_, request->packet);
  if (result < 0) {
    requests_.SetError(request_id, result);
  } else {
    requests_.SetSent(request_id);
  }
  return result;
}

int32_t Session::AddToken(PushPacket& packet) {
  KroYnOnlineId user;
  YnAccessToken token;
  int32_t result = packet.GetOnlineId(&user);
  if (result >= 0) result = YnAccessToken::GetToken(&handle_, &user, &token);
  // The service may have renamed the user, which the account manager learns with the token. In that
  // case, the request with the old name is pointless.
  if (int32_t user_id; result >= 0) result = kroYnManagerHulOnlineId2UserId(&user, &user_id);
  return result < 0 ? result : packet.SetAuthAccessToken(token);
}

// Called before each request is sent; a failure ends the session. A server that accepts connections
// but no requests may be out of order, and the next session tries another one. The session doesn't
// end at the first failed request: if no server works, millions of consoles would otherwise connect
// again every minute.
int32_t Session::GiveUpIfUseless() {
  if (!first_request_) first_request_ = platform::Now();
  if (server_works_ || platform::Now() - *first_request_ < patience_) return 0;
  connection_->AvoidServer();
  gave_up_ = true;
  return KRO_YN_PUSH_ERROR_REQUEST_TIMEOUT;
}

void Session::ProcessReceivePacket(const IntrusivePtr<PushPacket>& packet) {
  if (packet->IsControlResponse()) {
    // A request may have timed out before it is accepted, so this doesn't ask for its result. If
    // the server says when it wants the next request, it isn't out of order either.
    int32_t method = 0;
    uint32_t retry_interval = 0;
    packet->GetMethod(&method);
    packet->GetRetryInterval(&retry_interval);
    if (ResultOfTransaction(method, *packet) >= 0 || retry_interval != 0) server_works_ = true;
    requests_.SetResponse(Request::TYPE_REQUEST_TRANSACTION, packet);
    Schedule();
  } else if (packet->IsNotificationPacket()) {
    if (!packet->StartWithDataType(kOwnNotices)) handler_.onReceiveNotificationPacket(id_, *packet);
  } else if (packet->IsQueryRequest()) {
    handler_.onReceiveQueryRequestPacket(id_, *packet);
  } else if (packet->IsQueryResponse()) {
    requests_.SetResponse(Request::TYPE_QUERY_REQUEST, packet);
    Schedule();
  } else if (packet->IsCommunicationPacket()) {
    handler_.onReceiveCommunicationPacket(id_, *packet);
  }
}

void Session::IgnoreCmd(const Command& command) {
  if (command.type != Command::CMD_SEND_PACKET) return;
  requests_.SetError(command.value, KRO_YN_PUSH_ERROR_SESSION_STATE);
}

}  // namespace kro::yn::push
