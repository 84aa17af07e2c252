// The WebSocket to the push server, which carries packets.
//
// Two threads use it: one connects, sends and shuts down, the other receives. Each passes a handle
// of its own. Cancelling a handle during a call aborts the connection, so the other thread's call
// ends too. While Connect, Disconnect or the destructor runs, no other thread may use the
// connection.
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
  // The users whom the server had bound to this console before the connection opened.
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

  // Opens the connection with `user`'s access token and fills `info`. The call has no time limit,
  // but cancelling `handle` ends it. If it fails, the connection is closed.
  int32_t Connect(Handle* handle, const KroYnOnlineId* user, const char* host, BindUserInfo* info);
  int32_t SendPacket(Handle* handle, const IntrusivePtr<PushPacket>& packet);
  // Waits for the next packet. Drops messages that aren't packets, or for which there is no memory.
  // Returns KRO_YN_PUSH_ERROR_CLOSED_BY_SERVER when the server closes the connection.
  int32_t ReceivePacket(Handle* handle, IntrusivePtr<PushPacket>* packet);
  // Makes the next connection prefer another address of this host. Call this if the server turns
  // out to be of no use.
  void AvoidServer() { kroYnWebSocketAvoidServer(socket_); }
  // Sends a close message, which the server answers with its own.
  int32_t Shutdown(Handle* handle);
  // Closes the connection without a close message. The destructor does that too.
  int32_t Disconnect();

  // Adds a header to the request that opens the connection.
  int32_t AddHttpRequestHeader(const char* name, const char* value);

  // Finds a header in the response that opened the connection. `value` has no final NUL.
  int32_t GetHttpResponseHeader(const char* name, bool* found, const char** value,
                                uint32_t* length) const;
  // Reads the online ids in the header `name` of that response, where commas separate them. Ids
  // that are empty or too long are left out. If there is no such header, `count` is 0. Always
  // returns 0.
  int32_t GetUserInfoHeader(const char* name, KroYnOnlineId* ids, int32_t max_ids,
                            int32_t* count) const;
  // Reads how many seconds the server wants us to wait before the next connection, or 60 if its
  // response has no such number.
  int32_t GetRetryIntervalHeader(int32_t* seconds) const;

 private:
  int32_t Open(const char* host, const char* authorization);
  int32_t Call(Handle* handle, auto call);
  // Reads the value of a header in the response, or an empty text if there is no such header.
  int32_t GetHeaderText(const char* name, std::string_view* text) const;

  KroYnWebSocketHandle socket_ = 0;
  Buffer received_;
};

}  // namespace kro::yn::push
