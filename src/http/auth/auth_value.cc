#include "http/auth/auth_value.h"

#include <array>
#include <initializer_list>
#include <utility>

#include "base/byte_writer.h"
#include "base/bytes.h"
#include "base/hex.h"
#include "base/text.h"
#include "http/http_error.h"
#include "platform/random.h"
#include "system/digest/base64.h"
#include "system/digest/md5.h"

namespace http {
namespace {

constexpr size_t kLongestCredential = 256;
// How many requests have used the nonce. Every request says that it is the first.
constexpr std::string_view kNonceCount = "00000001";

// The MD5 digest of texts with ":" between them.
class Hash {
 public:
  Hash(std::initializer_list<std::string_view> texts) {
    KroMd5Context context;
    kroMd5BlockInit(&context);
    bool first = true;
    for (const std::string_view text : texts) {
      if (!std::exchange(first, false)) kroMd5BlockUpdate(&context, ":", 1);
      if (!text.empty())
        kroMd5BlockUpdate(&context, text.data(), static_cast<uint32_t>(text.size()));
    }
    kroMd5BlockResult(&context, bytes_.data());
    base::ByteWriter digits(digits_);
    base::WriteHex(digits, bytes_);
  }

  std::string_view bytes() const { return base::AsText(bytes_); }
  std::string_view hex() const { return {digits_.data(), digits_.size()}; }

 private:
  std::array<uint8_t, 16> bytes_;
  std::array<char, 32> digits_;
};

Hash ClientNonce() {
  uint8_t random[16];
  platform::FillRandom(random);
  return Hash{base::AsText(random)};
}

void _kroHttpCreateBasicAuthHeader(const Credentials& credentials, std::pmr::string& out) {
  char plain[2 * kLongestCredential + 1];
  base::ByteWriter writer(plain);
  writer.Text(credentials.username, ":", credentials.password);
  char encoded[(sizeof plain + 2) / 3 * 4 + 1];
  kroBase64Encoder(encoded, plain, static_cast<uint32_t>(writer.size()));
  out.assign("Basic ").append(encoded);
}

// Writes every item in quotes and with a ", " after it, even the last one. The items for "qop" are
// written even if the challenge had none. Servers are used to this form.
int32_t _kroHttpCreateDigestAuthHeader(const Challenge& challenge, const Credentials& credentials,
                                       const RequestHead& request, std::string_view entity_body,
                                       std::pmr::string& out) {
  const std::string_view method = MethodName(request.method);
  if (method.empty()) return kBadMethod;
  std::pmr::string uri(out.get_allocator());
  if (const int32_t result = _kroHttpBuildDigestAuthUri(request, uri); result < 0) return result;
  const std::string_view realm = challenge.realm.value_or("");
  const std::string_view nonce = challenge.nonce.value_or("");
  const std::string_view qop = challenge.qop.value_or("");
  const Hash cnonce = ClientNonce();

  Hash ha1{credentials.username, realm, credentials.password};
  if (base::EqualIgnoringCase(challenge.algorithm.value_or(""), "md5-sess")) {
    ha1 = Hash{ha1.bytes(), nonce, cnonce.hex()};
  }
  const Hash ha2 = base::EqualIgnoringCase(qop, "auth-int")
                       ? Hash{method, uri, Hash{entity_body}.hex()}
                       : Hash{method, uri};
  const Hash response = qop.empty()
                            ? Hash{ha1.hex(), nonce, ha2.hex()}
                            : Hash{ha1.hex(), nonce, kNonceCount, cnonce.hex(), qop, ha2.hex()};

  const std::pair<std::string_view, OptionalText> items[] = {{"username", credentials.username},
                                                             {"realm", realm},
                                                             {"nonce", nonce},
                                                             {"uri", uri},
                                                             {"qop", qop},
                                                             {"nc", kNonceCount},
                                                             {"cnonce", cnonce.hex()},
                                                             {"response", response.hex()},
                                                             {"opaque", challenge.opaque}};
  out = "Digest ";
  for (const auto& [name, value] : items) {
    if (value) out.append(name).append("=\"").append(*value).append("\", ");
  }
  return StaysInLine(out) ? 0 : kBadArgument;
}

}  // namespace

int32_t createAuthValue(const Challenge& challenge, const Credentials& credentials,
                        const RequestHead& request, std::string_view entity_body,
                        std::pmr::string& out) {
  const Credentials counted{credentials.username.substr(0, kLongestCredential),
                            credentials.password.substr(0, kLongestCredential)};
  if (challenge.digest()) {
    return _kroHttpCreateDigestAuthHeader(challenge, counted, request, entity_body, out);
  }
  _kroHttpCreateBasicAuthHeader(counted, out);
  return 0;
}

}  // namespace http
