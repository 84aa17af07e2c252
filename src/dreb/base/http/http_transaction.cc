#include "dreb/base/http/http_transaction.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "dreb/base/ut.h"
#include "http/client/http.h"
#include "platform/log.h"

namespace oru {
namespace {

constexpr uint32_t kResolveTimeoutUs = 4'000'000;
constexpr int32_t kResolveRetries = 2;
constexpr uint32_t kTimeoutS = 30;

// In the order of KroHttpMethods.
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

// What follows `key` in a field's value: in quotes, or up to the next ";".
std::string_view Parameter(std::string_view value, std::string_view key) {
  const size_t start = value.find(key);
  if (start == value.npos) return {};
  value.remove_prefix(start + key.size());
  if (!value.starts_with('"')) return base::TakeUntil(&value, ';');
  const size_t end = value.find('"', 1);
  return end != value.npos ? value.substr(1, end - 1) : std::string_view();
}

// A name that stays in its folder, is not hidden, and that every file system takes.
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
  connection_ = kroHttpCreateConnectionWithURL(client_->template_id(), url, /*keep_alive=*/1);
  if (connection_ < 0) return connection_;
  request_ = kroHttpCreateRequestWithURL(connection_, MethodOf(method), url, content_length);
  if (request_ < 0) return request_;
  Configure();
  url_ = url;
  cancel_ = cancel;
  if (cancel != nullptr) cancel->AttachCancelCall(Abort, this);
  // A cancel that came before this moment has found nothing to abort.
  return IsCanceled(cancel) ? kCanceled : 0;
}

void OruHttpTransaction::Configure() {
  const OruHttpClient::CreateParam& param = client_->param();
  if (!param.user_name.empty() && !param.password.empty()) {
    kroHttpSetAuthEnabled(request_, 1);
    kroHttpSetAuthInfoCallback(request_, GiveCredentials,
                               const_cast<OruHttpClient::CreateParam*>(&param));
  }
  const bool own = param.resolve_timeout_us != 0;
  kroHttpSetResolveTimeOut(request_, own ? param.resolve_timeout_us : kResolveTimeoutUs);
  kroHttpSetResolveRetry(request_, own ? param.resolve_retries : kResolveRetries);
  kroHttpSetConnectTimeOut(request_, TimeoutUs(param.connect_timeout_s));
  kroHttpSetSendTimeOut(request_, TimeoutUs(param.send_timeout_s));
  kroHttpSetRecvTimeOut(request_, TimeoutUs(param.receive_timeout_s));
}

void OruHttpTransaction::Abort(void* transaction) {
  kroHttpAbortRequest(static_cast<OruHttpTransaction*>(transaction)->request_);
}

int32_t OruHttpTransaction::destroy() {
  if (cancel_ != nullptr) std::exchange(cancel_, nullptr)->DetachCancelCall(Abort, this);
  if (request_ > 0) kroHttpDeleteRequest(request_);
  if (connection_ > 0) kroHttpDeleteConnection(connection_);
  request_ = connection_ = -1;
  url_.clear();
  return 0;
}

int32_t OruHttpTransaction::setRequestHeader(const char* name, const char* value) {
  return kroHttpAddRequestHeader(request_, name, value, KRO_HTTP_HEADER_OVERWRITE);
}

int32_t OruHttpTransaction::setRequestContentLength(uint64_t length) {
  return kroHttpSetRequestContentLength(request_, length);
}

int32_t OruHttpTransaction::setAutoRedirect(bool on) {
  return kroHttpSetAutoRedirect(request_, on);
}

int32_t OruHttpTransaction::getAutoRedirect(bool& on) const {
  int32_t enabled;
  const int32_t result = kroHttpGetAutoRedirect(request_, &enabled);
  if (result >= 0) on = enabled == 1;
  return result;
}

int32_t OruHttpTransaction::sendRequest(const void* data, uint32_t size) {
  return kroHttpSendRequest(request_, data, size);
}

int32_t OruHttpTransaction::receiveResponse(void* buffer, uint64_t size, uint32_t* received) {
  const int32_t count = kroHttpReadData(request_, buffer, std::min<uint64_t>(size, INT32_MAX));
  if (count < 0) return count;
  if (received != nullptr) *received = count;
  return 0;
}

int32_t OruHttpTransaction::getStatusCode(int32_t& status) const {
  return kroHttpGetStatusCode(request_, &status);
}

int32_t OruHttpTransaction::getContentLength(uint64_t& length) const {
  int32_t type;
  uint64_t announced;
  const int32_t result = kroHttpGetResponseContentLength(request_, &type, &announced);
  if (result >= 0 && type == KRO_HTTP_CONTENTLEN_EXIST) length = announced;
  return result;
}

int32_t OruHttpTransaction::FindField(const char* name, std::string_view* value) const {
  char* header;
  uint32_t size;
  const char* text;
  uint32_t length;
  int32_t result = kroHttpGetAllResponseHeaders(request_, &header, &size);
  if (result >= 0) result = kroHttpParseResponseHeader(header, size, name, &text, &length);
  if (result < 0) return result;
  *value = {text, length};
  return 0;
}

int32_t OruHttpTransaction::getResponseHeader(const char* name, orustring& value) const {
  std::string_view found;
  const int32_t result = FindField(name, &found);
  if (result == 0) value = found;
  return result;
}

int32_t OruHttpTransaction::getURL(orustring& url) const {
  url = url_;
  return 0;
}

orustring OruHttpTransaction::CleanParameter(const char* field, std::string_view key) const {
  std::string_view value;
  FindField(field, &value);
  return CleanName(Parameter(value, key));
}

int32_t OruHttpTransaction::getFileName(orustring& name) const {
  name = CleanParameter("Content-Disposition", "filename=");
  if (name.empty()) name = OruUT::getFileBaseName(url_.c_str());
  return 0;
}

int32_t OruHttpTransaction::getRealm(orustring& realm) const {
  realm = CleanParameter("WWW-Authenticate", "realm=");
  return realm.empty() ? kNoHeaderValue : 0;
}

int32_t OruHttpTransaction::getMimeType(orustring& type) const {
  type.clear();
  std::string_view value;
  if (const int32_t error = FindField("Content-Type", &value); error < 0) return error;
  value = value.substr(0, value.find_first_of("; "));
  if (value.find('/') == value.npos) return kNoHeaderValue;
  type = value;
  return 0;
}

void OruHttpTransaction::dumpResponseHeaders() const {
  char* header;
  uint32_t size;
  if (kroHttpGetAllResponseHeaders(request_, &header, &size) < 0) return;
  platform::Log(
      "-------- DumpResponseHeaders(%p) --------\n%s\n-----------------------------------------\n",
      static_cast<const void*>(this), header);
}

}  // namespace oru
