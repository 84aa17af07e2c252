#include "ssl/ca_list_maker/certificates.h"

#include <openssl/err.h>
#include <openssl/pem.h>

#include <fstream>
#include <sstream>
#include <stdexcept>

#include "ssl/x509.h"

namespace ssl {
namespace {

using ssl::Owned;
using ssl::OwnNew;

void Check(bool done) {
  if (done) return;
  char reason[256];
  ERR_error_string_n(ERR_peek_last_error(), reason, sizeof reason);
  throw std::runtime_error(std::string("Can't make a certificate: ") + reason);
}

template <typename Write>
std::string Written(Write write) {
  const auto text = OwnNew(BIO_new(BIO_s_mem()));
  Check(write(text.get()));
  char* data;
  const long size = BIO_get_mem_data(text.get(), &data);
  return std::string(data, size);
}

std::string PemOf(const Owned<EVP_PKEY>& key) {
  return Written([&](BIO* to) {
    return PEM_write_bio_PrivateKey(to, key.get(), nullptr, nullptr, 0, nullptr, nullptr);
  });
}

void SetSerial(X509* certificate, const std::string& hexadecimal) {
  const auto owner = OwnNew(BN_new());
  BIGNUM* number = owner.get();
  Check(hexadecimal.empty() ? BN_rand(number, 63, BN_RAND_TOP_ONE, BN_RAND_BOTTOM_ANY)
                            : BN_hex2bn(&number, hexadecimal.c_str()));
  Check(BN_to_ASN1_INTEGER(number, X509_get_serialNumber(certificate)));
}

void SetName(X509* certificate, const std::string& name) {
  Check(X509_NAME_add_entry_by_txt(X509_get_subject_name(certificate), "CN", MBSTRING_UTF8,
                                   reinterpret_cast<const uint8_t*>(name.c_str()), -1, -1, 0));
}

void AddExtension(X509* certificate, int type, const std::string& value) {
  const Owned<X509_EXTENSION> extension(X509V3_EXT_conf_nid(nullptr, nullptr, type, value.c_str()));
  Check(extension && X509_add_ext(certificate, extension.get(), -1));
}

void AddExtensions(X509* certificate, const CertificateOrder& order) {
  AddExtension(certificate, NID_basic_constraints,
               order.is_authority ? "critical,CA:TRUE" : "CA:FALSE");
  std::string names;
  for (const std::string& name : order.host_names) names += ",DNS:" + name;
  if (!names.empty()) AddExtension(certificate, NID_subject_alt_name, names.substr(1));
  if (!order.comment.empty()) AddExtension(certificate, NID_netscape_comment, order.comment);
}

std::string ReadFile(const std::string& path) {
  std::ostringstream text;
  text << std::ifstream(path).rdbuf();
  return text.str();
}

}  // namespace

Credential MakeCertificate(const CertificateOrder& order) {
  const auto key = order.key.empty() ? OwnNew(EVP_RSA_gen(2048)) : ssl::KeyFromPem(order.key);
  const auto owner = OwnNew(X509_new());
  X509* const certificate = owner.get();
  Check(key && X509_set_version(certificate, X509_VERSION_3) &&
        X509_set_pubkey(certificate, key.get()) &&
        X509_gmtime_adj(X509_getm_notBefore(certificate), order.not_before.count()) &&
        X509_gmtime_adj(X509_getm_notAfter(certificate), order.not_after.count()));
  SetSerial(certificate, order.serial);
  SetName(certificate, order.name);
  AddExtensions(certificate, order);

  const auto issuer =
      order.issuer ? ssl::CertificateFromPem(order.issuer->certificate) : ssl::Share(certificate);
  const auto issuer_key = order.issuer ? ssl::KeyFromPem(order.issuer->key) : ssl::Share(key.get());
  Check(issuer && issuer_key &&
        X509_set_issuer_name(certificate, X509_get_subject_name(issuer.get())) &&
        X509_sign(certificate, issuer_key.get(), EVP_get_digestbyname(order.digest.c_str())));
  return {Written([&](BIO* to) { return PEM_write_bio_X509(to, certificate); }), PemOf(key)};
}

std::string MakeEllipticKey() { return PemOf(OwnNew(EVP_EC_gen("P-256"))); }

void WriteCredential(const Credential& credential, const std::filesystem::path& stem) {
  const std::string key = stem.string() + ".key";
  std::ofstream key_file(key);
  std::filesystem::permissions(
      key, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
  if (!(key_file << credential.key << std::flush) ||
      !(std::ofstream(stem.string() + ".pem") << credential.certificate << std::flush)) {
    throw std::runtime_error("Can't write " + stem.string());
  }
}

Credential ReadCredential(const std::filesystem::path& stem) {
  return {ReadFile(stem.string() + ".pem"), ReadFile(stem.string() + ".key")};
}

}  // namespace ssl
