// The CA list file: the certificates that every context trusts. Each is one PEM text, which is read
// by its place (ca_directory.h) and counts only if it has the expected digest; what lies between
// them is never read. Safe from any thread.
#pragma once

#include <cstdint>
#include <span>

#include "ssl/openssl_ptr.h"

namespace ssl {

// A certificate of the list, which callers name by its issuer group and a bit.
struct ListedCa {
  int32_t group;
  uint32_t bit;
  int32_t position;
};

// By group, in the order in which the texts are handed out.
std::span<const ListedCa> ListedCas();
// By group and bit: the order in which certificates are searched and handed out.
std::span<const ListedCa> CasInWalkOrder();

class CaListFile {
 public:
  CaListFile();
  ~CaListFile();
  CaListFile(const CaListFile&) = delete;
  CaListFile& operator=(const CaListFile&) = delete;

  // Both fail with the file's errors, that of opening it too, and kInvalid for a wrong digest.
  // `text` has room for the entry's length.
  int32_t ReadText(const ListedCa& ca, char* text) const;
  int32_t ReadCertificate(const ListedCa& ca, Owned<X509>* certificate) const;

  int32_t open_result() const { return descriptor_ < 0 ? descriptor_ : 0; }

 private:
  const int32_t descriptor_;
};

struct TrustedIssuer {
  Owned<X509> certificate;           // null: there is none
  const ListedCa* listed = nullptr;  // null for a context's own root
};

// Looks for the trusted root that has signed a certificate. An authority that has renewed its root
// has several of one name.
class IssuerSearch {
 public:
  explicit IssuerSearch(X509* certificate) : certificate_(certificate) {}

  // Whether it is this one, which ends the search.
  bool Try(X509* root, const ListedCa* listed);

  // If none has signed the certificate, the first of its issuer's name: then it is the signature
  // that is found wrong.
  TrustedIssuer found;

 private:
  X509* const certificate_;
};

// Goes on with the roots of the groups up to `last_group`. An entry that can't be read ends the
// search. What has been read is remembered for as long as the file stays the same.
void SearchListedCas(IssuerSearch& search, int32_t last_group);

}  // namespace ssl
