#include "abstract_storage/web/web_client.h"

#include "common_lib/json/parser.h"
#include "platform/deployment.h"
#include "platform/log.h"

namespace AbstractStorage {

int32_t WebClient::initHttp() {
  termHttp();
  return transaction_.Init() < 0 ? kRequestFailed : 0;
}

int32_t WebClient::SendContent(const void* data, uint32_t size) {
  if (!HasTransaction()) return kRequestFailed;
  const int32_t result = SendOrLog({static_cast<const char*>(data), size});
  if (result >= 0) bytes_sent_ += size;
  return result;
}

String WebClient::Origin(std::string_view host_setting) {
  const auto host = platform::DeployedHost(host_setting);
  return host ? Join("https://", *host) : String();
}

int32_t WebClient::EndIfFailed(int32_t result) {
  if (result < 0) termHttp();
  return result;
}

int32_t WebClient::OpenRequest(const String& url, KroHttpMethods method, const HttpHeaders& headers,
                               uint32_t content_length) {
  if (!url.starts_with("https://")) return EndIfFailed(kRequestFailed);
  return EndIfFailed(transaction_.SendHttpRequest(url, method, headers, content_length));
}

int32_t WebClient::Send(std::string_view bytes) {
  return EndIfFailed(transaction_.SendData(bytes.data(), static_cast<uint32_t>(bytes.size())));
}

int32_t WebClient::SendOrLog(std::string_view bytes) {
  const int32_t result = Send(bytes);
  if (result < 0) platform::Log("[%s]SendData() error: 0x%08X\n", name_, result);
  return result;
}

int32_t WebClient::Receive(HttpResponse& response) {
  return EndIfFailed(transaction_.ReceiveResponse(response));
}

int32_t WebClient::BeginRequest(const String& url, KroHttpMethods method,
                                const HttpHeaders& headers, uint32_t content_length,
                                std::string_view start) {
  bytes_sent_ = 0;
  int32_t result = initHttp();
  if (result == 0) result = OpenRequest(url, method, headers, content_length);
  return result < 0 ? result : Send(start);
}

int32_t WebClient::FinishRequest(HttpResponse& response) {
  if (!HasTransaction()) return kRequestFailed;
  const int32_t result = Receive(response);
  if (result < 0) platform::Log("ERROR:[ReceiveResponse](0x%08x)\n", result);
  termHttp();
  return result;
}

String PercentEncoded(std::string_view text, bool (*keep)(char)) {
  String encoded;
  base::WriteAll(encoded,
                 [&](base::ByteWriter& out) { base::WritePercentEncoded(out, text, keep); });
  return encoded;
}

int32_t ParseJson(std::string_view text, kro::Json::Value& out) {
  return kro::Json::Parser::parse(out, text.data(), static_cast<uint32_t>(text.size()));
}

}  // namespace AbstractStorage
