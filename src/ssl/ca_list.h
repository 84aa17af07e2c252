// The CA list file: the certificates of the authorities that every context trusts. Each is a PEM
// text at a known place, and is only accepted with the right digest (ca_directory.h). The text
// between them is never read. Any thread may call all functions.
#pragma once

#include <cstdint>
#include <span>

#include "ssl/openssl_ptr.h"

namespace ssl {

// A certificate of the file. Callers name it by its issuer group (KroSslIssuerGroup) and its bit in
// that group.
struct ListedCa {
  int32_t group;
  uint32_t bit;
  int32_t position;
};

// The certificates in the order in which kroSslLoadRootCACert reads their texts.
std::span<const ListedCa> ListedCas();

// The certificates sorted by group and bit. Searches and kroSslGetCaList use this order.
std::span<const ListedCa> CasInWalkOrder();

// The open file.
class CaListFile {
 public:
  CaListFile();
  ~CaListFile();
  CaListFile(const CaListFile&) = delete;
  CaListFile& operator=(const CaListFile&) = delete;

  // Reads the PEM text of a certificate into `text`, which has room for it (CaEntry::length).
  // Returns kInvalid if it doesn't have the right digest, or the file's error if the file can't be
  // opened or read.
  int32_t ReadText(const ListedCa& ca, char* text) const;

  // Reads a certificate. Fails as ReadText does, and with kBadCaEntry if the text isn't a
  // certificate.
  int32_t ReadCertificate(const ListedCa& ca, Owned<X509>* certificate) const;

  // Returns 0 if the file is open, and the file's error if it can't be opened.
  int32_t open_result() const { return descriptor_ < 0 ? descriptor_ : 0; }

 private:
  const int32_t descriptor_;
};

// A trusted root that has issued some certificate.
struct TrustedIssuer {
  Owned<X509> certificate;           // null if none was found
  const ListedCa* listed = nullptr;  // null if the root isn't from the CA list file
};

// Searches for the trusted root that has signed a certificate. An authority that has renewed its
// root has several roots with the same name, so the name alone isn't enough.
class IssuerSearch {
 public:
  explicit IssuerSearch(X509* certificate) : certificate_(certificate) {}

  // Looks at one root. Returns true if it has signed the certificate, which ends the search.
  // `listed` is null for a root that isn't from the CA list file.
  bool Try(X509* root, const ListedCa* listed);

  // The root that has signed the certificate. If none has, the first one with the issuer's name:
  // the check of the certificate then fails because of its signature. A root is passed over if the
  // certificate says that another certificate with the same name has issued it, because the server
  // may have sent that one.
  TrustedIssuer found;

 private:
  X509* const certificate_;
};

// Continues a search among the roots of the CA list file, up to the group `last_group`. A root that
// can't be read ends the search. The first search reads and parses the roots; later ones are fast,
// for as long as the file stays the same.
void SearchListedCas(IssuerSearch& search, int32_t last_group);

}  // namespace ssl
