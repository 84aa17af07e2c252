// The public calls that load certificates into a context and list the trusted ones.
#include <algorithm>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "ssl/ca_directory.h"
#include "ssl/ca_list.h"
#include "ssl/context.h"
#include "ssl/ssl.h"
#include "ssl/x509.h"

using namespace ssl;

namespace {

bool IsText(const KroSslPem* pem) { return pem && pem->text && pem->length >= 0; }

std::string_view ViewOf(const KroSslPem& pem) {
  return {pem.text, static_cast<size_t>(pem.length)};
}

int32_t ParseCertificate(const KroSslPem* pem, Owned<X509>* certificate) {
  if (!IsText(pem)) return kInvalid;
  *certificate = CertificateFromPem(ViewOf(*pem));
  return *certificate ? 0 : kBadPem;
}

// Gives a block back to the pool if it hasn't been passed on to the caller.
struct BackToPool {
  void operator()(void* block) const { pool->kro_qam_free(block); }
  qam::memory::HeapAllocator* pool;
};
using PoolBlock = std::unique_ptr<void, BackToPool>;

PoolBlock Allocate(Context& context, size_t size) {
  return PoolBlock(context.memory()->allocate(size), {&context.pool});
}

// Makes a list in one block of memory, which has the pointers, then the records, then the bytes.
KroSslCaList MakeCaList(Context& context, const std::vector<Bytes>& ders) {
  size_t size = 0;
  for (const Bytes& der : ders) size += sizeof(KroSslCert*) + sizeof(KroSslCert) + der.size();
  auto* const pointers = static_cast<KroSslCert**>(Allocate(context, size).release());
  auto* const records = reinterpret_cast<KroSslCert*>(pointers + ders.size());
  auto* bytes = reinterpret_cast<uint8_t*>(records + ders.size());
  for (size_t i = 0; i < ders.size(); ++i) {
    pointers[i] = new (records + i) KroSslCert{bytes, static_cast<int32_t>(ders[i].size())};
    bytes = std::copy(ders[i].begin(), ders[i].end(), bytes);
  }
  return {pointers, static_cast<int32_t>(ders.size())};
}

struct Selection {
  bool Takes(const ListedCa& ca) const {
    return (group == KRO_SSLCERT_ISSUER_ALL || group == ca.group) && (mask & ca.bit) != 0;
  }
  int32_t group;
  uint32_t mask;
};

// Returns what `group` and `mask` select, or nothing if there is no such group or bit.
std::optional<Selection> Select(int32_t group, int32_t mask) {
  const auto asked = static_cast<uint32_t>(mask);
  if (group == KRO_SSLCERT_ISSUER_ALL) return Selection{group, asked};
  uint32_t bits = 0;
  for (const ListedCa& ca : ListedCas()) bits |= ca.group == group ? ca.bit : 0;
  if (bits == 0) return std::nullopt;
  if (mask == -1) {
    const bool by_default = group == KRO_SSLCERT_ISSUER_KRO || group == KRO_SSLCERT_ISSUER_THAWTE ||
                            group == KRO_SSLCERT_ISSUER_GLOBALSIGN;
    return Selection{group, by_default ? bits : 0};
  }
  if ((asked & ~bits) != 0) return std::nullopt;
  return Selection{group, asked};
}

// Returns how much of the buffer a certificate takes: its text with a NUL, and its node with some
// room to align it.
int32_t SpaceOf(const ListedCa& ca) {
  return kCaDirectory[ca.position].length + alignof(KroSslCaNode) + sizeof(KroSslCaNode);
}

// Reads the selected texts into `buffer`, which is large enough, and appends their nodes to
// `*list`. After a failure the list is as it was.
int32_t ReadNodes(const Selection& selection, char* buffer, KroSslCaNode** list) {
  const CaListFile file;
  if (file.open_result() < 0) return file.open_result();
  KroSslCaNode* first = nullptr;
  KroSslCaNode** end = &first;
  for (const ListedCa& ca : ListedCas()) {
    if (!selection.Takes(ca)) continue;
    if (const int32_t result = file.ReadText(ca, buffer); result < 0) return result;
    const int32_t length = kCaDirectory[ca.position].length;
    buffer[length] = '\0';
    void* place = buffer + length + 1;
    size_t room = SpaceOf(ca) - length - 1;
    std::align(alignof(KroSslCaNode), sizeof(KroSslCaNode), place, room);
    *end = new (place) KroSslCaNode{buffer, nullptr, length};
    end = &(*end)->next;
    buffer += SpaceOf(ca);
  }
  while (*list != nullptr) list = &(*list)->next;
  *list = first;
  return 0;
}

}  // namespace

