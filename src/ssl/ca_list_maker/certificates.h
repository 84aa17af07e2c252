// Makes certificates and their private keys, so that the repository needn't contain any. The build
// makes the authorities that are missing from the folder RYX_AUTHORITIES, and the lab makes the
// certificates of its servers and clients. Failures throw std::runtime_error.
//
//   const Credential authority = MakeCertificate({.name = "Test CA", .is_authority = true});
//   const Credential server = MakeCertificate({.name = "localhost", .issuer = &authority});
#pragma once

#include <chrono>
#include <filesystem>
#include <string>
#include <vector>

namespace ssl {

// A certificate and its private key, as PEM texts.
struct Credential {
  std::string certificate;
  std::string key;
};

struct CertificateOrder {
  std::string name = {};                     // the common name
  const Credential* issuer = nullptr;        // null for a certificate that signs itself
  bool is_authority = false;                 // whether it may issue other certificates
  std::vector<std::string> host_names = {};  // the hosts of its subjectAltName
  std::chrono::seconds not_before = -std::chrono::days(1);   // counted from now
  std::chrono::seconds not_after = std::chrono::days(3650);  // counted from now
  std::string digest = "SHA256";  // of its signature; "MD5" needs an issuer with an RSA key
  std::string serial = {};        // hexadecimal; random if empty
  std::string comment = {};
  std::string key = {};  // a new RSA key if empty, which takes a few tenths of a second
};

Credential MakeCertificate(const CertificateOrder& order);

// Makes a key for CertificateOrder::key, much faster than an RSA key. It is good for an authority,
// but not for a server: the device's key exchange needs RSA.
std::string MakeEllipticKey();

// Writes the certificate to STEM.pem and its key to STEM.key. Only the owner may read the key.
void WriteCredential(const Credential& credential, const std::filesystem::path& stem);

// Reads what WriteCredential has written. A missing file gives an empty text.
Credential ReadCredential(const std::filesystem::path& stem);

}  // namespace ssl
