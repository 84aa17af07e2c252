#include "dreb/base/http/http_transaction.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "base/text.h"
#include "dreb/base/ut.h"
#include "platform/log.h"
#include "platform/net/wait_limit.h"

namespace oru {
namespace {

constexpr uint32_t kResolveTimeoutUs = 4'000'000;
constexpr int32_t kResolveRetries = 2;
constexpr uint32_t kTimeoutS = 30;
constexpr std::chrono::minutes kLongestCall(5);

// The names of the methods, in the order of KroHttpMethods.
constexpr std::string_view kMethods[] = {"GET", "POST",   "HEAD",  "OPTIONS",
                                         "PUT", "DELETE", "TRACE", "CONNECT"};

int32_t MethodOf(const char* text) {
  const auto method = std::ranges::find_if(
      kMethods, [&](std::string_view name) { return text == nullptr || name.starts_with(text); });
  return method != std::end(kMethods) ? method - kMethods : 0;
}

uint32_t TimeoutUs(uint32_t seconds) {
  return std::min<uint64_t>((seconds != 0 ? seconds : kTimeoutS) * uint64_t{1'000'000}, UINT32_MAX);
}

int32_t GiveCredentials(int32_t, KroHttpAuthType type, const char*, char* user_name, char* password,
                        int32_t, uint8_t**, uint32_t*, int32_t* save, void* argument) {
  if (type != KRO_HTTP_AUTH_BASIC) return -1;
  const auto& param = *static_cast<const OruHttpClient::CreateParam*>(argument);
  base::CopyTerminated({user_name, KRO_HTTP_CREDENTIAL_SIZE}, param.user_name);
  base::CopyTerminated({password, KRO_HTTP_CREDENTIAL_SIZE}, param.password);
  *save = 0;
  return 0;
}

// Returns what follows `key` in a field's value: the text in quotes, or everything up to the next
// ";".
std::string_view Parameter(std::string_view value, std::string_view key) {
  const size_t start = value.find(key);
  if (start == value.npos) return {};
  value.remove_prefix(start + key.size());
  if (!value.starts_with('"')) return base::TakeUntil(&value, ';');
  const size_t end = value.find('"', 1);
  return end != value.npos ? value.substr(1, end - 1) : std::string_view();
}

// Makes a file name harmless. The result can't lead to another folder, isn't hidden, and is valid
// on every file system.
orustring CleanName(std::string_view name) {
  name.remove_prefix(name.rfind('/') + 1);
  name.remove_prefix(std::min(name.find_first_not_of(". "), name.size()));
  orustring clean(name.substr(0, name.find_last_not_of(' ') + 1));
  constexpr std::string_view kForbidden = ":?*><|\\\"";
  std::ranges::replace_if(
      clean, [&](char c) { return kForbidden.find(c) != kForbidden.npos; }, '_');
  return clean;
}

}  // namespace

int32_t OruHttpTransaction::create(const char* url, const char* method, uint64_t content_length,
                                   const OruCancel* cancel) {
  destroy();
  if (client_ == nullptr) return kNotInitialized;
  const int32_t result = exchange_.Open(client_->template_id(), MethodOf(method), url,
                                        content_length, /*keep_alive=*/true);
  if (result < 0) return result;
  configure();
  url_ = url;
  cancel_ = cancel;
  if (cancel != nullptr) cancel->AttachCancelCall(abort, this);
  // If the cancel came before the call was attached, nothing was aborted.
  return IsCanceled(cancel) ? kCanceled : 0;
}

void OruHttpTransaction::configure() {
  const OruHttpClient::CreateParam& param = client_->param();
  if (!param.user_name.empty() && !param.password.empty()) {
    kroHttpSetAuthEnabled(exchange_.id(), 1);
    kroHttpSetAuthInfoCallback(exchange_.id(), GiveCredentials,
                               const_cast<OruHttpClient::CreateParam*>(&param));
  }
  const bool own = param.resolve_timeout_us != 0;
  kroHttpSetResolveTimeOut(exchange_.id(), own ? param.resolve_timeout_us : kResolveTimeoutUs);
  kroHttpSetResolveRetry(exchange_.id(), own ? param.resolve_retries : kResolveRetries);
  kroHttpSetConnectTimeOut(exchange_.id(), TimeoutUs(param.connect_timeout_s));
  kroHttpSetSendTimeOut(exchange_.id(), TimeoutUs(param.send_timeout_s));
  kroHttpSetRecvTimeOut(exchange_.id(), TimeoutUs(param.receive_timeout_s));
}

void OruHttpTransaction::abort(void* transaction) {
  static_cast<OruHttpTransaction*>(transaction)->exchange_.Abort();
}

int32_t OruHttpTransaction::destroy() {
  if (cancel_ != nullptr) std::exchange(cancel_, nullptr)->DetachCancelCall(abort, this);
  exchange_.Close();
  url_.clear();
  return 0;
}

int32_t OruHttpTransaction::setRequestHeader(const char* name, const char* value) {
  return kroHttpAddRequestHeader(exchange_.id(), name, value, KRO_HTTP_HEADER_OVERWRITE);
}

int32_t OruHttpTransaction::setRequestContentLength(uint64_t length) {
  return kroHttpSetRequestContentLength(exchange_.id(), length);
}

int32_t OruHttpTransaction::setHttpsOnly(bool on) {
  return kroHttpSetHttpsOnly(exchange_.id(), on);
}

int32_t OruHttpTransaction::setAutoRedirect(bool on) {
  return kroHttpSetAutoRedirect(exchange_.id(), on);
}

int32_t OruHttpTransaction::getAutoRedirect(bool& on) const {
  int32_t enabled;
  const int32_t result = kroHttpGetAutoRedirect(exchange_.id(), &enabled);
  if (result >= 0) on = enabled == 1;
  return result;
}

int32_t OruHttpTransaction::sendRequest(const void* data, uint32_t size) {
  const platform::WaitLimit limit(kLongestCall);
  return exchange_.Send(data, size);
}

int32_t OruHttpTransaction::receiveResponse(void* buffer, uint64_t size, uint32_t* received) {
  const platform::WaitLimit limit(kLongestCall);
  const int32_t count = exchange_.Read(buffer, std::min<uint64_t>(size, INT32_MAX));
  if (count < 0) return count;
  if (received != nullptr) *received = count;
  return 0;
}

int32_t OruHttpTransaction::getStatusCode(int32_t& status) const {
  return exchange_.GetStatus(&status);
}

int32_t OruHttpTransaction::getContentLength(uint64_t& length) const {
  int32_t type;
  uint64_t announced;
  const int32_t result = kroHttpGetResponseContentLength(exchange_.id(), &type, &announced);
  if (result >= 0 && type == KRO_HTTP_CONTENTLEN_EXIST) length = announced;
  return result;
}

int32_t OruHttpTransaction::getResponseHeader(const char* name, orustring& value) const {
  std::string_view found;
  const int32_t result = exchange_.GetField(name, &found);
  if (result == 0) value = found;
  return result;
}

int32_t OruHttpTransaction::getURL(orustring& url) const {
  url = url_;
  return 0;
}

orustring OruHttpTransaction::cleanParameter(const char* field, std::string_view key) const {
  std::string_view value;
  exchange_.GetField(field, &value);
  return CleanName(Parameter(value, key));
}

int32_t OruHttpTransaction::getFileName(orustring& name) const {
  name = cleanParameter("Content-Disposition", "filename=");
  if (name.empty()) name = OruUT::getFileBaseName(url_.c_str());
  return 0;
}

int32_t OruHttpTransaction::getRealm(orustring& realm) const {
  realm = cleanParameter("WWW-Authenticate", "realm=");
  return realm.empty() ? kNoHeaderValue : 0;
}

int32_t OruHttpTransaction::getMimeType(orustring& type) const {
  type.clear();
  std::string_view value;
  if (const int32_t error = exchange_.GetField("Content-Type", &value); error < 0) return error;
  value = value.substr(0, value.find_first_of("; "));
  if (value.find('/') == value.npos) return kNoHeaderValue;
  type = value;
  return 0;
}

void OruHttpTransaction::dumpResponseHeaders() const {
  char* header;
  uint32_t size;
  if (kroHttpGetAllResponseHeaders(exchange_.id(), &header, &size) < 0) return;
  platform::Log(
      "-------- DumpResponseHeaders(%p) --------\n%s\n-----------------------------------------\n",
      static_cast<const void*>(this), header);
}

}  // namespace oru
