#include "yn_push/channel/connection.h"

#include <algorithm>
#include <cstring>
#include <string_view>
#include <utility>

#include "base/number.h"
#include "base/text.h"
#include "http/http_error.h"
#include "yn_push/channel/access_token.h"
#include "yn_push/channel/memory.h"
#include "yn_push/channel/network.h"
#include "yn_push/channel/protocol.h"

namespace kro::yn::push {
namespace {

constexpr uint32_t kBufferSize = 16384;
constexpr int32_t kPingMicroseconds = 30'000'000;
constexpr int32_t kDefaultRetrySeconds = 60;

}  // namespace

Connection::~Connection() {
  if (socket_ != 0) Disconnect();
}

int32_t Connection::Call(Handle* handle, auto call) {
  return std::min(CallCancelable(
                      handle, [this] { kroYnWebSocketAbort(socket_); }, call),
                  0);
}

int32_t Connection::Connect(Handle* handle, const KroYnOnlineId* user, const char* host,
                            BindUserInfo* info) {
  if (socket_ != 0) Disconnect();
  YnAccessToken token;
  char authorization[YnAccessToken::kHeaderSize];
  int32_t result = YnAccessToken::GetToken(handle, user, &token);
  if (result == 0) result = token.CreateAuthorizationHeader(authorization, sizeof authorization);
  if (result == 0) result = Open(host, authorization);
  if (result == 0) result = Call(handle, [this] { return kroYnWebSocketConnect(socket_); });
  if (int32_t status; result == KRO_YN_WEBSOCKET_ERROR_STATUS &&
                      kroYnWebSocketGetHttpResponseStatus(socket_, &status) == 0) {
    DropTokenIfRefused(token.GetStr(), status);
  }
  if (result == 0) {
    received_ = AllocateBuffer(kroYnPushMemoryGetAllocator(), kBufferSize);
    if (received_ == nullptr) result = KRO_YN_PUSH_ERROR_OUT_OF_MEMORY;
  }
  if (result < 0) {
    if (socket_ != 0) Disconnect();
    return result;
  }
  GetUserInfoHeader("X-YN-ACTIVE", info->active, BindUserInfo::kMostUsers, &info->activeCount);
  GetUserInfoHeader("X-YN-SLEEP", info->sleep, BindUserInfo::kMostUsers, &info->sleepCount);
  return 0;
}

int32_t Connection::Open(const char* host, const char* authorization) {
  const KroYnWebSocketOpenParam param = {.allocator = *kroYnPushMemoryGetAllocator(),
                                         .netMemId = GetNetMemId(),
                                         .sslCtxId = GetSslCtxId(),
                                         .scheme = KRO_YN_WEBSOCKET_SCHEME_WSS,
                                         .host = host,
                                         .port = 443,
                                         .path = "/yn/pushNotification",
                                         .certVerify = 1,
                                         .recvBufferSize = kBufferSize,
                                         .protocol = "yn-pushpacket",
                                         .pingIntervalUsec = kPingMicroseconds};
  int32_t result = kroYnWebSocketOpenConnection(&param, &socket_);
  if (result == 0) result = AddHttpRequestHeader("Authorization", authorization);
  if (result == 0) {
    result = AddHttpRequestHeader("X-YN-PROTOCOL-VERSION", PushConnectionVersion().text());
  }
  return result == 0 ? AddHttpRequestHeader("X-YN-RECONNECTION", "true") : result;
}

int32_t Connection::SendPacket(Handle* handle, const IntrusivePtr<PushPacket>& packet) {
  const uint32_t size = PushPacket::BuildBufSize(packet.get());
  const Buffer text = AllocateBuffer(kroYnPushMemoryGetAllocator(), size);
  if (text == nullptr) return KRO_YN_PUSH_ERROR_OUT_OF_MEMORY;
  const int32_t result = PushPacket::Build(packet.get(), text.get(), size, nullptr);
  if (result < 0) return result;
  return Call(handle, [&] { return kroYnWebSocketSendTextMessage(socket_, text.get(), size); });
}

int32_t Connection::ReceivePacket(Handle* handle, IntrusivePtr<PushPacket>* packet) {
  for (;;) {
    KroYnWebSocketMessageType type;
    uint32_t length;
    const int32_t result = Call(handle, [&] {
      return kroYnWebSocketRecvMessage(socket_, kBufferSize, received_.get(), &type, &length);
    });
    if (result < 0) return result;
    if (type == KRO_YN_WEBSOCKET_MESSAGE_CLOSE) return KRO_YN_PUSH_ERROR_CLOSED_BY_SERVER;
    IntrusivePtr<PushPacket> next(new (*kroYnPushMemoryGetAllocator()) PushPacket);
    if (next && PushPacket::Parse(next.get(), received_.get(), length) == 0) {
      *packet = std::move(next);
      return 0;
    }
  }
}

int32_t Connection::Shutdown(Handle* handle) {
  return Call(handle, [this] { return kroYnWebSocketShutdown(socket_); });
}

int32_t Connection::Disconnect() {
  received_.reset();
  return kroYnWebSocketCloseConnection(std::exchange(socket_, 0));
}

int32_t Connection::AddHttpRequestHeader(const char* name, const char* value) {
  return kroYnWebSocketAddHttpRequestHeader(socket_, name, static_cast<uint32_t>(strlen(name)),
                                            value, static_cast<uint32_t>(strlen(value)));
}

int32_t Connection::GetHttpResponseHeader(const char* name, bool* found, const char** value,
                                          uint32_t* length) const {
  const int32_t result = kroYnWebSocketGetHttpResponseHeader(socket_, name, value, length);
  if (result < 0 && result != http::kNoSuchField) return result;
  *found = result >= 0;
  return 0;
}

int32_t Connection::GetHeaderText(const char* name, std::string_view* text) const {
  bool found = false;
  const char* value;
  uint32_t length;
  const int32_t result = GetHttpResponseHeader(name, &found, &value, &length);
  *text = found ? std::string_view(value, length) : std::string_view();
  return result;
}

int32_t Connection::GetUserInfoHeader(const char* name, KroYnOnlineId* ids, int32_t max_ids,
                                      int32_t* count) const {
  std::fill_n(ids, max_ids, KroYnOnlineId());
  *count = 0;
  std::string_view list;
  GetHeaderText(name, &list);
  while (!list.empty() && *count < std::min(max_ids, BindUserInfo::kMostUsers)) {
    std::string_view id = base::TakeUntil(&list, ',');
    while (id.starts_with(' ')) id.remove_prefix(1);
    if (!id.empty() && id.size() <= KRO_YN_ONLINE_ID_MAX_LENGTH) {
      base::CopyPadded(ids[(*count)++].data, id);
    }
  }
  return 0;
}

int32_t Connection::GetRetryIntervalHeader(int32_t* seconds) const {
  std::string_view text;
  if (const int32_t result = GetHeaderText("X-YN-RETRY-INTERVAL", &text)) return result;
  *seconds = base::TakeNumber<int32_t>(&text).value_or(kDefaultRetrySeconds);
  return 0;
}

}  // namespace kro::yn::push
