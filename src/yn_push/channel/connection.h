// The WebSocket to the push server, which carries packets.
//
// One thread connects, sends and shuts down while another receives, each with a handle of its own.
// Cancelling a handle whose call is running aborts the connection, and so ends the other's call
// too. Connect, Disconnect and the end are for a time when nobody else uses it.
#pragma once

#include <cstdint>
#include <string_view>

#include "yn/websocket/websocket.h"
#include "yn/ynext/handle/handle.h"
#include "yn/ynext/memory/object.h"
#include "yn_push/channel/packet.h"

namespace kro::yn::push {

class Connection : public Object {
 public:
  // The users that the server already knows of this console.
  struct BindUserInfo {
    static constexpr int32_t kMostUsers = 20;
    int32_t activeCount = 0;
    int32_t sleepCount = 0;
    KroYnOnlineId active[kMostUsers] = {};
    KroYnOnlineId sleep[kMostUsers] = {};
  };

  Connection() = default;
  ~Connection() override;
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;

  // With `user`'s access token. Only the handle limits its time. A failure leaves nothing open.
  int32_t Connect(Handle* handle, const KroYnOnlineId* user, const char* host, BindUserInfo* info);
  int32_t SendPacket(Handle* handle, const IntrusivePtr<PushPacket>& packet);
  // The next message that is a packet and finds memory; the others are dropped.
  // KRO_YN_PUSH_ERROR_CLOSED_BY_SERVER for a close message.
  int32_t ReceivePacket(Handle* handle, IntrusivePtr<PushPacket>* packet);
  // Sends a close message.
  int32_t Shutdown(Handle* handle);
  // Closes it without one, as its end does.
  int32_t Disconnect();

  int32_t AddHttpRequestHeader(const char* name, const char* value);

  // Of the handshake's answer.
  int32_t GetHttpResponseHeader(const char* name, bool* found, const char** value,
                                uint32_t* length) const;
  // A list with commas, or none. Ids that are empty or too long are left out. Always 0.
  int32_t GetUserInfoHeader(const char* name, KroYnOnlineId* ids, int32_t max_ids,
                            int32_t* count) const;
  // 60 unless the server has named a number.
  int32_t GetRetryIntervalHeader(int32_t* seconds) const;

 private:
  int32_t Open(const char* host, const char* authorization);
  int32_t Call(Handle* handle, auto call);
  // Empty if there is no such header.
  int32_t GetHeaderText(const char* name, std::string_view* text) const;

  KroYnWebSocketHandle socket_ = 0;
  Buffer received_;
};

}  // namespace kro::yn::push
