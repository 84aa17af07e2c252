// The handshake that opens a WebSocket connection: it writes the request, and tests whether the
// server's answer accepts it.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "base/base64.h"
#include "yn/websocket/request_headers.h"

namespace KroYnWebSocket {

// The longest request, with its NUL.
constexpr size_t kLongestRequest = 2048;
// The longest header of an answer. The HTTP client has the same limit. The header can be long
// because gateways may add lines of their own.
constexpr size_t kLongestAnswer = 5000;

// Reads the status from the header of an answer.
int32_t ReadStatus(std::string_view header, int32_t* status);

class Handshake {
 public:
  // What the request asks for. `origin` and `protocol` may be empty.
  struct Target {
    std::string_view host;
    std::string_view path;
    std::string_view origin;
    std::string_view protocol;
  };

  // Chooses a new key for this handshake. The texts of `target` have to outlive the object.
  explicit Handshake(const Target& target);

  // Writes the request and returns its size.
  int32_t WriteRequest(const RequestHeaders& headers,
                       std::span<uint8_t, kLongestRequest> request) const;
  // Returns 0 if the answer accepts the request. `header` is the answer's header, including the
  // blank line at its end.
  int32_t CheckResponse(std::string_view header) const;

 private:
  std::string_view key() const { return {key_.data(), key_.size()}; }
  bool IsProof(std::string_view accept) const;

  static constexpr size_t kKeyBytes = 16;
  const Target target_;
  std::array<char, base::Base64Length(kKeyBytes)> key_;
};

}  // namespace KroYnWebSocket
