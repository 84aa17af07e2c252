#include "yn/websocket/handshake.h"

#include <algorithm>

#include "base/text.h"
#include "http/header/response_header.h"
#include "http/http_error.h"
#include "platform/random.h"
#include "system/digest/sha1.h"
#include "yn/websocket/websocket_error.h"

namespace KroYnWebSocket {
namespace {

constexpr std::string_view kProofSuffix = "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
constexpr size_t kLongestStatusLine = 255;
constexpr int32_t kSwitchingProtocols = 101;

int32_t CheckStatus(std::string_view header) {
  int32_t status;
  const int32_t result = ReadStatus(header, &status);
  if (result < 0) return result;
  return status == kSwitchingProtocols ? 0 : KRO_YN_WEBSOCKET_ERROR_STATUS;
}

int32_t CheckField(std::string_view header, std::string_view name, auto is_right) {
  const auto value = http::TakeField(header, name);
  if (!value) return http::kNoSuchField;
  return is_right(base::TrimWhiteSpace(*value)) ? 0 : KRO_YN_WEBSOCKET_ERROR_UPGRADE;
}

auto Is(std::string_view expected) {
  return [expected](std::string_view value) { return base::EqualIgnoringCase(value, expected); };
}

bool ListsUpgrade(std::string_view list) {
  while (!list.empty()) {
    if (Is("Upgrade")(base::TrimWhiteSpace(base::TakeUntil(&list, ',')))) return true;
  }
  return false;
}

// Returns 0 if a "Connection" line lists the upgrade. There may be several such lines, since a
// proxy may have added its own.
int32_t CheckConnection(std::string_view header) {
  int32_t result = http::kNoSuchField;
  while (const auto list = http::TakeField(header, "Connection")) {
    if (ListsUpgrade(*list)) return 0;
    result = KRO_YN_WEBSOCKET_ERROR_UPGRADE;
  }
  return result;
}

}  // namespace

int32_t ReadStatus(std::string_view header, int32_t* status) {
  const size_t end = header.substr(0, kLongestStatusLine).find("\r\n", 1);
  if (end == header.npos) return KRO_YN_WEBSOCKET_ERROR_UPGRADE;
  int32_t major, minor;
  const char* reason;
  uint32_t reason_length;
  return std::min(kroHttpParseStatusLine(header.data(), static_cast<uint32_t>(end + 2), &major,
                                         &minor, status, &reason, &reason_length),
                  0);
}

Handshake::Handshake(const Target& target) : target_(target) {
  uint8_t bytes[kKeyBytes];
  platform::FillRandom(bytes);
  base::ByteWriter out{std::span<char>(key_)};
  base::WriteBase64(out, bytes);
}

int32_t Handshake::WriteRequest(const RequestHeaders& headers,
                                std::span<uint8_t, kLongestRequest> request) const {
  const auto& [host, path, origin, protocol] = target_;
  if (BreaksLine(host) || BreaksLine(path) || BreaksLine(origin) || BreaksLine(protocol)) {
    return KRO_YN_WEBSOCKET_ERROR_INVALID_ARGUMENT;
  }
  base::ByteWriter out(request.first(request.size() - 1));
  out.Text("GET ", path, " HTTP/1.1\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n");
  out.Text("HOST: ", host, "\r\n");
  if (!origin.empty()) out.Text("Origin: ", origin, "\r\n");
  out.Text("Sec-WebSocket-Key: ", key(), "\r\n");
  if (!protocol.empty()) out.Text("Sec-WebSocket-Protocol: ", protocol, "\r\n");
  out.Text("Sec-WebSocket-Version: 13\r\n");
  headers.Write(out);
  out.Text("\r\n");
  return out.ok() ? static_cast<int32_t>(out.size()) : KRO_YN_WEBSOCKET_ERROR_OUT_OF_MEMORY;
}

int32_t Handshake::CheckResponse(std::string_view header) const {
  int32_t result = CheckStatus(header);
  if (result == 0) result = CheckField(header, "Upgrade", Is("websocket"));
  if (result == 0) result = CheckConnection(header);
  if (result == 0 && !target_.protocol.empty()) {
    result = CheckField(header, "Sec-WebSocket-Protocol", Is(target_.protocol));
  }
  if (result != 0) return result;
  return CheckField(header, "Sec-WebSocket-Accept",
                    [this](std::string_view accept) { return IsProof(accept); });
}

bool Handshake::IsProof(std::string_view accept) const {
  char text[sizeof key_ + kProofSuffix.size()];
  base::ByteWriter(std::span<char>(text)).Text(key(), kProofSuffix);
  uint8_t digest[20];
  if (kroSha1Digest(text, sizeof text, digest) < 0) return false;
  uint8_t proof[base::Base64Length(sizeof digest)];
  base::ByteWriter out{std::span<uint8_t>(proof)};
  base::WriteBase64(out, digest);
  return accept == base::AsText(proof);
}

}  // namespace KroYnWebSocket
