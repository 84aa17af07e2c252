#include "yn_push/channel/packet.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <string_view>

#include "base/text.h"
#include "yn/ynext/json/json_doc_builder.h"
#include "yn/ynext/json/json_doc_parser.h"
#include "yn/ynext/panic.h"
#include "yn_manager/bearer/ids.h"
#include "yn_push/channel/access_token.h"
#include "yn_push/channel/memory.h"
#include "yn_push/channel/protocol.h"

namespace kro::yn::push {
namespace {

constexpr int32_t kBadMember = KRO_YN_PUSH_ERROR_BAD_MEMBER;

// The names of KroYnPushQueryType's values in packets.
constexpr const char* kQueryTypes[] = {"", "get", "set", "result", "error"};
// The names of KroYnPushErrorSource's values in packets.
constexpr const char* kErrorSources[] = {"", "client", "server"};

struct Platform {
  std::string_view name;
  KroYnPlatformType type;
  std::string_view code;  // in a KroYnId
};
constexpr Platform kUnknownPlatform = {"unknown", KRO_YN_PLATFORM_TYPE_NONE, ""};
constexpr Platform kKx9InVersion1_0 = {"MERUN", KRO_YN_PLATFORM_TYPE_KX9, "kx9"};
constexpr Platform kPlatforms[] = {
    {"KX9", KRO_YN_PLATFORM_TYPE_KX9, "kx9"},
    {"JR5", KRO_YN_PLATFORM_TYPE_JR5, "jr5"},
    {"TALOMU", KRO_YN_PLATFORM_TYPE_ZW2, "zw2"},
    kKx9InVersion1_0,
};

const Platform& FindPlatform(auto value, auto member) {
  const auto found = std::ranges::find(kPlatforms, value, member);
  return found == std::end(kPlatforms) ? kUnknownPlatform : *found;
}

const char* PlatformName(int32_t type) {
  if (type == kKx9InVersion1_0.type && PushConnectionVersion() == kVersion1_0) {
    return kKx9InVersion1_0.name.data();
  }
  return FindPlatform(type, &Platform::type).name.data();
}

// ---- Reading

// Returns a member of `object`, which may be null. Returns null if it has no such member of that
// type.
const JsonValue* Member(const JsonObject* object, const char* name, JsonValue::ValueType type) {
  const JsonValue* const value = object == nullptr ? nullptr : object->GetField(name);
  return value != nullptr && value->GetType() == type ? value : nullptr;
}

const JsonObject* ObjectIn(const JsonObject* object, const char* name) {
  return Member(object, name, JsonValue::TYPE_OBJECT);
}

const JsonNumber* NumberIn(const JsonObject* object, const char* name) {
  return Member(object, name, JsonValue::TYPE_NUMBER);
}

const char* TextIn(const JsonObject* object, const char* name) {
  const JsonString* const text = Member(object, name, JsonValue::TYPE_STRING);
  return text == nullptr ? nullptr : text->GetStr();
}

int32_t ReadNumber(const JsonObject* object, const char* name, auto* out, int32_t if_missing) {
  const JsonNumber* const number = NumberIn(object, name);
  return number == nullptr ? if_missing : std::min(number->Get(out), 0);
}

// Stores the text's position among `names` in `out`, or 0 if it is none of them.
template <typename Choice>
int32_t ReadChoice(const char* text, std::span<const char* const> names, Choice* out,
                   int32_t if_missing) {
  if (text == nullptr) return if_missing;
  const auto found = std::ranges::find(names, std::string_view(text));
  *out = static_cast<Choice>(found == names.end() ? 0 : found - names.begin());
  return 0;
}

int32_t ReadOnlineId(const JsonObject* object, KroYnOnlineId* user) {
  const char* const text = TextIn(object, "onlineId");
  if (text == nullptr) return kBadMember;
  YnOnlineId id;
  const int32_t result = id.SetYnOnlineIdStr(text);
  if (result == 0) *user = id.Get();
  return result;
}

// Reads what KroYnPushAddress and KroYnPushAddressYnId have in common.
int32_t ReadAccount(const JsonObject* address, uint64_t* account, KroYnOnlineId* user) {
  const char* const online_id = TextIn(address, "onlineId");
  if (online_id == nullptr) return kBadMember;
  *user = {};
  base::CopyPadded(user->data, online_id);
  return ReadNumber(address, "accountId", account, kBadMember);
}

int32_t ReadAddress(const JsonObject* object, KroYnPushAddress* address) {
  const char* const platform = TextIn(object, "platform");
  address->platform =
      FindPlatform(std::string_view(platform ? platform : ""), &Platform::name).type;
  return ReadAccount(object, &address->accountId, &address->onlineId);
}

// ---- Writing

// Sets the members of an object, one after the other. After the first failure it sets no more, and
// leaves that failure in `result`.
class Members {
 public:
  Members(JsonObject* object, int32_t* result) : object_(object), result_(result) {}

