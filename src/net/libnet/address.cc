#include "net/libnet/address.h"

#include <cstdio>
#include <cstring>
#include <optional>

#include "net/libnet/guard.h"

namespace net {
namespace {

enum class Form { kStrict, kLenient };

// Returns the value of a digit. Every letter counts as one, from 10 for "a" to 35 for "z"; the
// caller checks that the value is below its base.
uint32_t todigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'a' && c <= 'z') return c - 'a' + 10;
  if (c >= 'A' && c <= 'Z') return c - 'A' + 10;
  return 9'999'999;
}

// Takes one number off the front of `text`. It wraps at 32 bits.
std::optional<uint32_t> TakeNumber(const char*& text, Form form) {
  if (todigit(text[0]) >= 10) return std::nullopt;
  uint32_t base = 10;
  if (text[0] == '0' && (text[1] == 'x' || text[1] == 'X')) {
    base = 16;
    text += 2;
  } else if (text[0] == '0' && todigit(text[1]) <= 8) {
    base = 8;
  }
  if (form == Form::kStrict && base != 10) return std::nullopt;

  uint32_t number = 0;
  for (; todigit(*text) < base; ++text) number = number * base + todigit(*text);
  return number;
}

// Returns the address in host order. Each number except the last is one byte; the last one fills
// the remaining bytes.
std::optional<uint32_t> inet_pton4(const char* text, Form form) {
  uint32_t address = 0;
  for (int bits_left = 32;; bits_left -= 8, ++text) {
    const std::optional<uint32_t> number = TakeNumber(text, form);
    if (!number) return std::nullopt;
    if (*text == '.') {
      if (bits_left == 8 || *number > 0xff) return std::nullopt;
      address |= *number << (bits_left - 8);
      continue;
    }
    const bool ended = *text == '\0' || *text == ' ' || (*text >= '\t' && *text <= '\r');
    const bool fits = uint64_t{*number} >> bits_left == 0;
    if (!ended || !fits || (form == Form::kStrict && bits_left != 8)) return std::nullopt;
    return address | *number;
  }
}

int32_t ParseAddress(int32_t family, const char* text, void* address, Form form) {
  if (text == nullptr) return libnet_make_errno(kInvalid);
  if (family != KRO_NET_AF_INET) return libnet_make_errno(kFamilyNotSupported);
  const std::optional<uint32_t> parsed = inet_pton4(text, form);
  if (!parsed) return 0;
  const KroNetInAddr bytes = kroNetHtonl(*parsed);
  if (address != nullptr) memcpy(address, &bytes, sizeof bytes);
  return 1;
}

int32_t FormatAddress(int32_t family, const uint8_t* bytes, char* text, uint32_t size) {
  if (family != KRO_NET_AF_INET) return kFamilyNotSupported;
  if (bytes == nullptr || text == nullptr) return kNoSpace;
  char whole[KRO_NET_INET_ADDRSTRLEN];
  const uint32_t length =
      snprintf(whole, sizeof whole, "%u.%u.%u.%u", bytes[0], bytes[1], bytes[2], bytes[3]);
  if (length >= size) return kNoSpace;
  memcpy(text, whole, length + 1);
  return 0;
}

}  // namespace
}  // namespace net

using namespace net;

const char* kroNetInetNtop(int32_t family, const void* address, char* text, uint32_t size) {
  const int32_t result = FormatAddress(family, static_cast<const uint8_t*>(address), text, size);
  return libnet_make_errno(result) == 0 ? text : nullptr;
}

int32_t kroNetInetPton(int32_t family, const char* text, void* address) {
  return ParseAddress(family, text, address, Form::kStrict);
}

int32_t kroNetInetPtonEx(int32_t family, const char* text, void* address) {
  return ParseAddress(family, text, address, Form::kLenient);
}

int32_t kroNetEtherStrton(const char* text, KroNetEtherAddr* address) {
  return Guarded([=]() mutable {
    constexpr size_t kLength = KRO_NET_ETHER_ADDRSTRLEN - 1;
    if (text == nullptr || address == nullptr || strnlen(text, kLength) < kLength) return kInvalid;
    for (uint8_t& byte : address->bytes) {
      byte = static_cast<uint8_t>(todigit(text[0]) * 16 + todigit(text[1]));
      text += 3;
    }
    return 0;
  });
}

int32_t kroNetEtherNtostr(const KroNetEtherAddr* address, char* text, uint32_t size) {
  return Guarded([=] {
    if (address == nullptr || text == nullptr || size < KRO_NET_ETHER_ADDRSTRLEN) return kInvalid;
    const uint8_t* const b = address->bytes;
    snprintf(text, size, "%02x:%02x:%02x:%02x:%02x:%02x", b[0], b[1], b[2], b[3], b[4], b[5]);
    return 0;
  });
}
