// The texts of the opening handshake: the request, and what makes its answer an acceptance.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "base/base64.h"
#include "yn/websocket/request_headers.h"

namespace KroYnWebSocket {

// Of the request with a NUL, and of the answer's header.
constexpr size_t kLongestHandshake = 2048;

class Handshake {
 public:
  // The last two may be empty.
  struct Target {
    std::string_view host;
    std::string_view path;
    std::string_view origin;
    std::string_view protocol;
  };

  // Draws a new key. The texts outlive it.
  explicit Handshake(const Target& target);

  // Returns the request's size.
  int32_t WriteRequest(const RequestHeaders& headers,
                       std::span<uint8_t, kLongestHandshake> request) const;
  // `header` ends with its blank line.
  int32_t CheckResponse(std::string_view header) const;

 private:
  std::string_view key() const { return {key_.data(), key_.size()}; }
  bool IsProof(std::string_view accept) const;

  static constexpr size_t kKeyBytes = 16;
  const Target target_;
  std::array<char, base::Base64Length(kKeyBytes)> key_;
};

}  // namespace KroYnWebSocket