  Members& Set(const char* name, auto value) {
    if (*result_ >= 0) *result_ = object_->SetField(name, value);
    return *this;
  }
  Members& Set(const char* name, const KroYnOnlineId& user) {
    char text[KRO_YN_ONLINE_ID_MAX_LENGTH + 1];
    base::CopyTerminated(text, base::FieldText(user.data));
    return Set(name, +text);
  }
  Members& Set(const char* name, const Time& time) {
    int64_t seconds = 0;
    if (*result_ >= 0) *result_ = time.ConvertToPosixTime(&seconds);
    return Set(name, seconds);
  }

  // Adds an empty object as the next member, and returns a Members for it.
  Members Open(const char* name) {
    const JsonObject empty(kroYnPushMemoryGetAllocator(), JsonValue::TYPE_OBJECT);
    JsonObject* added = nullptr;
    if (*result_ >= 0) *result_ = object_->SetField(name, &empty, &added);
    return {added, result_};
  }

 private:
  JsonObject* const object_;
  int32_t* const result_;
};

int32_t Write(JsonObject& object, auto set_members) {
  int32_t result = 0;
  set_members(Members(&object, &result));
  return std::min(result, 0);
}

}  // namespace

JsonObject& PushPacket::root() const {
  KRO_YN_ASSERT(m_doc != 0);
  return *m_doc;
}

// ---- Reading packets from texts, and writing them

int32_t PushPacket::ParseJson(JsonValue** value, const char* text, uint32_t length) {
  JsonDocParser parser(kroYnPushMemoryGetAllocator(), &kJsonAdmitAll);
  const int32_t result = parser.Parse(text, length);
  return result < 0 ? result : parser.GetResult(value);
}

int32_t PushPacket::Parse(PushPacket* packet, const char* text, uint32_t length) {
  JsonValue* parsed;
  if (const int32_t result = ParseJson(&parsed, text, length); result < 0) return result;
  std::unique_ptr<JsonValue> document(parsed);
  if (document->GetObject() == nullptr) return KRO_YN_PUSH_ERROR_BAD_PACKET;
  packet->m_doc = std::move(document);
  return packet->GetMethod(&packet->method_);
}

uint32_t PushPacket::BuildBufSize(const PushPacket* packet) {
  return JsonDocBuilder(&packet->root()).BuildBufSize();
}

int32_t PushPacket::Build(const PushPacket* packet, char* buffer, uint32_t size, uint32_t* length) {
  return JsonDocBuilder(&packet->root()).Build(buffer, size, length);
}

// ---- New packets

int32_t PushPacket::Create(IntrusivePtr<PushPacket>* out, Method method, const KroYnOnlineId& user,
                           auto add_members) {
  const KroYnAllocator* const allocator = kroYnPushMemoryGetAllocator();
  const IntrusivePtr<PushPacket> packet(new (*allocator) PushPacket);
  if (!packet) return KRO_YN_PUSH_ERROR_OUT_OF_MEMORY;
  packet->m_doc.reset(new (*allocator) JsonObject(allocator, JsonValue::TYPE_OBJECT));
  if (packet->m_doc == nullptr) return KRO_YN_PUSH_ERROR_OUT_OF_MEMORY;
  packet->method_ = method;
  const int32_t result = Write(*packet->m_doc, [&](Members members) {
    members.Set("version", PushConnectionVersion().text()).Set("method", packet->method_);
    add_members(members.Set("onlineId", user));
  });
  if (result == 0) *out = packet;
  return result;
}

int32_t PushPacket::CreateBindUserRequest(IntrusivePtr<PushPacket>* out, const KroYnOnlineId& user,
                                          bool guest) {
  return Create(out, METHOD_BIND_USER, user,
                [&](Members& members) { members.Set("guest", guest); });
}

int32_t PushPacket::CreateUnbindUserRequest(IntrusivePtr<PushPacket>* out,
                                            const KroYnOnlineId& user) {
  return Create(out, METHOD_UNBIND_USER, user, [](Members&) {});
}

int32_t PushPacket::CreateChangeStatusRequest(IntrusivePtr<PushPacket>* out,
                                              const KroYnOnlineId& user, KroYnPushUserStatus status,
                                              const Time* loginTime) {
  const bool active = status == KRO_YN_PUSH_USER_STATUS_ACTIVE;
  if (active) {
    KRO_YN_ASSERT(loginTime != 0);
    if (loginTime->tick == 0) return KRO_YN_PUSH_ERROR_NO_LOGIN_TIME;
  }
  return Create(out, METHOD_CHANGE_STATUS, user, [&](Members& members) {
    members.Set("status", active ? "active" : "sleep");
    if (active) members.Set("loginTime", *loginTime);
  });
}

int32_t PushPacket::CreateCommunicationPacket(
    IntrusivePtr<PushPacket>* out, const KroYnOnlineId& user, int32_t packet_type,
    const char* data_type, bool error_response, KroYnPushQueryType query,
    KroYnPushErrorSource error_source, const KroYnOnlineId& peer, int32_t platform,
    const KroYnCommunicationId* communication_id, const JsonObject* data) {
  KRO_YN_ASSERT(data);
  if (static_cast<size_t>(query) >= std::size(kQueryTypes)) {
    return KRO_YN_PUSH_ERROR_INVALID_ARGUMENT;
  }
  char title[] = "XXXX00000_00";
  if (communication_id != nullptr) {
    const int32_t result = kroYnUtilBuildTitleId(communication_id, title, sizeof title);
    if (result < 0) return result;
  }
  return Create(out, METHOD_COMMUNICATION, user, [&](Members& members) {
    if (query != KRO_YN_PUSH_QUERY_TYPE_NONE) members.Set("query", kQueryTypes[query]);
    if (error_response) members.Set("errorResponse", true);
    members.Set("packetType", packet_type);
    if (error_source == KRO_YN_PUSH_ERROR_SOURCE_CLIENT) {
      members.Set("errorSource", kErrorSources[error_source]);
    }
    Members to = members.Set("dataType", data_type).Open("to");
    to.Set("onlineId", peer).Set("platform", PlatformName(platform)).Set("ynComId", +title);
    members.Open("body").Set("data", data);
  });
}

int32_t PushPacket::SetMethod(int32_t method) {
  const int32_t result = root().SetField("method", method);
  if (result >= 0) method_ = method;
  return result;
}

int32_t PushPacket::SetTranId(const TranId& id) { return root().SetField("tranId", id.GetStr()); }
int32_t PushPacket::SetAccountId(uint64_t account) { return root().SetField("accountId", account); }
int32_t PushPacket::SetPacketType(int32_t type) { return root().SetField("packetType", type); }

int32_t PushPacket::SetOnlineId(const KroYnOnlineId& user) {
  return Write(root(), [&](Members members) { members.Set("onlineId", user); });
}

int32_t PushPacket::SetAuthAccessToken(const YnAccessToken& token) {
  return Write(root(),
               [&](Members members) { members.Open("auth").Set("accessToken", token.GetStr()); });
}

int32_t PushPacket::SetLoginTime(const Time& time) {
  return Write(root(), [&](Members members) { members.Set("loginTime", time); });
}

// ---- What kind of packet it is

bool PushPacket::IsControlResponse() const { return method_ / 1000 == 1 && HaveReturnCode(); }
bool PushPacket::IsNotificationPacket() const { return method_ == METHOD_NOTIFICATION; }

bool PushPacket::IsCommunicationPacket() const {
  return method_ == METHOD_COMMUNICATION && !HaveQuery() && !HaveReturnCode();
}

bool PushPacket::IsCommunicationResponse() const {
  return method_ == METHOD_COMMUNICATION && !HaveQuery() && HaveReturnCode();
}

bool PushPacket::IsQuery(KroYnPushQueryType one, KroYnPushQueryType other) const {
  KroYnPushQueryType type;
  return method_ == METHOD_COMMUNICATION && GetQueryType(&type) == 0 &&
         (type == one || type == other);
}

bool PushPacket::IsQueryRequest() const {
  return IsQuery(KRO_YN_PUSH_QUERY_TYPE_GET, KRO_YN_PUSH_QUERY_TYPE_SET);
}

bool PushPacket::IsQueryResponse() const {
  return IsQuery(KRO_YN_PUSH_QUERY_TYPE_RESULT, KRO_YN_PUSH_QUERY_TYPE_ERROR);
}

// ---- The packet's members

bool PushPacket::HaveTranId() const { return TextIn(&root(), "tranId"); }
bool PushPacket::HaveReturnCode() const { return NumberIn(&root(), "returnCode"); }
bool PushPacket::HaveRetryInterval() const { return NumberIn(&root(), "retryInterval"); }
bool PushPacket::HaveErrorSource() const { return TextIn(&root(), "errorSource"); }
bool PushPacket::HaveQuery() const { return TextIn(&root(), "query"); }
bool PushPacket::HaveDataType() const { return TextIn(&root(), "dataType"); }
bool PushPacket::HaveToCommId() const { return TextIn(ObjectIn(&root(), "to"), "ynComId"); }
bool PushPacket::HaveFromAddr() const { return ObjectIn(&root(), "from"); }

bool PushPacket::IsDataType(const char* type) const {
  const char* const text = TextIn(&root(), "dataType");
  return text != nullptr && std::string_view(text) == type;
}

bool PushPacket::StartWithDataType(const char* prefix) const {
  const char* const text = TextIn(&root(), "dataType");
  return text != nullptr && std::string_view(text).starts_with(prefix);
}

int32_t PushPacket::GetMethod(int32_t* method) const {
  return ReadNumber(&root(), "method", method, KRO_YN_PUSH_ERROR_BAD_PACKET);
}

int32_t PushPacket::GetTranId(TranId* id) const {
  const char* const text = TextIn(&root(), "tranId");
  return text == nullptr ? KRO_YN_PUSH_ERROR_BAD_PACKET : TranId::Parse(id, text);
}

int32_t PushPacket::GetReturnCode(int32_t* code) const {
  return ReadNumber(&root(), "returnCode", code, KRO_YN_PUSH_ERROR_NO_RETURN_CODE);
}

const char* PushPacket::GetAuthAccessToken() const {
  return TextIn(ObjectIn(&root(), "auth"), "accessToken");
}

int32_t PushPacket::GetRetryInterval(uint32_t* seconds) const {
  return ReadNumber(&root(), "retryInterval", seconds, KRO_YN_PUSH_ERROR_NO_RETRY_INTERVAL);
}

int32_t PushPacket::GetPacketType(int32_t* type) const {
  return ReadNumber(&root(), "packetType", type, kBadMember);
}

int32_t PushPacket::GetErrorSource(KroYnPushErrorSource* source) const {
  return ReadChoice(TextIn(&root(), "errorSource"), kErrorSources, source,
                    KRO_YN_PUSH_ERROR_NO_ERROR_SOURCE);
}

int32_t PushPacket::GetQueryType(KroYnPushQueryType* type) const {
  return ReadChoice(TextIn(&root(), "query"), kQueryTypes, type, KRO_YN_PUSH_ERROR_NO_QUERY);
}

int32_t PushPacket::GetToAddr(KroYnPushAddress* address) const {
  return ReadAddress(ObjectIn(&root(), "to"), address);
}

int32_t PushPacket::GetFromAddr(KroYnPushAddress* address) const {
  return ReadAddress(ObjectIn(&root(), "from"), address);
}

int32_t PushPacket::GetFromAddrYnId(KroYnPushAddressYnId* address) const {
  const JsonObject* const from = ObjectIn(&root(), "from");
  KroYnId& id = address->id = {};
  if (const int32_t result = ReadAccount(from, &address->accountId, &id.handle)) return result;
  const char* const domain = TextIn(from, "opt");
  const char* const platform = TextIn(from, "platform");
  if (domain == nullptr || strlen(domain) != sizeof id.domain || platform == nullptr) {
    return kBadMember;
  }
  base::CopyPadded(id.domain, domain);
  base::CopyPadded(id.platform, FindPlatform(std::string_view(platform), &Platform::name).code);
  id.valid = 1;
  return 0;
}

int32_t PushPacket::GetOnlineId(KroYnOnlineId* user) const { return ReadOnlineId(&root(), user); }

int32_t PushPacket::GetFromOnlineId(KroYnOnlineId* user) const {
  return ReadOnlineId(ObjectIn(&root(), "from"), user);
}

int32_t PushPacket::GetToCommId(KroYnCommunicationId* id) const {
  const char* const text = TextIn(ObjectIn(&root(), "to"), "ynComId");
  if (text == nullptr) return kBadMember;
  YnCommId parsed;
  const int32_t result = YnCommId::Parse(&parsed, text);
  if (result == 0) *id = parsed.Get();
  return result;
}

int32_t PushPacket::GetDataType(KroYnPushDataType* type) const {
  const char* const text = TextIn(&root(), "dataType");
  if (text == nullptr) return kBadMember;
  if (strlen(text) >= sizeof type->data) return KRO_YN_PUSH_ERROR_DATA_TYPE_TOO_LONG;
  base::CopyTerminated(type->data, text);
  return 0;
}

const JsonObject* PushPacket::GetBodyData() const {
  return ObjectIn(ObjectIn(&root(), "body"), "data");
}

}  // namespace kro::yn::push
