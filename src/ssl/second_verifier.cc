/*
 * Judges the certificates that a server has sent, and whether they fit the host's name. verifyCb
 * collects faults as bits. It orders the chain, walks from the server's certificate until a
 * trusted root has issued the current one, and cuts the chain there. IsSound needs that root and
 * the shortened path, so it comes last. Conclude gets the selected faults and the final chain.
 */
#include "ssl/second_verifier.h"

#include <algorithm>
#include <span>

#include "base/hex.h"
#include "base/text.h"
#include "ssl/x509.h"

namespace ssl {
namespace {

// The serial numbers of certificates that an authority has issued to impostors.
constexpr std::string_view ComodoUTNFraudulentCertList[] = {
    "047ecbe9fca55f7bd09eae36e10cae1e",   "00f5c86af36162f13a64f54f6dc9587c06",
    "00d7558fdaf5f1105bb213282b707729a3", "392a434f0e07df1f8aa305de34e0c229",
    "3e75ced46b693021218830ae86a82a71",   "00e9028b9578e415dc1a710a2b88154447",
    "009239d5348f40d1695a745470e1f23f43", "00b0b7133ed096f9b56fae91c874bd3ac0",
    "00d8f35f4eb7872b2dab0692e315382fb0", "300f80275666e811299cf77aa8a0328b",
};

// A serial number is unique only within its issuer, so the list applies to a single entry of the
// CA list.
bool IsFraudulent(const X509* certificate, const ListedCa* issuer) {
  if (!issuer || issuer->group != KRO_SSLCERT_ISSUER_COMODO || issuer->bit != 0x04) return false;
  return std::ranges::count(ComodoUTNFraudulentCertList, base::ToHex(SerialOf(certificate))) > 0;
}

// Puts each certificate's issuer directly after it, if the chain has it.
void Reorder(std::span<X509*> chain) {
  for (; chain.size() > 1; chain = chain.subspan(1)) {
    // If a server sends its own certificate, the root and then the intermediate, the last two are
    // swapped. If no issuer is found, the order stays, and verifyCb notices the break.
    const auto issuer = std::find_if(chain.begin() + 1, chain.end(), [&](const X509* other) {
      return HasSubject(other, X509_get_issuer_name(chain[0]));
    });
    if (issuer != chain.end()) std::swap(chain[1], *issuer);
  }
}

bool CoversHost(const X509* leaf, std::string_view host) {
  // These are views into `leaf` and `others`, so `others` must live until the comparison. It is
  // null if the extension is absent, and the loop then does nothing.
  std::vector<std::string_view> names;
  const Owned<GENERAL_NAMES> others(
      static_cast<GENERAL_NAMES*>(X509_get_ext_d2i(leaf, NID_subject_alt_name, nullptr, nullptr)));
  for (int i = 0; i < sk_GENERAL_NAME_num(others.get()); ++i) {
    const GENERAL_NAME* const name = sk_GENERAL_NAME_value(others.get(), i);
    if (name->type == GEN_DNS) names.push_back(TextOf(name->d.dNSName));
  }
  if (names.empty()) {
    const X509_NAME* const subject = X509_get_subject_name(leaf);
    for (int i = -1; (i = X509_NAME_get_index_by_NID(subject, NID_commonName, i)) >= 0;) {
      names.push_back(TextOf(X509_NAME_ENTRY_get_data(X509_NAME_get_entry(subject, i))));
    }
  }
  return std::ranges::any_of(names, [=](auto name) { return cmp_cn(name, host) == 0; });
}

// Returns whether each certificate was signed by the next one, and whether that one may issue
// certificates. `path` goes from the server's certificate to the one that `root` has issued.
bool IsSound(std::span<X509* const> path, const TrustedIssuer& root) {
  for (size_t i = 1; i < path.size(); ++i) {
    // This is -1 if there is no limit. `i - 1` certificates lie between this one and the server's,
    // so a limit of 0 passes at i = 1 and fails at i = 2.
    const long most_between = X509_get_pathlen(path[i]);
    if (X509_check_ca(path[i]) != 1 || !IsSignedBy(path[i - 1], path[i]) ||
        (most_between >= 0 && static_cast<long>(i - 1) > most_between)) {
      return false;
    }
  }
  return IsSignedBy(path.back(), root.certificate.get()) && !IsFraudulent(path.back(), root.listed);
}

// Returns where the first `piece` in `text` ends, without regard to case.
size_t EndOfFirst(std::string_view piece, std::string_view text) {
  for (size_t i = 0; i <= text.size(); ++i) {
    if (base::StartsWithIgnoringCase(text.substr(i), piece)) return i + piece.size();
  }
  return text.npos;
}

}  // namespace

int32_t verifyCb(Verification& verification, std::vector<X509*> chain) {
  const uint32_t options = verification.options ? verification.options : KRO_SSL_OPTIONS_DEFAULT;
  if ((options & KRO_SSL_OPTION_VERIFY_SERVER) == 0) return 0;

  uint32_t faults = CoversHost(chain[0], verification.server_name) ? 0u : KRO_SSL_FAULT_HOST_NAME;
  for (const X509* certificate : chain) faults |= FaultsOfTimes(certificate);
  Reorder(chain);

  TrustedIssuer root;
  size_t length = 0;
  // `length` ends as the number of certificates in use. With a server's certificate, an
  // intermediate and a trusted root, the root is found as the issuer of the intermediate. `length`
  // is then 2, and the root is added again below.
  for (; length < chain.size() && !root.certificate; ++length) {
    X509* const certificate = chain[length];
    if (HasWeakSignature(certificate) ||
        (length > 0 && !HasSubject(certificate, X509_get_issuer_name(chain[length - 1])))) {
      faults |= KRO_SSL_FAULT_OTHER;
    }
    if ((options & KRO_SSL_OPTION_ISSUER_SIGNATURE) != 0) {
      root = verification.store.FindIssuerOf(certificate, options);
    }
  }
  chain.resize(length);
  if (root.certificate) {
    if (!IsSound(chain, root)) faults |= KRO_SSL_FAULT_OTHER;
    chain.push_back(root.certificate.get());
  } else {
    faults |= KRO_SSL_FAULT_UNKNOWN_ISSUER;
  }
  // KRO_SSL_FAULT_OTHER counts whatever the options say, the other faults only if the options have
  // their bit.
  return verification.Conclude(faults & (options | KRO_SSL_FAULT_OTHER), chain);
}

// Returns 0 for a match and 1 otherwise. A piece between two stars is taken at its first place in
// the host, and the last piece must be the host's end.
int32_t cmp_cn(std::string_view pattern, std::string_view host) {
  pattern = base::WithoutLastDot(pattern);
  host = base::WithoutLastDot(host);
  size_t star = pattern.find('*');
  if (star == pattern.npos) return !base::EqualIgnoringCase(pattern, host);
  if (!base::StartsWithIgnoringCase(host, pattern.substr(0, star))) return 1;

  for (size_t matched = star; star != pattern.npos;) {
    if (matched == host.npos) return 1;
    host.remove_prefix(matched);
    pattern.remove_prefix(star + 1);
    star = pattern.find('*');
    matched = EndOfFirst(pattern.substr(0, star), host);
  }
  if (host.size() < pattern.size()) return 1;
  const size_t covered = host.size() - pattern.size();
  return host.find('.') < covered || !base::EqualIgnoringCase(host.substr(covered), pattern);
}

}  // namespace ssl
