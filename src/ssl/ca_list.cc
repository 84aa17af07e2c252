#include "ssl/ca_list.h"

#include <algorithm>
#include <array>
#include <tuple>

#include "base/mutex.h"
#include "base/no_destructor.h"
#include "platform/file.h"
#include "platform/log.h"
#include "ssl/ca_directory.h"
#include "ssl/ssl_error.h"
#include "ssl/x509.h"
#include "system/digest/sha1.h"
#include "system/kernel/file.h"

namespace ssl {
namespace {

// clang-format off
constexpr auto kListedCas = std::to_array<ListedCa>({
    {1, 0x10, 4}, {1, 0x01, 0}, {1, 0x02, 1}, {1, 0x04, 2}, {1, 0x08, 3},
    {2, 0x01, 5}, {2, 0x02, 6}, {2, 0x04, 7}, {2, 0x08, 8}, {2, 0x10, 9}, {2, 0x20, 10},
    {2, 0x40, 11},
    {3, 0x01, 44}, {3, 0x02, 45}, {3, 0x04, 46}, {3, 0x08, 47},
    {4, 0x01, 20}, {4, 0x02, 21}, {4, 0x04, 22},
    {5, 0x01, 39}, {5, 0x02, 38}, {5, 0x04, 41}, {5, 0x08, 40}, {5, 0x10, 42}, {5, 0x20, 43},
    {6, 0x01, 12}, {6, 0x02, 13}, {6, 0x04, 14}, {6, 0x08, 49},
    {7, 0x01, 36}, {7, 0x02, 50}, {7, 0x04, 51},
    {8, 0x01, 32}, {8, 0x02, 33}, {8, 0x04, 34}, {8, 0x08, 35},
    {9, 0x01, 15}, {9, 0x02, 16}, {9, 0x04, 17},
    {10, 0x01, 18}, {10, 0x02, 19},
    {11, 0x01, 30}, {11, 0x02, 31}, {11, 0x04, 29},
    {12, 0x01, 24}, {12, 0x02, 25},
    {13, 0x01, 26}, {13, 0x02, 27}, {13, 0x04, 28},
    {14, 0x01, 48},
});
// clang-format on

constexpr auto kWalkOrder = [] {
  auto sorted = kListedCas;
  std::sort(sorted.begin(), sorted.end(), [](const ListedCa& a, const ListedCa& b) {
    return std::tie(a.group, a.bit) < std::tie(b.group, b.bit);
  });
  return sorted;
}();

auto IdentityOf(const struct stat& file) {
  return std::tuple(file.st_dev, file.st_ino, file.st_size, file.st_ctim.tv_sec,
                    file.st_ctim.tv_nsec);
}

// Remembers the parsed certificates of the file, because parsing is slow and a search that finds
// nothing goes through all of them. Failures are not remembered: a file that is still being written
// may become complete without a change of its identity.
class ParsedCas {
 public:
  void Search(IssuerSearch& search, int32_t last_group) EXCLUDES(lock_) {
    struct stat file;
    if (kroKernelStat(kCaListPath, &file) < 0) {
      platform::Log("[CA list] %s is missing: no authority is trusted\n", kCaListPath);
      return;
    }
    base::Lock hold(lock_);
    if (IdentityOf(file) != IdentityOf(file_)) certificates_ = {};
    file_ = file;

    for (const ListedCa& ca : kWalkOrder) {
      if (ca.group > last_group) break;
      Owned<X509>& certificate = certificates_[ca.position];
      if (!certificate && CaListFile().ReadCertificate(ca, &certificate) < 0) {
        platform::Log("[CA list] %s is damaged, or not from the build of this program\n",
                      kCaListPath);
        break;
      }
      if (search.Try(certificate.get(), &ca)) break;
    }
  }

 private:
  base::Mutex lock_;
  struct stat file_ GUARDED_BY(lock_) = {};
  std::array<Owned<X509>, kCaPositions> certificates_ GUARDED_BY(lock_);
};

}  // namespace

std::span<const ListedCa> ListedCas() { return kListedCas; }

std::span<const ListedCa> CasInWalkOrder() { return kWalkOrder; }

CaListFile::CaListFile() : descriptor_(kroKernelOpen(kCaListPath, platform::kReadOnlyFile, 0)) {}

CaListFile::~CaListFile() {
  if (descriptor_ >= 0) kroKernelClose(descriptor_);
}

int32_t CaListFile::ReadText(const ListedCa& ca, char* text) const {
  if (descriptor_ < 0) return descriptor_;
  const CaEntry& entry = kCaDirectory[ca.position];
  const int64_t length = kroKernelPread(descriptor_, text, entry.length, entry.offset);
  if (length < 0) return static_cast<int32_t>(length);
  std::array<uint8_t, 20> digest;
  kroSha1Digest(text, static_cast<uint32_t>(length), digest.data());
  return digest == entry.sha1 ? 0 : kInvalid;
}

int32_t CaListFile::ReadCertificate(const ListedCa& ca, Owned<X509>* certificate) const {
  std::string text(kCaDirectory[ca.position].length, '\0');
  if (const int32_t result = ReadText(ca, text.data()); result < 0) return result;
  *certificate = CertificateFromPem(text);
  return *certificate ? 0 : kBadCaEntry;
}

bool IssuerSearch::Try(X509* root, const ListedCa* listed) {
  if (!IsRootNamed(root, X509_get_issuer_name(certificate_))) return false;
  const bool signs = IsSignedBy(certificate_, root);
  const int mismatch = X509_check_issued(root, certificate_);
  const bool is_other = mismatch == X509_V_ERR_AKID_SKID_MISMATCH ||
                        mismatch == X509_V_ERR_AKID_ISSUER_SERIAL_MISMATCH;
  if (signs || (!found.certificate && !is_other)) found = {Share(root), listed};
  return signs;
}

void SearchListedCas(IssuerSearch& search, int32_t last_group) {
  static base::NoDestructor<ParsedCas> parsed;
  parsed->Search(search, last_group);
}

}  // namespace ssl
