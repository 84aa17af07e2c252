// What travels on the push connection: one JSON object in each message.
//
//   request        {"version":"1.1","method":1001,"onlineId":"Anna","guest":false,
//                   "tranId":"kx9-1","auth":{"accessToken":"..."}}
//   its response   {"method":1001,"tranId":"kx9-1","returnCode":0,"retryInterval":60}
//   notification   {"method":3001,"dataType":"...","to":ADDRESS,"from":ADDRESS,"body":{"data":{}}}
//   communication  the same with method 2001, "packetType", and perhaps "query" and "errorSource"
//   ADDRESS        {"accountId":1,"onlineId":"Anna","platform":"KX9","ynComId":"ABCD12345_00"}
//
// Members are written in the order in which they were first set. A packet is in the push heap and
// has no lock. To make one:
//
//   IntrusivePtr<PushPacket> packet(new (*kroYnPushMemoryGetAllocator()) PushPacket);
//
// Its functions return the codes of push_error.h and of the JSON library.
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

// A new packet is empty until Parse fills it. If a member of an empty packet is read or set, an
// assertion ends the process.
//
// A member of the wrong type counts as missing. If a member is missing, its getter returns
// KRO_YN_PUSH_ERROR_BAD_MEMBER, unless the getter's own comment names another code. The output may
// be partly filled in that case.
class PushPacket : public RefObject {
 public:
  enum Method : int32_t {
    METHOD_BIND_USER = 1001,
    METHOD_UNBIND_USER = 1002,
    METHOD_CHANGE_STATUS = 1003,
    METHOD_COMMUNICATION = 2001,
    METHOD_NOTIFICATION = 3001,
  };

  // Reads a packet from its text. If the text isn't a JSON object, the call fails and doesn't
  // change the packet. If the object has no "method", or one that isn't a number, the packet is
  // filled anyway, but the call returns KRO_YN_PUSH_ERROR_BAD_PACKET.
  static int32_t Parse(PushPacket* packet, const char* text, uint32_t length);
  // Reads any JSON document. The caller deletes `value`.
  static int32_t ParseJson(JsonValue** value, const char* text, uint32_t length);
  // Returns how many bytes the packet's text needs, with its final NUL.
  static uint32_t BuildBufSize(const PushPacket* packet);
  // Writes the packet's text. `length` gets its length with the final NUL, and may be null.
  static int32_t Build(const PushPacket* packet, char* buffer, uint32_t size, uint32_t* length);

  // Makes the request that binds a user to this console. Like every new packet it has no "tranId"
  // and no "auth" yet, and `out` changes only if the call succeeds.
  static int32_t CreateBindUserRequest(IntrusivePtr<PushPacket>* out, const KroYnOnlineId& user,
                                       bool guest);
  // Makes the request that ends a user's binding.
  static int32_t CreateUnbindUserRequest(IntrusivePtr<PushPacket>* out, const KroYnOnlineId& user);
  // Makes the request that declares a user active or asleep. An active user needs a `loginTime`: if
  // its time is 0, the call returns KRO_YN_PUSH_ERROR_NO_LOGIN_TIME. For a sleeping user it may be
  // null.
  static int32_t CreateChangeStatusRequest(IntrusivePtr<PushPacket>* out, const KroYnOnlineId& user,
                                           KroYnPushUserStatus status, const Time* loginTime);
  // Makes a message or a query to another user's console. `communication_id` names a title and may
  // be null; `data` is copied.
  static int32_t CreateCommunicationPacket(IntrusivePtr<PushPacket>* out, const KroYnOnlineId& user,
                                           int32_t packet_type, const char* data_type,
                                           bool error_response, KroYnPushQueryType query,
                                           KroYnPushErrorSource error_source,
                                           const KroYnOnlineId& peer, int32_t platform,
                                           const KroYnCommunicationId* communication_id,
                                           const JsonObject* data);

  // Returns whether the packet answers a bind, unbind or status request.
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

  // Returns KRO_YN_PUSH_ERROR_BAD_PACKET if the packet has no method.
  int32_t GetMethod(int32_t* method) const;
  // Returns KRO_YN_PUSH_ERROR_BAD_PACKET if the packet has no transaction id.
  int32_t GetTranId(TranId* id) const;
  // Returns KRO_YN_PUSH_ERROR_NO_RETURN_CODE if the packet has none.
  int32_t GetReturnCode(int32_t* code) const;
  // Returns KRO_YN_PUSH_ERROR_NO_RETRY_INTERVAL if the packet has none.
  int32_t GetRetryInterval(uint32_t* seconds) const;
  // Returns KRO_YN_PUSH_ERROR_NO_ERROR_SOURCE if the packet has none.
  int32_t GetErrorSource(KroYnPushErrorSource* source) const;
  // Returns KRO_YN_PUSH_ERROR_NO_QUERY if the packet has none.
  int32_t GetQueryType(KroYnPushQueryType* type) const;
  // Returns null if the packet carries no access token.
  const char* GetAuthAccessToken() const;
  // Reads the packet's recipient. A missing platform becomes KRO_YN_PLATFORM_TYPE_NONE, and an
  // online id is cut off after 16 characters.
  int32_t GetToAddr(KroYnPushAddress* address) const;
  // Reads the packet's sender. A missing platform becomes KRO_YN_PLATFORM_TYPE_NONE, and an online
  // id is cut off after 16 characters.
  int32_t GetFromAddr(KroYnPushAddress* address) const;
  // Reads the packet's sender with their full id, which needs the sender's platform and domain. If
  // the packet lacks one of them, returns KRO_YN_PUSH_ERROR_BAD_MEMBER.
  int32_t GetFromAddrYnId(KroYnPushAddressYnId* address) const;
  // Fails if the online id has more than 16 characters.
  int32_t GetOnlineId(KroYnOnlineId* user) const;
  // Fails if the online id has more than 16 characters.
  int32_t GetFromOnlineId(KroYnOnlineId* user) const;
  int32_t GetToCommId(KroYnCommunicationId* id) const;
  // Returns KRO_YN_PUSH_ERROR_DATA_TYPE_TOO_LONG if the data type has more than 64 characters.
  int32_t GetDataType(KroYnPushDataType* type) const;
  int32_t GetPacketType(int32_t* type) const;
  // Returns the payload, which belongs to the packet, or null if it has none.
  const JsonObject* GetBodyData() const;

 private:
  static int32_t Create(IntrusivePtr<PushPacket>* out, Method method, const KroYnOnlineId& user,
                        auto add_members);
  JsonObject& root() const;
  bool IsQuery(KroYnPushQueryType one, KroYnPushQueryType other) const;

  std::unique_ptr<JsonObject> m_doc;  // named so because a failed assertion prints the name
  int32_t method_ = 0;
};

}  // namespace kro::yn::push
