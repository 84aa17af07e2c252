// The format of an exported authentication cache. Nothing in this process exports one. Numbers have
// 4 bytes and are little-endian; a tag has one byte.
//
//   tag 1      the largest number of entries allowed, and how many the cache had, saved or not
//
// Then come the entries that are marked to be saved. The one that has not been used for the longest
// time comes first:
//
//   tag 2      the MD5 digest of the realm
//   tag 3      the user name, in 256 bytes
//   tag 4      the password, in 256 bytes and in the clear, so the caller must protect the export
//   tag 5      stale (1 byte), the type, the lengths of kChallengeTexts, those texts
//   tag 6      the place as a URL, with a NUL
//   tag 0xff
#include <algorithm>

#include "base/byte_reader.h"
#include "base/byte_writer.h"
#include "base/bytes.h"
#include "base/text.h"
#include "http/auth/auth_cache.h"
#include "http/http_error.h"
#include "http/uri/uri.h"
#include "http/uri/uri_parts.h"

namespace http {
namespace {

enum Tag : uint8_t { kCache = 1, kRealm, kUsername, kPassword, kChallenge, kPlace, kEnd = 0xff };

// One entry of an export. Its texts are views into the cache or into the export.
struct SavedEntry {
  std::span<const uint8_t> realm_digest;
  Credentials credentials;
  Challenge challenge;
  UriParts place;
};

void WriteCredential(Tag tag, std::string_view text, base::ByteWriter& out) {
  char field[KRO_HTTP_CREDENTIAL_SIZE];
  base::CopyTerminated(field, text);
  out.Little<uint8_t>(tag);
  out.Text(std::string_view(field, sizeof field));
}

void WriteEntry(const SavedEntry& entry, base::ByteWriter& out) {
  out.Little<uint8_t>(kRealm);
  out.Block(entry.realm_digest);
  WriteCredential(kUsername, entry.credentials.username, out);
  WriteCredential(kPassword, entry.credentials.password, out);
  out.Little<uint8_t>(kChallenge);
  out.Little<uint8_t>(entry.challenge.stale);
  out.Little<uint32_t>(entry.challenge.type);
  for (const auto text : kChallengeTexts) {
    out.Little<uint32_t>(static_cast<uint32_t>((entry.challenge.*text).value_or("").size()));
  }
  for (const auto text : kChallengeTexts) out.Text((entry.challenge.*text).value_or(""));
  out.Little<uint8_t>(kPlace);
  WriteUri(entry.place, KRO_HTTP_URI_ALL, out);
  out.Little<uint8_t>(0);
  out.Little<uint8_t>(kEnd);
}

class EntryReader {
 public:
  explicit EntryReader(std::span<const uint8_t> entries) : all_(entries), bytes_(entries) {}

  bool done() const { return bytes_.left() == 0; }

  int32_t Read(SavedEntry& entry) {
    Expect(kRealm);
    entry.realm_digest = bytes_.Block(16);
    entry.credentials.username = Credential(kUsername);
    entry.credentials.password = Credential(kPassword);
    ReadChallenge(entry.challenge);
    Expect(kPlace);
    const std::string_view url = TerminatedText();
    Expect(kEnd);
    if (!bytes_.ok()) return kBufferTooSmall;
    return well_formed_ ? SplitUri(url, entry.place) : kBadArgument;
  }

 private:
  void Expect(Tag tag) { well_formed_ &= bytes_.Little<uint8_t>() == tag; }

  std::string_view Credential(Tag tag) {
    Expect(tag);
    return base::FieldText(base::AsText(bytes_.Block(KRO_HTTP_CREDENTIAL_SIZE)));
  }

  void ReadChallenge(Challenge& challenge) {
    Expect(kChallenge);
    challenge.stale = bytes_.Little<uint8_t>() != 0;
    const uint32_t type = bytes_.Little<uint32_t>();
    well_formed_ &= type <= KRO_HTTP_AUTH_PROXY_DIGEST;
    challenge.type = static_cast<KroHttpAuthType>(type);
    base::ByteReader lengths(bytes_.Block(kChallengeTexts.size() * sizeof(uint32_t)));
    for (const auto text : kChallengeTexts) {
      const uint32_t length = lengths.Little<uint32_t>();
      if (length > 0) challenge.*text = base::AsText(bytes_.Block(length));
    }
  }

  std::string_view TerminatedText() {
    const std::string_view text = base::FieldText(base::AsText(all_.last(bytes_.left())));
    bytes_.Block(text.size() + 1);
    return text;
  }

  const std::span<const uint8_t> all_;
  base::ByteReader bytes_;
  bool well_formed_ = true;
};

}  // namespace

void AuthCache::Write(base::ByteWriter& out) const {
  out.Little<uint8_t>(kCache);
  out.Little<uint32_t>(static_cast<uint32_t>(entry_max_));
  out.Little<uint32_t>(static_cast<uint32_t>(entries_.size()));
  for (auto entry = entries_.rbegin(); entry != entries_.rend(); ++entry) {
    if (!entry->marks.save) continue;
    UriParts place;
    place.scheme = entry->scheme;
    place.hostname = entry->host;
    place.port = entry->port;
    place.path = entry->folder;
    WriteEntry({entry->realm_digest, {entry->username, entry->password}, *entry->challenge, place},
               out);
  }
}

int32_t AuthCache::Export(std::span<uint8_t> buffer, size_t& size) const {
  base::Lock lock(mutex_);
  base::ByteWriter measure;
  Write(measure);
  size = measure.size();
  if (buffer.data() == nullptr) return 0;
  if (buffer.size() < size) return kBufferTooSmall;
  base::ByteWriter writer(buffer);
  Write(writer);
  return 0;
}

int32_t AuthCache::Import(std::span<const uint8_t> data) {
  base::ByteReader header(data);
  const uint8_t tag = header.Little<uint8_t>();
  header.Little<uint32_t>();  // the exporter's limit, which an import ignores
  const int64_t count = header.Little<uint32_t>();
  if (!header.ok()) return kBufferTooSmall;

  base::Lock lock(mutex_);
  if (!HasRoom(count + 1)) return kBufferTooSmall;
  if (tag != kCache) return kBadArgument;
  for (EntryReader reader(data.last(header.left())); !reader.done();) {
    if (!HasRoom(1)) return kBufferTooSmall;
    SavedEntry saved;
    if (const int32_t result = reader.Read(saved); result < 0) return result;
    if (!Keeps(saved.credentials)) return kBadArgument;
    const UriParts& url = saved.place;
    Entry& entry = entries_.emplace_front(AuthPlace{url.scheme, url.hostname, url.port, url.path},
                                          saved.challenge, saved.credentials, memory_);
    std::ranges::copy(saved.realm_digest, entry.realm_digest.begin());
    entry.marks = {AuthMarks::kRegistered, true};
  }
  return 0;
}

}  // namespace http
