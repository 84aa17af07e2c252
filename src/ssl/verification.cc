#include "ssl/verification.h"

#include <openssl/err.h>

#include <algorithm>
#include <ctime>
#include <vector>

#include "base/text.h"
#include "net/libnet/address.h"
#include "platform/clock.h"
#include "ssl/x509.h"

namespace ssl {
namespace {

// One more bit among the faults while they are collected: there was no memory to finish the check.
constexpr uint32_t kRanOutOfMemory = 1u << 31;

// Returns the time of the device's clock. OpenSSL itself would use the host's.
time_t UtcNow() {
  platform::Timespec now;
  platform::GetClock(platform::kRealTimeClock, &now);
  return now.seconds;
}

Verification& VerificationOf(X509_STORE_CTX* validation) {
  const void* session =
      X509_STORE_CTX_get_ex_data(validation, SSL_get_ex_data_X509_STORE_CTX_idx());
  return *static_cast<Verification*>(SSL_get_app_data(static_cast<const SSL*>(session)));
}

uint32_t FaultOf(int error) {
  switch (error) {
    case X509_V_ERR_CERT_HAS_EXPIRED:
      return KRO_SSL_FAULT_EXPIRED;
    case X509_V_ERR_CERT_NOT_YET_VALID:
      return KRO_SSL_FAULT_NOT_YET_VALID;
    case X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT:
    case X509_V_ERR_DEPTH_ZERO_SELF_SIGNED_CERT:
    case X509_V_ERR_SELF_SIGNED_CERT_IN_CHAIN:
    case X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT_LOCALLY:
    case X509_V_ERR_UNABLE_TO_VERIFY_LEAF_SIGNATURE:
      return KRO_SSL_FAULT_UNKNOWN_ISSUER;
    case X509_V_ERR_OUT_OF_MEM:
      return kRanOutOfMemory;
    default:
      return KRO_SSL_FAULT_OTHER;
  }
}

// Stores a fault that OpenSSL has found, and lets OpenSSL continue, so that it finds all of them.
int CollectFault(int ok, X509_STORE_CTX* validation) {
  if (!ok) VerificationOf(validation).faults |= FaultOf(X509_STORE_CTX_get_error(validation));
  return 1;
}

bool NamesHost(X509* leaf, std::string_view name) {
  name = base::WithoutLastDot(name);
  // To OpenSSL a leading dot stands for every host below that domain.
  if (name.empty() || name.starts_with('.')) return false;
  // "*.0.0.1" would cover hosts that have nothing to do with each other.
  const unsigned flags = IsAddress(name) ? X509_CHECK_FLAG_NO_WILDCARDS : 0;
  return X509_check_host(leaf, name.data(), name.size(), flags, nullptr) == 1;
}

// Returns all faults of a server's certificates, whatever the options say.
uint32_t Validate(Verification& verification, X509_STORE_CTX* validation) {
  // OpenSSL must not refuse weak algorithms by its own rules: HasWeakSignature decides.
  X509_VERIFY_PARAM_set_auth_level(X509_STORE_CTX_get0_param(validation), 0);
  X509_STORE_CTX_set_time(validation, 0, UtcNow());
  X509_STORE_CTX_set_verify_cb(validation, CollectFault);
  verification.faults = 0;
  const bool finished = X509_verify_cert(validation) > 0;

  uint32_t faults = verification.faults;
  if (!finished) faults |= KRO_SSL_FAULT_OTHER | FaultOf(X509_STORE_CTX_get_error(validation));
  // OpenSSL skips the times of a chain's last certificate unless that is a root.
  const STACK_OF(X509)* const built = X509_STORE_CTX_get0_chain(validation);
  if (finished) faults |= FaultsOfTimes(sk_X509_value(built, sk_X509_num(built) - 1));
  if (!NamesHost(X509_STORE_CTX_get0_cert(validation), verification.server_name)) {
    faults |= KRO_SSL_FAULT_HOST_NAME;
  }
  return faults;
}

int32_t Judge(Verification& verification, X509_STORE_CTX* validation) {
  if ((verification.options & KRO_SSL_OPTION_VERIFY_SERVER) == 0) return 0;
  uint32_t faults = Validate(verification, validation);
  if ((faults & kRanOutOfMemory) != 0) throw std::bad_alloc();
  faults &= verification.options | KRO_SSL_FAULT_OTHER;

  std::vector<X509*> chain;
  if ((verification.options & KRO_SSL_OPTION_TRUSTED_ISSUER) != 0) {
    const STACK_OF(X509)* const built = X509_STORE_CTX_get0_chain(validation);
    for (int i = 0; i < sk_X509_num(built); ++i) {
      chain.push_back(sk_X509_value(built, i));
      // The signature of a trusted certificate doesn't matter: it is trusted because it is in our
      // list.
      const bool from_server = i < X509_STORE_CTX_get_num_untrusted(validation);
      if (from_server && HasWeakSignature(chain.back())) faults |= KRO_SSL_FAULT_OTHER;
    }
  }
  return verification.Conclude(faults, chain);
}

int32_t ResultOfFaults(uint32_t faults) {
  if ((faults & KRO_SSL_FAULT_HOST_NAME) != 0) return kWrongHostName;
  if ((faults & KRO_SSL_FAULT_UNKNOWN_ISSUER) != 0) return kUnknownIssuer;
  if ((faults & KRO_SSL_FAULT_EXPIRED) != 0) return kExpired;
  if ((faults & KRO_SSL_FAULT_NOT_YET_VALID) != 0) return kNotYetValid;
  return faults != 0 ? kBadCertificate : 0;
}

}  // namespace

int32_t Verification::Conclude(uint32_t found, std::span<X509* const> chain) {
  faults = found;
  if (faults != 0) last_error = kBadCertificate;
  if (callback == nullptr) return ResultOfFaults(faults);

  std::vector<Bytes> ders(chain.size());
  std::vector<KroSslCert> records(chain.size());
  std::vector<const KroSslCert*> pointers(chain.size());
  for (size_t i = 0; i < chain.size(); ++i) {
    ders[i] = DerOf(chain[i]);
    records[i] = {ders[i].data(), static_cast<int32_t>(ders[i].size())};
    pointers[i] = &records[i];
  }
  const auto count = static_cast<int32_t>(chain.size());
  return std::min(callback(context, faults, pointers.data(), count, callback_argument), 0);
}

int externalCertChainVerify(X509_STORE_CTX* validation, void*) {
  Verification& verification = VerificationOf(validation);
  try {
    verification.verdict = Judge(verification, validation);
  } catch (const std::bad_alloc&) {
    verification.faults = 0;
    verification.verdict = kOutOfMemory;
  }
  // A fault that was accepted may have left an error behind. OpenSSL would mistake that for a
  // failure of the handshake.
  ERR_clear_error();
  const bool accepted = verification.verdict >= 0;
  X509_STORE_CTX_set_error(validation, accepted ? X509_V_OK : X509_V_ERR_CERT_REJECTED);
  return accepted;
}

int findCertificateInStore(X509** issuer, X509_STORE_CTX* validation, X509* certificate) {
  Verification& verification = VerificationOf(validation);
  if ((verification.options & KRO_SSL_OPTION_TRUSTED_ISSUER) == 0) return 0;
  try {
    TrustedIssuer found = verification.store.FindIssuerOf(certificate, verification.options);
    *issuer = found.certificate.release();
    return *issuer != nullptr;
  } catch (const std::bad_alloc&) {
    verification.faults |= kRanOutOfMemory;
    return 0;
  }
}

bool IsAddress(std::string_view name) {
  return name.find(':') != name.npos ||
         kroNetInetPtonEx(KRO_NET_AF_INET, std::string(name).c_str(), nullptr) == 1;
}

bool HasWeakSignature(const X509* certificate) {
  const int algorithm = X509_get_signature_nid(certificate);
  return algorithm == NID_md2WithRSAEncryption || algorithm == NID_md4WithRSAEncryption ||
         algorithm == NID_md5WithRSAEncryption || algorithm == NID_md5WithRSA ||
         algorithm == NID_undef;
}

uint32_t FaultsOfTimes(const X509* certificate) {
  time_t now = UtcNow();
  uint32_t faults = 0;
  if (X509_cmp_time(X509_get0_notAfter(certificate), &now) <= 0) faults |= KRO_SSL_FAULT_EXPIRED;
  if (X509_cmp_time(X509_get0_notBefore(certificate), &now) >= 0) {
    faults |= KRO_SSL_FAULT_NOT_YET_VALID;
  }
  return faults;
}

}  // namespace ssl
