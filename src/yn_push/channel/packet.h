// What travels on the push connection: one JSON object in each message.
//
//   request        {"version":"1.1","method":1001,"onlineId":"Anna","guest":false,
//                   "tranId":"kx9-1","auth":{"accessToken":"..."}}
//   its response   {"method":1001,"tranId":"kx9-1","returnCode":0,"retryInterval":60}
//   notification   {"method":3001,"dataType":"...","to":ADDRESS,"from":ADDRESS,"body":{"data":{}}}
//   communication  the same with method 2001, "packetType", and perhaps "query" and "errorSource"
//   ADDRESS        {"accountId":1,"onlineId":"Anna","platform":"KX9","ynComId":"ABCD12345_00"}
//
// Members are written in the order in which they were first set. A packet lives in the push heap,
// and has no lock: `IntrusivePtr<PushPacket> packet(new (*kroYnPushMemoryGetAllocator())
// PushPacket)`. Results: push_error.h, and those of the JSON library.
#pragma once

#include <cstdint>
#include <memory>

#include "yn/ynext/json/json_value.h"
#include "yn/ynext/memory/ref_object.h"
#include "yn/ynext/time/time.h"
#include "yn_push/channel/push_error.h"
#include "yn_push/channel/records.h"
#include "yn_push/channel/tran_id.h"

namespace kro::yn::push {

class YnAccessToken;

class PushPacket : public RefObject {
 public:
  enum Method : int32_t {
    METHOD_BIND_USER = 1001,
    METHOD_UNBIND_USER = 1002,
    METHOD_CHANGE_STATUS = 1003,
    METHOD_COMMUNICATION = 2001,
    METHOD_NOTIFICATION = 3001,
  };

  // KRO_YN_PUSH_ERROR_BAD_PACKET for what is no object, which leaves the packet as it was, and for
  // one without a number as its method.
  static int32_t Parse(PushPacket* packet, const char* text, uint32_t length);
  // Any document; the caller's to delete.
  static int32_t ParseJson(JsonValue** value, const char* text, uint32_t length);
  // Size and length count the NUL.
  static uint32_t BuildBufSize(const PushPacket* packet);
  static int32_t Build(const PushPacket* packet, char* buffer, uint32_t size, uint32_t* length);

  // New packets, without "tranId" and "auth". `out` changes only on success.
  static int32_t CreateBindUserRequest(IntrusivePtr<PushPacket>* out, const KroYnOnlineId& user,
                                       bool guest);
  static int32_t CreateUnbindUserRequest(IntrusivePtr<PushPacket>* out, const KroYnOnlineId& user);
  // Only an active user has a `loginTime`: there null is fatal, and 0 is
  // KRO_YN_PUSH_ERROR_NO_LOGIN_TIME.
  static int32_t CreateChangeStatusRequest(IntrusivePtr<PushPacket>* out, const KroYnOnlineId& user,
                                           KroYnPushUserStatus status, const Time* loginTime);
  // `communication_id` may be null; `data` is copied.
  static int32_t CreateCommunicationPacket(IntrusivePtr<PushPacket>* out, const KroYnOnlineId& user,
                                           int32_t packet_type, const char* data_type,
                                           bool error_response, KroYnPushQueryType query,
                                           KroYnPushErrorSource error_source,
                                           const KroYnOnlineId& peer, int32_t platform,
                                           const KroYnCommunicationId* communication_id,
                                           const JsonObject* data);

  // All that follows is fatal for a packet that was neither parsed nor created.

  bool IsControlResponse() const;
  bool IsNotificationPacket() const;
  bool IsCommunicationPacket() const;
  bool IsCommunicationResponse() const;
  bool IsQueryRequest() const;
  bool IsQueryResponse() const;

  int32_t SetMethod(int32_t method);
  int32_t SetTranId(const TranId& id);
  int32_t SetAccountId(uint64_t account);
  int32_t SetOnlineId(const KroYnOnlineId& user);
  int32_t SetAuthAccessToken(const YnAccessToken& token);
  int32_t SetPacketType(int32_t type);
  int32_t SetLoginTime(const Time& time);

  // A member of the wrong type counts as missing.
  bool HaveTranId() const;
  bool HaveReturnCode() const;
  bool HaveRetryInterval() const;
  bool HaveErrorSource() const;
  bool HaveQuery() const;
  bool HaveDataType() const;
  bool HaveToCommId() const;
  bool HaveFromAddr() const;
  bool IsDataType(const char* type) const;
  bool StartWithDataType(const char* prefix) const;

  // For a missing member: KRO_YN_PUSH_ERROR_BAD_PACKET.
  int32_t GetMethod(int32_t* method) const;
  int32_t GetTranId(TranId* id) const;
  // KRO_YN_PUSH_ERROR_NO_RETURN_CODE, and so on.
  int32_t GetReturnCode(int32_t* code) const;
  int32_t GetRetryInterval(uint32_t* seconds) const;
  int32_t GetErrorSource(KroYnPushErrorSource* source) const;
  int32_t GetQueryType(KroYnPushQueryType* type) const;
  // KRO_YN_PUSH_ERROR_BAD_MEMBER; the output may be half filled. An address needs no platform, and
  // its online id is cut at 16 characters; the other two refuse a longer one.
  int32_t GetToAddr(KroYnPushAddress* address) const;
  int32_t GetFromAddr(KroYnPushAddress* address) const;
  int32_t GetFromAddrYnId(KroYnPushAddressYnId* address) const;
  int32_t GetOnlineId(KroYnOnlineId* user) const;
  int32_t GetFromOnlineId(KroYnOnlineId* user) const;
  int32_t GetToCommId(KroYnCommunicationId* id) const;
  int32_t GetDataType(KroYnPushDataType* type) const;
  int32_t GetPacketType(int32_t* type) const;
  // Null if there is none.
  const JsonObject* GetBodyData() const;

 private:
  static int32_t Create(IntrusivePtr<PushPacket>* out, Method method, const KroYnOnlineId& user,
                        auto add_members);
  JsonObject& root() const;
  bool IsQuery(KroYnPushQueryType one, KroYnPushQueryType other) const;

  std::unique_ptr<JsonObject> m_doc;  // assertions print the name
  int32_t method_ = 0;
};

}  // namespace kro::yn::push
