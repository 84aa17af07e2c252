// Makes certificates: the authorities that a deployment has not given, and in the lab servers and
// clients. No key is kept in the repository. Failures throw std::runtime_error.
//
//   const Credential authority = MakeCertificate({.name = "Test CA", .is_authority = true});
//   const Credential server = MakeCertificate({.name = "localhost", .issuer = &authority});
#pragma once

#include <chrono>
#include <filesystem>
#include <string>
#include <vector>

namespace ssl {

// Both in PEM.
struct Credential {
  std::string certificate;
  std::string key;
};

struct CertificateOrder {
  std::string name = {};                     // the common name
  const Credential* issuer = nullptr;        // null: it signs itself
  bool is_authority = false;                 // a root or an intermediate; else a server or a client
  std::vector<std::string> host_names = {};  // its subjectAltName, if any
  // From the host's present time.
  std::chrono::seconds not_before = -std::chrono::days(1);
  std::chrono::seconds not_after = std::chrono::days(3650);
  std::string digest = "SHA256";  // of its signature; "MD5" needs an issuer with an RSA key
  std::string serial = {};        // hexadecimal; random if empty
  std::string comment = {};
  std::string key = {};  // a new RSA key if empty, which takes a few tenths of a second
};

Credential MakeCertificate(const CertificateOrder& order);

// Takes no time to make, but is of no use to a server: the device's key exchange needs RSA.
std::string MakeEllipticKey();

// STEM.pem and STEM.key. A missing file is read as an empty text.
void WriteCredential(const Credential& credential, const std::filesystem::path& stem);
Credential ReadCredential(const std::filesystem::path& stem);

}  // namespace ssl
