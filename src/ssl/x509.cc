#include "ssl/x509.h"

#include <openssl/pem.h>

#include <string>

#include "system/digest/base64.h"

namespace ssl {
namespace {

template <typename T>
Bytes Encode(const T* object, int (*encode)(const T*, uint8_t**)) {
  const int size = encode(object, nullptr);
  if (size <= 0) throw std::bad_alloc();
  Bytes der(size);
  uint8_t* end = der.data();
  if (encode(object, &end) != size) throw std::bad_alloc();
  return der;
}

}  // namespace

Bytes kroPemToDer(std::string_view pem) {
  const size_t begin = pem.find('\n', pem.find('-'));
  const size_t end = pem.find('-', begin);
  if (end == pem.npos || pem[end - 1] != '\n') return {};

  std::string body(pem.substr(begin, end - begin));
  std::erase_if(body, [](char c) { return c == '\r' || c == '\n'; });
  Bytes der(body.size() / 4 * 3 + 1);
  der.resize(kroBase64Decoder(der.data(), body.data(), static_cast<uint32_t>(body.size())));
  return der;
}

Owned<X509> CertificateFromDer(std::span<const uint8_t> der) {
  if (der.empty()) return nullptr;
  const uint8_t* next = der.data();
  return Owned<X509>(d2i_X509(nullptr, &next, static_cast<long>(der.size())));
}

Owned<EVP_PKEY> KeyFromPem(std::string_view pem) {
  const auto text = OwnNew(BIO_new_mem_buf(pem.data(), static_cast<int>(pem.size())));
  // Without this function OpenSSL would ask for a password on the terminal.
  const auto no_password = [](char*, int, int, void*) { return 0; };
  return Owned<EVP_PKEY>(PEM_read_bio_PrivateKey(text.get(), nullptr, no_password, nullptr));
}

Bytes DerOf(const X509* certificate) { return Encode(certificate, i2d_X509); }

Bytes SerialOf(const X509* certificate) {
  const Bytes der = Encode(X509_get0_serialNumber(certificate), i2d_ASN1_INTEGER);
  const uint8_t* content = der.data();
  long length = 0;
  int tag;
  int tag_class;
  ASN1_get_object(&content, &length, &tag, &tag_class, static_cast<long>(der.size()));
  return {content, content + length};
}

std::string_view TextOf(const ASN1_STRING* string) {
  return {reinterpret_cast<const char*>(ASN1_STRING_get0_data(string)),
          static_cast<size_t>(ASN1_STRING_length(string))};
}

}  // namespace ssl
