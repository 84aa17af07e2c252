// The public calls that read the fields of a certificate.
#include <algorithm>
#include <ctime>
#include <string>
#include <vector>

#include "base/text.h"
#include "ssl/context.h"
#include "ssl/ssl.h"
#include "ssl/x509.h"

using namespace ssl;

// A name is stored in its context's memory. If nobody frees it, it ends with the context.
struct KroSslCertName {
  struct Entry {
    // A view is enough, because TypeOf returns string literals or OpenSSL's built-in long names,
    // and both outlive the entry.
    std::string_view type;
    std::pmr::string value;
  };
  std::pmr::vector<Entry> entries;
};

namespace {

// Parses a certificate, and returns the result of `work(Context&, const X509*)`.
int32_t WithCertificate(int32_t context, const KroSslCert* cert, bool valid_arguments, auto work) {
  // The context is looked up before the arguments are judged. The parsed certificate is freed as
  // soon as `work` returns, so `work` must copy what it needs from it.
  return WithContext(context, [&](Context& found) -> int32_t {
    if (!valid_arguments || !cert || !cert->der || cert->length < 0) return kInvalid;
    const Owned<X509> parsed = CertificateFromDer({cert->der, static_cast<size_t>(cert->length)});
    return parsed ? work(found, parsed.get()) : kKitFailure;
  });
}

int32_t getTickFromCertDNTime(const ASN1_TIME* time, KroRtcTick* tick) {
  tm fields;
  if (ASN1_TIME_to_tm(time, &fields) != 1) return KRO_RTC_ERROR_ARGUMENT;
  const auto field = [](int value) { return static_cast<uint16_t>(value); };
  // tm counts years from 1900 and months from 0, so tm_year 124 with tm_mon 0 becomes 2024 and 1.
  const KroRtcDateTime date = {field(fields.tm_year + 1900),
                               field(fields.tm_mon + 1),
                               field(fields.tm_mday),
                               field(fields.tm_hour),
                               field(fields.tm_min),
                               field(fields.tm_sec),
                               0};
  return kroRtcGetTick(&date, tick) < 0 ? KRO_RTC_ERROR_ARGUMENT : 0;
}

int32_t GetTime(int32_t context, const KroSslCert* cert, const ASN1_TIME* (*get)(const X509*),
                KroRtcTick* tick) {
  return WithCertificate(context, cert, tick != nullptr, [=](Context&, const X509* certificate) {
    return getTickFromCertDNTime(get(certificate), tick);
  });
}

std::string_view TypeOf(const X509_NAME_ENTRY* entry) {
  switch (const int type = OBJ_obj2nid(X509_NAME_ENTRY_get_object(entry))) {
    case NID_commonName:
    case NID_countryName:
    case NID_stateOrProvinceName:
    case NID_localityName:
    case NID_organizationName:
    case NID_organizationalUnitName:
      return OBJ_nid2ln(type);
    // OpenSSL's long name for this type is emailAddress, so the name with the prefix has to be
    // written out.
    case NID_pkcs9_emailAddress:
      return "pkcs9_emailAddress";
    default:
      return "";
  }
}

// The result of WithCertificate is dropped, so a bad context, an unreadable certificate and a full
// pool all give null.
KroSslCertName* GetName(int32_t context, const KroSslCert* cert, X509_NAME* (*get)(const X509*)) {
  KroSslCertName* name = nullptr;
  WithCertificate(context, cert, true, [&](Context& found, const X509* certificate) {
    std::pmr::polymorphic_allocator<> pool(found.memory());
    std::pmr::vector<KroSslCertName::Entry> entries(pool);
    for (int i = 0; i < X509_NAME_entry_count(get(certificate)); ++i) {
      const X509_NAME_ENTRY* const entry = X509_NAME_get_entry(get(certificate), i);
      // Entry doesn't take over the vector's allocator, so the string gets the pool explicitly.
      // Otherwise its memory would come from the default resource.
      entries.push_back(
          {TypeOf(entry), std::pmr::string(TextOf(X509_NAME_ENTRY_get_data(entry)), pool)});
    }
    name = pool.new_object<KroSslCertName>(KroSslCertName{std::move(entries)});
    return 0;
  });
  return name;
}

}  // namespace

int32_t kroSslGetSerialNumber(int32_t context, const KroSslCert* cert, void* buffer,
                              int32_t* length) {
  // `*length` is an input only if there is a buffer. A caller who just asks for the size may leave
  // it unset.
  const bool valid = length != nullptr && (buffer == nullptr || *length >= 0);
  return WithCertificate(context, cert, valid, [=](Context&, const X509* certificate) {
    const Bytes serial = SerialOf(certificate);
    // For a serial number of 16 bytes, a call without a buffer gives a length of 16. A buffer with
    // a length of 8 gets the first 8 bytes, and the call still returns 0.
    const auto whole = static_cast<int32_t>(serial.size());
    *length = buffer != nullptr ? std::min(*length, whole) : whole;
    if (buffer != nullptr) std::copy_n(serial.begin(), *length, static_cast<uint8_t*>(buffer));
    return 0;
  });
}

int32_t kroSslGetNotBefore(int32_t context, const KroSslCert* cert, KroRtcTick* tick) {
  return GetTime(context, cert, X509_get0_notBefore, tick);
}

int32_t kroSslGetNotAfter(int32_t context, const KroSslCert* cert, KroRtcTick* tick) {
  return GetTime(context, cert, X509_get0_notAfter, tick);
}

KroSslCertName* kroSslGetSubjectName(int32_t context, const KroSslCert* cert) {
  return GetName(context, cert, X509_get_subject_name);
}

KroSslCertName* kroSslGetIssuerName(int32_t context, const KroSslCert* cert) {
  return GetName(context, cert, X509_get_issuer_name);
}

int32_t kroSslFreeSslCertName(int32_t context, KroSslCertName* name) {
  return WithContext(context, [=](Context&) {
    if (name == nullptr) return kInvalid;
    // get_allocator returns a copy, which outlives the vector. It names the pool that the object
    // came from, because GetName moved the vector in, and a move keeps the allocator.
    name->entries.get_allocator().delete_object(name);
    return 0;
  });
}

int32_t kroSslGetNameEntryCount(int32_t context, const KroSslCertName* name) {
  return WithContext(context, [=](Context&) {
    return name != nullptr ? static_cast<int32_t>(name->entries.size()) : kInvalid;
  });
}

int32_t kroSslGetNameEntryInfo(int32_t context, const KroSslCertName* name, int32_t index,
                               char* type, int32_t type_size, void* value, int32_t value_size,
                               int32_t* value_length) {
  return WithContext(context, [=](Context&) {
    // A negative index becomes a huge size_t, and fails the same comparison as one past the end.
    if (!name || !type || type_size < 1 || !value || value_size < 0 || !value_length ||
        static_cast<size_t>(index) >= name->entries.size()) {
      return kInvalid;
    }
    const KroSslCertName::Entry& entry = name->entries[index];
    base::CopyTerminated({type, static_cast<size_t>(type_size)}, entry.type);
    // copy() writes at most value_size bytes and no terminator. The full length is reported even
    // if the value was cut: 20 bytes for a buffer of 8 give 8 bytes and a length of 20.
    entry.value.copy(static_cast<char*>(value), value_size);
    *value_length = static_cast<int32_t>(entry.value.size());
    return 0;
  });
}