int32_t kroSslLoadCert(int32_t context, int32_t count, const KroSslPem* const* roots,
                       const KroSslPem* certificate, const KroSslPem* private_key) {
  return WithContext(context, [=](Context& found) {
    if (private_key != nullptr && !IsText(private_key)) return kInvalid;
    for (int32_t i = 0; roots != nullptr && i < count; ++i) {
      Owned<X509> root;
      if (const int32_t result = ParseCertificate(roots[i], &root); result < 0) return result;
      found.store.AddRoot(std::move(root));
    }
    Identity parts;
    if (certificate != nullptr) {
      const int32_t result = ParseCertificate(certificate, &parts.certificate);
      if (result < 0) return result;
    }
    if (private_key != nullptr) parts.key = KeyFromPem(ViewOf(*private_key));
    found.store.UpdateIdentity(std::move(parts));
    return 0;
  });
}

int32_t kroSslUnloadCert(int32_t context) {
  return WithContext(context, [](Context& found) {
    found.store.Clear();
    return 0;
  });
}

int32_t kroSslGetCaList(int32_t context, KroSslCaList* list) {
  return WithContext(context, [=](Context& found) {
    if (list == nullptr) return kInvalid;
    std::vector<Bytes> ders = found.store.RootsAsDer();
    const CaListFile file;
    for (const ListedCa& ca : CasInWalkOrder()) {
      Owned<X509> certificate;
      if (const int32_t result = file.ReadCertificate(ca, &certificate); result < 0) return result;
      ders.push_back(DerOf(certificate.get()));
    }
    *list = MakeCaList(found, ders);
    return 0;
  });
}

int32_t kroSslFreeCaList(int32_t context, KroSslCaList* list) {
  return WithContext(context, [=](Context& found) {
    if (list == nullptr || list->count < 1) return kInvalid;
    found.pool.kro_qam_free(list->certs);
    *list = {};
    return 0;
  });
}

int32_t kroSslGetCaCerts(int32_t context, KroSslCaCerts* certs) {
  return WithContext(context, [=](Context& found) {
    if (certs == nullptr) return kInvalid;
    int32_t size;
    kroSslLoadRootCACert(KRO_SSLCERT_ISSUER_ALL, -1, nullptr, nullptr, 0, &size);
    PoolBlock buffer = Allocate(found, size);
    KroSslCaNode* node = nullptr;
    const int32_t count =
        kroSslLoadRootCACert(KRO_SSLCERT_ISSUER_ALL, -1, &node, buffer.get(), size, &size);
    if (count < 0) return count;
    auto* const texts =
        static_cast<KroSslPem*>(Allocate(found, count * sizeof(KroSslPem)).release());
    for (int32_t i = 0; i < count; ++i, node = node->next) texts[i] = {node->text, node->length};
    *certs = {texts, count, buffer.release()};
    return count;
  });
}

int32_t kroSslFreeCaCerts(int32_t context, KroSslCaCerts* certs) {
  return WithContext(context, [=](Context& found) {
    if (certs == nullptr) return kInvalid;
    found.pool.kro_qam_free(certs->certs);
    found.pool.kro_qam_free(certs->buffer);
    *certs = {};
    return 0;
  });
}

int32_t kroSslLoadRootCACert(int32_t group, int32_t mask, KroSslCaNode** list, void* buffer,
                             int32_t size, int32_t* needed) {
  if (needed == nullptr) return kInvalid;
  *needed = 0;
  const std::optional<Selection> selection = Select(group, mask);
  if (!selection) return kNotFound;
  int32_t count = 0;
  for (const ListedCa& ca : ListedCas()) {
    if (!selection->Takes(ca)) continue;
    ++count;
    *needed += SpaceOf(ca);
  }
  if (list == nullptr || buffer == nullptr) return count;
  if (size < *needed) return kOutOfMemory;
  const int32_t result = ReadNodes(*selection, static_cast<char*>(buffer), list);
  return result < 0 ? result : count;
}
